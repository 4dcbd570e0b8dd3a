import { RecordMode, TRecordIndexConsts } from 'engine/protocol/enums';
import { ZorbelError } from 'engine/protocol/error';
import type {
  Cb,
  DatasetSys,
  DeviceManagerSys,
  ReconnectAnswer,
  RecordingSys,
  SamplingAnswer,
  SessionResult,
  UnitSys,
} from 'engine/protocol/types';
import { DatasetHandle } from '../dataset/dataset-handle';
import { Handle } from '../handle';
import { turns } from '../turns';
import type { RecordingCore } from './recording-core';

/** Makes a new recording from this one; the project knows how. */
export type CloneRecording = (
  recording: RecordingCore,
  copyData: boolean,
  name: string,
  isNameFree: boolean,
) => SessionResult;

export class RecordingHandle extends Handle<RecordingCore> implements RecordingSys {
  constructor(
    core: RecordingCore,
    private readonly cloneRecording: CloneRecording,
  ) {
    super(core, 'Recording', core.id);
  }

  getDatasetSys(): DatasetSys | undefined {
    return openDataset(this.core);
  }

  getDeviceManagerSys(): DeviceManagerSys | undefined {
    return this.core.devices.open();
  }

  setSampling(start: boolean, cb: (answer?: SamplingAnswer) => void, recordMode = RecordMode.kRecord): void {
    if (this.isReleased) {
      turns.add(() => cb({ type: 'SET_RECORDING_FAILED', reason: 'The recording is closed.' }));
      return;
    }
    this.core.devices.setSampling(start, recordMode, cb);
  }

  setUnit(channelId: string, unit: UnitSys): void {
    const dataset = openDataset(this.core);
    const { kPrototypeRecord } = TRecordIndexConsts;
    dataset.setUnitSys(channelId, kPrototypeRecord, kPrototypeRecord, unit);
    dataset.release();
  }

  getUnit(channelId: string): UnitSys {
    const unit = this.core.dataset.unitToCome(channelId);
    if (!unit) throw new ZorbelError(`There is no channel "${channelId}".`, 'CHANNEL');
    return unit;
  }

  clone(copyData: boolean, desiredName: string, isNameFree = false): SessionResult {
    return this.cloneRecording(this.core, copyData, desiredName, isNameFree);
  }

  reconnectToDevices(rescan: boolean, cb: Cb<ReconnectAnswer>): void {
    if (this.isReleased) turns.add(() => cb(new ZorbelError('The recording is closed.', 'RELEASED')));
    else this.core.devices.reconnect(rescan, cb);
  }
}

/** A handle on the dataset keeps the whole recording open. */
export function openDataset(recording: RecordingCore): DatasetSys {
  return new DatasetHandle(recording.dataset);
}
