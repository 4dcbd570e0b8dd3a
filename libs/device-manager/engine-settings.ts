import { ChangesQueue } from 'libs/varn-effects/changes-queue';
import { LazyEffects } from 'libs/varn-effects/lazy-effects';
import { handleError, kProjectErrorNotificationId } from 'libs/varn-errors/handle-error';
import type { ZorbelDeviceManager } from 'libs/zorbel/zorbel-device-manager';
import type { DeviceProxyId } from 'libs/zorbel-sys/zorbel-types';
import { createAtom, type IAtom, observableRef, runInAction } from 'mobx';
import { closeEnoughRate, deviceManagerHasProxies, type SettingsTree } from './device-settings';

interface FetchRequest {
  refreshDevices: boolean;
  onFetched: ((settings: SettingsTree) => void) | undefined;
}

/**
 * The settings of a recording's devices, which are the engine's. Those that were read from the project are the truth until the
 * engine has them; changes wait until there are devices to be set.
 */
export class EngineSettings {
  /** As they were fetched last. Replaced as a whole, so that observers hear of every fetch. */
  @observableRef accessor tree: SettingsTree | undefined;
  /** False: read from the project, and not yet sent. Absent: there was nothing to send. */
  areSent: boolean | undefined;
  readonly changes = new ChangesQueue(() => this.findEngine() !== undefined && this.haveDevices);
  readonly fetches = new LazyEffects();
  private requests: FetchRequest[] = [];
  /** The engine does not tell observers of a signal's settings: its events do. By the engine's id of the signal. */
  readonly signalAtoms = new Map<string, IAtom>();

  constructor(
    private readonly findEngine: () => ZorbelDeviceManager | undefined,
    private readonly refreshDevices: () => void,
  ) {}

  get haveDevices(): boolean {
    return deviceManagerHasProxies(this.tree);
  }
  /** Of all signals, in samples per second; none without devices. */
  get rate(): number | undefined {
    return this.tree && this.haveDevices ? closeEnoughRate(this.tree.secsPerTick) : undefined;
  }
  ofDevice({ className, indexInClass }: DeviceProxyId) {
    return this.tree?.deviceClasses[className]?.devices[indexInClass];
  }

  private replace(tree: SettingsTree): void {
    runInAction(() => {
      this.tree = tree;
    });
  }

  // The stored text

  read(text: string): void {
    try {
      this.replace(JSON.parse(text));
      this.areSent = this.haveDevices ? false : undefined;
    } catch (error) {
      console.warn('The stored settings of devices cannot be read', error);
    }
  }
  get text(): string | undefined {
    return this.tree && JSON.stringify(this.tree);
  }
  /** Those of a recording that was not used come out as they went in. */
  async write(isInUse: boolean): Promise<string | undefined> {
    const engine = this.findEngine();
    if (this.areSent === false) {
      console.warn('Serializing device manager settings before they have been set on the Zorbel device manager!');
    } else if (isInUse && engine) this.replace((await engine.getSettings()) as SettingsTree);
    return this.text;
  }

  // To the engine

  /** Settings that the engine cannot read leave the recording without devices, not unopened. */
  send(isMultiRate: boolean): void {
    const { tree } = this;
    const engine = this.findEngine();
    if (!engine || !tree) return;
    handleError(() => engine.setSettings(JSON.stringify(tree)), {
      type: 'notify and log',
      id: kProjectErrorNotificationId,
      title: 'The devices of a recording are not available',
      errorMessage: message => `${message} Add the devices again to record with them.`,
    });
    this.areSent = true;
    if (!isMultiRate) engine.setAllChannelsSamplesPerSec(closeEnoughRate(tree.secsPerTick));
  }

  setRate(rate: number): void {
    if (this.tree) this.replace({ ...this.tree, secsPerTick: closeEnoughRate(rate) });
    this.findEngine()?.setAllChannelsSamplesPerSec(rate);
  }

  // Back from the engine

  /** However many ask, one fetch runs and one waits, which serves all who asked meanwhile. */
  async fetch(onFetched?: FetchRequest['onFetched'], refreshDevices = false): Promise<void> {
    this.requests.push({ refreshDevices, onFetched });
    await this.fetches
      .add(() => this.fetchForAll(), 'get and apply latest device manager settings from zorbel')
      .completeActiveEffect();
  }

  private async fetchForAll(): Promise<void> {
    const { requests } = this;
    this.requests = [];
    const engine = this.findEngine();
    if (!engine) return;
    if (this.areSent === false) {
      console.warn(
        'Attempt to replace device manager settings with Zorbel device manager settings before they have been set on Zorbel!',
      );
      return;
    }
    const tree = (await engine.getSettings()) as SettingsTree;
    if (!this.findEngine()) return; // the devices were disposed meanwhile
    runInAction(() => {
      this.tree = tree;
      handleError(() => this.changes.tryApply());
      if (requests.some(({ refreshDevices }) => refreshDevices)) this.refreshDevices();
      for (const { onFetched } of requests) onFetched?.(tree);
    });
  }

  // Of one signal

  observeSignal(zorbelId: string): void {
    const known = this.signalAtoms.get(zorbelId);
    const atom = known ?? createAtom(`signal-settings-${zorbelId}`);
    if (!known) this.signalAtoms.set(zorbelId, atom);
    atom.reportObserved();
  }
  signalsChanged(zorbelIds: Iterable<string> = this.signalAtoms.keys()): void {
    for (const id of zorbelIds) this.signalAtoms.get(id)?.reportChanged();
  }
}
