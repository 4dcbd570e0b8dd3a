import { AlertTypes, RecordMode, SysEventType, TMessageFlags } from 'engine/protocol/enums';
import type { Dataset } from 'libs/chart-dataset/dataset';
import { requireExists } from 'libs/utility/assert';
import type { ZorbelDeviceManager } from 'libs/zorbel/zorbel-device-manager';
import { concernsSampling, type SysDeviceEvent } from 'libs/zorbel-sys/zorbel-types';
import { createAtom, observable, runInAction } from 'mobx';
import type { DeviceSet } from './device-set';

interface SamplingRequest {
  sampling: boolean;
  /** Whether the engine did it. */
  promise: Promise<boolean>;
}

/**
 * How the devices of a recording sample, and what becomes of a run when they report trouble. A recording samples through its
 * session, which is not known here.
 */
export class DeviceSampling {
  /** No other recording samples with these devices. As of the last look. */
  @observable accessor isAvailable = false;
  private request: SamplingRequest | undefined;
  /** The engine does not tell observers whether it samples: its events do. */
  readonly atom = createAtom('isSampling');

  constructor(
    private readonly findEngine: () => ZorbelDeviceManager | undefined,
    private readonly findDataset: () => Dataset | undefined,
    private readonly devices: DeviceSet,
  ) {}

  get isOn(): boolean {
    this.atom.reportObserved();
    return this.findEngine()?.sys.isSampling() ?? false;
  }
  /** Of the run that is on, or was last: each start of a recording brings its own. */
  get mode(): RecordMode {
    this.atom.reportObserved();
    return this.findEngine()?.sys.getRecordMode() ?? RecordMode.kRecord;
  }

  refreshAvailable(checkCanStartSampling: boolean): boolean {
    const isAvailable = this.findEngine()?.isSamplingAvailable(checkCanStartSampling) ?? false;
    if (isAvailable !== this.isAvailable) {
      runInAction(() => {
        this.isAvailable = isAvailable;
      });
      // Another recording took the hardware, or gave it back.
      this.devices.refreshEach();
      this.findDataset()?.changes.tryApply();
    }
    return isAvailable;
  }

  /**
   * Answers whether the engine did it; why not comes as an event. A request repeated is one request. A stop may overtake a
   * start, which can take long; a start has to wait for the stop. After a stop the dataset has its last samples.
   */
  set(sampling: boolean): Promise<boolean> {
    // A preview is ended by its panel and by whoever made it.
    if (!sampling && !this.findEngine()) return Promise.resolve(true);
    const pending = this.request;
    if (pending?.sampling === sampling) return pending.promise;
    if (pending && sampling) return Promise.resolve(false);
    const promise = this.ask(sampling).finally(() => {
      if (this.request?.promise === promise) this.request = undefined;
    });
    this.request = { sampling, promise };
    return promise;
  }

  private async ask(sampling: boolean): Promise<boolean> {
    const { sys } = requireExists(this.findEngine(), 'The devices to sample with are not connected to the engine');
    const success = await new Promise<boolean>(resolve =>
      sys.setSampling(sampling, (_error, isDone) => resolve(isDone)),
    );
    const dataset = this.findDataset();
    if (!sampling && dataset?.samplingTickSource.isSome) {
      await dataset.completeEffects(SysEventType.kOnSamplingStopped);
    }
    return success;
  }

  /** Marks in the event whether sampling has to stop, or may have to. */
  handleDeviceEvent(event: SysDeviceEvent): void {
    const mayChangeDevices = concernsSampling(event);
    if (event.flags && this.isOn) {
      if (event.alertFlags === AlertTypes.kUSBSampleBufferOverflow) {
        event.flags |= TMessageFlags.kMessageForceStop;
        // Also here, since a preview has no recording that would.
        this.set(false).catch(error => console.warn(error));
      } else if (event.alertFlags === AlertTypes.kMainsLost) {
        event.flags |= TMessageFlags.kMessageQueryStop;
      }
    }
    if (mayChangeDevices) this.devices.refreshEach();
  }
}
