/** A recording with devices, for tests of whole runs. */
import { getAvailableDevices, searchForDevices } from 'engine/objects/devices/device-functions';
import { ProjectSysImpl } from 'engine/objects/project/project';
import { type RecordMode, SysEventType } from 'engine/protocol/enums';
import type {
  DatasetSys,
  DeviceManagerSys,
  ProjectSys,
  RecordingSys,
  SamplingAnswer,
  SessionResult,
} from 'engine/protocol/types';
import type { TestEngine } from './start-engine';

export interface TestRecording {
  readonly id: string;
  readonly recording: RecordingSys;
  readonly dataset: DatasetSys;
  readonly devices: DeviceManagerSys;
  /** Numbers of the events in the order of delivery; repeated 6 and everything about channels (7) left out. */
  readonly events: string[];
  readonly data: { type: SysEventType; data: Record<string, unknown> | undefined }[];
  /** Called inside the handler of every event. */
  onEvent: (type: SysEventType) => void;
  sample(on: boolean, recordMode?: RecordMode): Promise<SamplingAnswer | undefined>;
  close(): void;
}

/** Also for an engine whose clock goes by itself. */
export async function findDevices(engine: TestEngine): Promise<void> {
  const found = new Promise(resolve => searchForDevices(resolve, []));
  if (engine.clock.speed === 0) await engine.clock.advance(0.5);
  await found;
}

export async function openTestRecording(engine: TestEngine, serials = ['Q4-0001']): Promise<TestRecording> {
  return listenTo(engine, await createRecording(engine), serials);
}

export function createRecording(engine: TestEngine): Promise<SessionResult> {
  return new Promise((resolve, reject) => {
    new ProjectSysImpl(engine.folder).createNewRecording((error, result) => (result ? resolve(result) : reject(error)));
  });
}

export function renameRecording(project: ProjectSys, from: string, to: string): Promise<string> {
  return new Promise((resolve, reject) =>
    project.renameRecording(from, to, (error, id) => (id === undefined ? reject(error) : resolve(id))),
  );
}

export async function listenTo(engine: TestEngine, session: SessionResult, serials: string[]): Promise<TestRecording> {
  const { recording, rootStorage, id } = session;
  const dataset = recording?.getDatasetSys();
  const devices = recording?.getDeviceManagerSys();
  if (!recording || !dataset || !devices) throw new Error(session.errorMessage);

  const test: TestRecording = {
    id,
    recording,
    dataset,
    devices,
    events: [],
    data: [],
    onEvent: () => {},
    sample: (on, recordMode) => new Promise(resolve => recording.setSampling(on, resolve, recordMode)),
    close: () => {
      for (const handle of [devices, dataset, recording, rootStorage]) handle?.release();
    },
  };
  dataset.setEventHandler((_error, type, data) => {
    test.data.push({ type, data: data as Record<string, unknown> | undefined });
    const isRepeated = type === SysEventType.kOnSamplingUpdate && test.events.at(-1) === '6';
    if (type !== SysEventType.kOnSetupChannels && !isRepeated) test.events.push(String(type));
    test.onEvent(type);
  });
  for (const serial of serials) {
    const device = getAvailableDevices(true).find(one => one.getPhysicalDeviceInfo()?.serial === serial);
    if (device) devices.addDevice(device);
  }
  await new Promise<void>(resolve => devices.connectDataset(dataset, () => resolve()));
  await engine.settle();
  return test;
}
