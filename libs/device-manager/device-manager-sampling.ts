import {
  AlertTypes,
  DeviceEvent,
  RecordMode,
  SysEventType,
  TMessageFlags,
  TMessageSeverity,
} from 'engine/protocol/enums';
import type { DevicesEvent } from 'libs/varn-devices/devices';
import { getProject } from 'libs/varn-project/project-access';
import { isSysEventOutputAlertEvent, type SysDeviceEvent } from 'libs/zorbel-sys/zorbel-types';
import { createAtom, observable, runInAction } from 'mobx';
import { isDeviceManager } from './device-manager-interfaces';
import { DeviceManagerSettings, unawaited } from './device-manager-settings';

interface SamplingRequest {
  sampling: boolean;
  /** Whether the engine did it. */
  promise: Promise<boolean>;
}

/** Without channels the event concerns all of them. */
interface SignalsData {
  type: 'signals data';
  channelIds?: readonly string[];
}

const isSignalsData = (data: object | undefined): data is SignalsData =>
  (data as Partial<SignalsData> | undefined)?.type === 'signals data';

/** How the devices sample, and what they report. A recording samples through its session, which is not known here. */
export abstract class DeviceManagerSampling extends DeviceManagerSettings {
  /** No other recording samples with these devices. As of the last look, which is repeated while the recording is in use. */
  @observable accessor isSamplingAvailable = false;
  private samplingRequest: SamplingRequest | undefined;
  private readonly isSamplingAtom = createAtom('isSampling');

  // State

  get isSampling(): boolean {
    if (this.disposed) return false;
    this.isSamplingAtom.reportObserved();
    return this.maybeZorbelDevMan.map(({ sys }) => sys.isSampling()).unwrapOr(false);
  }
  onSamplingChanged(): void {
    this.isSamplingAtom.reportChanged();
  }

  /** Of the run that is on, or was last: each start of a recording brings its own. */
  get recordMode(): RecordMode {
    this.isSamplingAtom.reportObserved();
    return this.maybeZorbelDevMan.map(({ sys }) => sys.getRecordMode()).unwrapOr(RecordMode.kRecord);
  }
  set recordMode(mode: RecordMode) {
    this.sys.setRecordMode(mode);
    this.onSamplingChanged();
  }
  /** The block that is being sampled will not be kept. */
  get isMonitoring(): boolean {
    return this.isSampling && this.recordMode === RecordMode.kMonitor;
  }

  /** To try the hardware takes a moment and may disturb it: only for callers who are about to sample. */
  refreshSamplingAvailable(checkCanStartSampling = false): boolean {
    const isAvailable = this.maybeZorbelDevMan
      .map(manager => manager.isSamplingAvailable(checkCanStartSampling))
      .unwrapOr(false);
    if (isAvailable !== this.isSamplingAvailable) {
      runInAction(() => {
        this.isSamplingAvailable = isAvailable;
      });
      // Another recording took the hardware, or gave it back.
      this.refreshProxies();
      this.maybeDataset.map(({ changes }) => changes.tryApply());
    }
    return isAvailable;
  }
  onSetSamplingAvailableChanged(): void {
    this.refreshSamplingAvailable();
  }

  get anyDeviceInUseByAnotherRecording(): boolean {
    const others = (getProject()?.recordings.openedRecordings ?? [])
      .filter(({ isSampling }) => isSampling)
      .flatMap(({ deviceManager }) => (isDeviceManager(deviceManager) ? [deviceManager] : []))
      .filter(other => !Object.is(other, this));
    const hardwareOf = ({ deviceProxies }: DeviceManagerSettings) =>
      deviceProxies.flatMap(({ physicalDevice }) => physicalDevice?.sys ?? []);
    const taken = others.flatMap(hardwareOf);
    return hardwareOf(this).some(sys => taken.some(other => other.isSameDevice(sys)));
  }

  // Starting and stopping

  /**
   * Answers whether the engine did it; why not comes as an event. A request repeated is one request. A stop may overtake a
   * start, which can take long; a start has to wait for the stop. After a stop the dataset has its last samples.
   */
  setSampling(sampling: boolean): Promise<boolean> {
    // A preview is ended by its panel and by whoever made it.
    if (this.disposed && !sampling) return Promise.resolve(true);
    const pending = this.samplingRequest;
    if (pending?.sampling === sampling) return pending.promise;
    if (pending && sampling) return Promise.resolve(false);
    const promise = this.requestSampling(sampling).finally(() => {
      if (this.samplingRequest?.promise === promise) this.samplingRequest = undefined;
    });
    this.samplingRequest = { sampling, promise };
    return promise;
  }

  private async requestSampling(sampling: boolean): Promise<boolean> {
    const { sys } = this;
    const success = await new Promise<boolean>(resolve =>
      sys.setSampling(sampling, (_error, isDone) => resolve(isDone)),
    );
    const dataset = this.maybeDataset.unwrapOrUndefined();
    if (!sampling && dataset?.samplingTickSource.isSome) {
      await dataset.completeEffects(SysEventType.kOnSamplingStopped);
    }
    return success;
  }

  // Events of the engine

  /** Hears of each event after the dataset and before the recording, which relies on the marks made here. */
  readonly onSysEvent = (_error: Error | null, type: SysEventType, data?: object): void => {
    switch (type) {
      case SysEventType.kOnPhysicalDevicesReconnected:
        this.refreshProxies();
        break;
      case SysEventType.kOnRecordStart:
      case SysEventType.kOnSamplingStopped:
        this.onSamplingChanged();
        break;
      case SysEventType.kOnCleanupAfterSampling:
        this.onSamplingChanged();
        this.refreshProxies();
        break;
      case SysEventType.kOnSetupChannels:
        this.sysSetupChannelsEventAwaiter.eventOccurred(type, data);
        if (isSignalsData(data)) this.signalSettingsChanged(data.channelIds ?? []);
        break;
      case SysEventType.kOnInputHardwareChanged:
        if (!isSignalsData(data)) {
          this.refreshSamplingAvailable();
          break;
        }
        unawaited(this.updateSettingsFromZorbel(true));
        this.signalSettingsChanged([...this.signalSettingsAtoms.keys()]);
        break;
      case SysEventType.kOnDeviceManagerError:
      case SysEventType.kOnDeviceEvent:
        try {
          this.handleDeviceSysEvent((data ?? {}) as SysDeviceEvent);
        } catch (error) {
          console.error((error as Error).message);
        }
    }
  };

  /** Marks in the event whether sampling has to stop, or may have to. */
  handleDeviceSysEvent(event: SysDeviceEvent): void {
    if (isSysEventOutputAlertEvent(event)) {
      this.handleOutputAlertEvent(event);
      return;
    }
    const messageType = event.flags & TMessageFlags.kMessageTypeMask;
    const isTrouble =
      messageType !== 0 ||
      (event.flags & TMessageFlags.kMessageDeviceError) !== 0 ||
      event.severity === TMessageSeverity.kMessageError;

    if (event.flags && this.isSampling) {
      if (event.alertFlags === AlertTypes.kUSBSampleBufferOverflow) {
        event.flags |= TMessageFlags.kMessageForceStop;
        // Also here, since a preview has no recording that would.
        unawaited(this.setSampling(false));
      } else if (event.alertFlags === AlertTypes.kMainsLost) {
        event.flags |= TMessageFlags.kMessageQueryStop;
      }
    }
    if (event.deviceEvent === DeviceEvent.kDeviceEvent && !isTrouble) return;
    this.refreshProxies();
  }

  handleOutputAlertEvent(
    event: SysDeviceEvent & { alertFlags: number; streamInDevice: { outputIndex: number } },
  ): void {
    const { deviceProxyId } = event.streamInDevice as SysDeviceEvent['streamInDevice'] & object;
    if (deviceProxyId) this.findProxyFromId(deviceProxyId)?.setOutputAlertInfo(event);
  }

  private refreshProxies(): void {
    for (const proxy of this.deviceProxies) proxy.refreshFromZorbel();
  }

  private signalSettingsChanged(zorbelIds: readonly string[]): void {
    for (const id of zorbelIds) this.signalSettingsAtoms.get(id)?.reportChanged();
  }

  // Events of the search for hardware

  /** The second one of a search: by then the recording is connected to what was found. */
  readonly onDevicesEvent = ({ type }: DevicesEvent): void => {
    if (type !== 'after search completed' || this.maybeZorbelDevMan.isNone) return;
    this.refreshDevicesFromZorbel();
    this.refreshSamplingAvailable();
    void this.emit({ type: 'hardware scan completed' });
    // Present hardware offers its own options, and may not take every value.
    const tell = (settings: object) => void this.emit({ type: 'device manager settings arrived', settings });
    unawaited(this.updateSettingsFromZorbel(false, tell));
  };
}
