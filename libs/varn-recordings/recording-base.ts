/** The stored part of a recording, and what services attach to it. */
import type { Dataset } from 'libs/chart-dataset/dataset';
import type { DeviceManager } from 'libs/device-manager/device-manager';
import type { HistoryActionType } from 'libs/legacy-serialiser/action-subject';
import { MetadataKeyCache } from 'libs/persistence/metadata-key-cache';
import { withExtensions } from 'libs/service-api/api-mixins';

export class RecordingPersistState {
  /** Until it has a device, a new recording is given the best there is: also one that was made from it, and after a restart. */
  awaitsDevices = false;

  constructor(
    public dataset: Dataset,
    public deviceManager: DeviceManager,
    readonly metadataKeyCache = new MetadataKeyCache(),
    /**
     * The last action that is done on the recording, and how it came to be the last. By these a project finds out that the
     * recording was changed outside it.
     */
    public lastAction?: object,
    public lastActionType?: HistoryActionType,
  ) {}
}

export class RecordingBase extends withExtensions()(class {}) {}

export class RecordingPersistableBase extends RecordingBase {
  constructor(readonly state: RecordingPersistState) {
    super();
  }

  get dataset(): Dataset {
    return this.state.dataset;
  }
  set dataset(dataset: Dataset) {
    this.state.dataset = dataset;
  }
  get deviceManager(): DeviceManager {
    return this.state.deviceManager;
  }
  set deviceManager(deviceManager: DeviceManager) {
    this.state.deviceManager = deviceManager;
  }
  get lastAction(): object | undefined {
    return this.state.lastAction;
  }
  set lastAction(action: object | undefined) {
    this.state.lastAction = action;
  }
  get lastActionType(): HistoryActionType | undefined {
    return this.state.lastActionType;
  }
  set lastActionType(type: HistoryActionType | undefined) {
    this.state.lastActionType = type;
  }
}
