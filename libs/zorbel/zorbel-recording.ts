/** An open recording of the engine, with its answers as promises. */
import type { RecordMode } from 'engine/protocol/enums';
import type {
  DatasetSys,
  DeviceManagerSys,
  ReconnectAnswer,
  RecordingSys,
  RootStorageSys,
  SamplingAnswer,
  UnitSys,
} from 'engine/protocol/types';
import { settle } from './settle';
import { countDeviceManagersOf, gZorbelResourceTracker, proxyDatasetSys } from './zorbel-resource-tracking';

const kTrackedType = 'ZorbelRecording';

/** What the sampling control window needs of a recording. Given back once, with `release`. */
export class ZorbelMinimalRecordingImpl {
  private onRelease: (() => void) | undefined;

  constructor(private readonly recordingSys: RecordingSys) {}

  /** From now on the recording and the device managers that it hands out are counted. */
  onCreate(id: string): void {
    gZorbelResourceTracker.addRef(id, kTrackedType);
    this.onRelease = () => gZorbelResourceTracker.release(id, kTrackedType);
    countDeviceManagersOf(this.recordingSys, id);
  }

  release(): void {
    this.recordingSys.release();
    this.onRelease?.();
    this.onRelease = undefined;
  }

  getDatasetSys(): DatasetSys | undefined {
    const dataset = this.recordingSys.getDatasetSys();
    if (dataset) proxyDatasetSys(dataset.getIdInProject(), dataset);
    return dataset;
  }

  /** Stays this object's: the caller releases nothing. */
  getRecordingSys(): RecordingSys {
    return this.recordingSys;
  }

  /** A new reference for each call, which the caller gives back. */
  getDeviceManagerSys(): DeviceManagerSys | undefined {
    return this.recordingSys.getDeviceManagerSys();
  }

  /** Never fails: a failure is an answer of its own. */
  setSampling(startSampling: boolean, recordMode?: RecordMode): Promise<SamplingAnswer | undefined> {
    return new Promise(resolve => this.recordingSys.setSampling(startSampling, resolve, recordMode));
  }

  setUnit(channelId: string, unit: UnitSys): void {
    this.recordingSys.setUnit(channelId, unit);
  }

  getUnit(channelId: string): UnitSys {
    return this.recordingSys.getUnit(channelId);
  }
}

export interface ClonedRecording {
  id: string;
  recording: ZorbelRecordingImpl;
  /** Belongs to the caller. */
  rootStorage: RootStorageSys;
}

export class ZorbelRecordingImpl extends ZorbelMinimalRecordingImpl {
  /** A counted facade. */
  static create(recordingSys: RecordingSys, id: string): ZorbelRecordingImpl {
    const recording = new ZorbelRecordingImpl(recordingSys);
    recording.onCreate(id);
    return recording;
  }

  /** Makes a new recording file, which may lie under another name than the desired one. Fails with the engine's reason. */
  clone(copyData = false, desiredName = '', isNameFree = false): ClonedRecording {
    const result = this.getRecordingSys().clone(copyData, desiredName, isNameFree);
    const { recording, rootStorage, session, errorMessage } = result;
    if (!recording || !rootStorage) throw new Error(errorMessage);
    return { id: session.id, recording: ZorbelRecordingImpl.create(recording, session.id), rootStorage };
  }

  reconnectToDevices(rescanDevices: boolean): Promise<ReconnectAnswer> {
    return settle(done => this.getRecordingSys().reconnectToDevices(rescanDevices, done));
  }
}
