/*
 * Builds a core on the current connection's hardware, attaches it to the dataset through its link,
 * and returns the link's members together with calls that sample with, reconnect and release that
 * same core.
 */
import type { RecordMode } from 'engine/protocol/enums';
import type { Cb, ReconnectAnswer, SamplingAnswer } from 'engine/protocol/types';
import { getConnection } from '../current-connection';
import type { ConnectedManager, SampledDataset } from '../sampled-dataset';
import { linkTo } from './device-manager';
import { DeviceManagerCore } from './device-manager-core';
import { Hardware } from './hardware';
import { reconnect, setSampling } from './sampling-requests';

/** What a recording asks of its own device manager. */
export interface RecordingDevices extends ConnectedManager {
  setSampling(start: boolean, recordMode: RecordMode, callback: (answer: SamplingAnswer) => void): void;
  reconnect(rescan: boolean, callback: Cb<ReconnectAnswer>): void;
  release(): void;
}

/** A recording's device manager, without devices, connected to the recording's dataset. It may be sampling since before. */
export function makeDeviceManager(dataset: SampledDataset, isSampling = false): RecordingDevices {
  // The hold taken here is given up in `release`, so whoever owns the manager has to call that.
  const core = new DeviceManagerCore(Hardware.of(getConnection())).retain();
  core.isSampling = isSampling;
  const link = linkTo(core);
  core.attach(dataset, link);
  return {
    ...link,
    // With `tellsAllFailures` false, event 8 is raised only for devices out of reach; other
    // failures reach just the callback.
    setSampling: (start, recordMode, callback) =>
      setSampling(core, start, { recordMode, tellsAllFailures: false }, callback),
    reconnect: (rescan, callback) => reconnect(core, rescan, callback),
    release: () => core.letGo(),
  };
}
