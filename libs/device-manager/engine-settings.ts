import { type Maybe, maybe, None } from 'libs/utility/maybe';
import { ChangesQueue } from 'libs/varn-effects/changes-queue';
import { LazyEffects } from 'libs/varn-effects/lazy-effects';
import { handleError } from 'libs/varn-errors/handle-error';
import type { ZorbelDeviceManager } from 'libs/zorbel/zorbel-device-manager';
import { createAtom, type IAtom, observableRef, runInAction } from 'mobx';
import { closeEnoughRate, deviceManagerHasProxies, type SettingsTree } from './device-settings';

export interface FetchRequest {
  refreshDevices: boolean;
  onRefreshComplete?: ((settings: SettingsTree) => void) | undefined;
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
  readonly changes = new ChangesQueue(() => this.engine.isSome && this.haveDevices);
  readonly fetches = new LazyEffects();
  private requests: FetchRequest[] = [];
  /** The engine does not tell observers of a signal's settings: its events do. By the engine's id of the signal. */
  readonly signalAtoms = new Map<string, IAtom>();

  constructor(
    private readonly getEngine: () => Maybe<ZorbelDeviceManager>,
    private readonly refreshDevices: () => void,
  ) {}

  private get engine(): Maybe<ZorbelDeviceManager> {
    return this.getEngine();
  }
  get haveDevices(): boolean {
    return deviceManagerHasProxies(this.tree);
  }
  /** Of all signals, in samples per second; none without devices. */
  get rate(): Maybe<number> {
    return this.haveDevices ? maybe(this.tree).map(({ secsPerTick }) => closeEnoughRate(secsPerTick)) : None();
  }

  /** However many ask, one fetch runs and one waits, which serves all who asked meanwhile. */
  async fetch(request: FetchRequest): Promise<void> {
    this.requests.push(request);
    await this.fetches
      .add(() => this.fetchForAll(), 'get and apply latest device manager settings from zorbel')
      .completeActiveEffect();
  }

  private async fetchForAll(): Promise<void> {
    const { requests } = this;
    this.requests = [];
    if (this.engine.isNone) return;
    if (this.areSent === false) {
      console.warn(
        'Attempt to replace device manager settings with Zorbel device manager settings before they have been set on Zorbel!',
      );
      return;
    }
    const tree = (await this.engine.unwrap().getSettings()) as SettingsTree;
    if (this.engine.isNone) return; // the devices were disposed meanwhile
    runInAction(() => {
      this.tree = tree;
      handleError(() => this.changes.tryApply());
      if (requests.some(({ refreshDevices }) => refreshDevices)) this.refreshDevices();
      for (const { onRefreshComplete } of requests) onRefreshComplete?.(tree);
    });
  }

  observeSignal(zorbelId: string): void {
    const known = this.signalAtoms.get(zorbelId);
    const atom = known ?? createAtom(`signal-settings-${zorbelId}`);
    if (!known) this.signalAtoms.set(zorbelId, atom);
    atom.reportObserved();
  }
}
