/** A dataset over the real engine, with simulated devices and a clock that the test advances. */
import type { CloneDevManFlags } from 'engine/protocol/enums';
import type { DatasetSys, DeviceManagerSys, DeviceProxyId, ReportedPath } from 'engine/protocol/types';
import type { TestEngine } from 'engine/testing/start-engine';
import { findDevices, openTestRecording, type TestRecording } from 'engine/testing/test-recording';
import { type Maybe, maybe, None, Some } from 'libs/utility/maybe';
import { SysEventType, ZorbelDeviceManager, ZorbelProjectImpl } from 'libs/zorbel/index';
import { proxyIdsAreEqual } from 'libs/zorbel-sys/zorbel-types';
import { Dataset } from '../dataset';
import type { RecordingDeviceManager, RecordingDeviceProxy } from '../recording-device-manager';

/**
 * The three belong together: `dataset` wraps `run.dataset` and `devices` wraps `run.devices`, so
 * what is done through one shows in the others.
 */
export interface RecordedDataset {
  readonly dataset: Dataset;
  readonly devices: TestDevices;
  readonly run: TestRecording;
}

/** A new recording without devices. */
export async function makeDatasetSys(engine: TestEngine): Promise<DatasetSys> {
  // A failed creation is told by a missing recording and a message, not by a rejection; the check
  // below turns it into an error.
  const { recording, errorMessage } = await new ZorbelProjectImpl(engine.folder).createNewRecording();
  const datasetSys = recording?.getDatasetSys();
  if (!datasetSys) throw new Error(errorMessage);
  return datasetSys;
}

/**
 * Devices are searched for before the recording is opened with the given serials, and the dataset
 * is connected to them before the engine settles. A caller thus gets all three parts already
 * joined.
 */
export async function openDataset(engine: TestEngine, serials = ['Q4-0001']): Promise<RecordedDataset> {
  await findDevices(engine);
  const run = await openTestRecording(engine, serials);
  const dataset = Dataset.fromSys(run.dataset);
  const devices = new TestDevices(run.devices);
  await devices.connectDataset(dataset);
  await engine.settle();
  return { dataset, devices, run };
}

/** The devices as the engine has them, with nothing of the program's own. */
export class TestDevices implements RecordingDeviceManager {
  readonly sys: ZorbelDeviceManager;
  /**
   * None until `connectDataset` runs, also in a clone.
   */
  dataset: Maybe<Dataset> = None();
  isMonitoring = false;
  readonly isSamplingAvailable = true;

  constructor(readonly engineSide: DeviceManagerSys) {
    this.sys = new ZorbelDeviceManager(engineSide);
  }

  /**
   * `recordedChannelSettings` writes the place of the stream into `info.path`, so it has to be
   * called before the path is read. The path is then wrapped around the stream from its last key
   * outwards: 'a.b' gives { a: { b: stream } }. Only the signal with index 0 is looked up; without
   * a stream the result is None.
   */
  get settings(): Maybe<object> {
    const info = { path: '' };
    const stream = this.sys.recordedChannelSettings(0, info);
    if (!stream) return None();
    // The tree down to the one stream that tests look at.
    return Some(info.path.split('.').reduceRight<object>((tree, key) => ({ [key]: tree }), stream));
  }
  get deviceProxies(): RecordingDeviceProxy[] {
    // Built anew at each read, so two reads give different objects, to be compared by id and not
    // by identity. Names, signal indices and device info are those of the moment of reading, while
    // the two functions ask the engine when they are called.
    return this.engineSide.getDeviceProxies().map(proxy => ({
      id: proxy.getDeviceProxyId() as DeviceProxyId,
      displayName: proxy.getDisplayName(),
      recordedSignalIndices: proxy.getRecordedSignals(),
      lastUsedPhysicalDeviceInfo: proxy.getPhysicalDeviceInfo(),
      getStimulatorOutputCapabilities: (index, isInternal) => proxy.getStimulatorOutputCapabilities(index, isInternal),
      hasInternalIsoStim: index => proxy.hasInternalIsoStim(index),
    }));
  }
  proxyFromId(id: DeviceProxyId): RecordingDeviceProxy {
    return this.findProxyFromId(id) as RecordingDeviceProxy;
  }
  findProxyFromId(id: DeviceProxyId): RecordingDeviceProxy | undefined {
    return this.deviceProxies.find(proxy => proxyIdsAreEqual(proxy.id, id));
  }

  /**
   * The engine side is connected before the dataset gets this manager, and the event comes last,
   * raised by hand, so that the dataset handles the set-up of channels when it already has its
   * devices.
   */
  async connectDataset(dataset: Dataset): Promise<void> {
    this.dataset = Some(dataset);
    await this.sys.connectDataset(dataset.datasetSys);
    dataset.setDeviceManager(this, true);
    dataset.onSysEvent(null, SysEventType.kOnSetupChannels);
  }
  async completeEffects(): Promise<void> {}
  setSampling(isOn: boolean): Promise<boolean> {
    // Does not reject: an error from the engine is dropped, and the caller learns the outcome from
    // the success flag alone.
    return new Promise(resolve => this.engineSide.setSampling(isOn, (_error, success) => resolve(success)));
  }
  /**
   * The copy has an engine-side manager of its own and no dataset yet; `connectDataset` must be
   * called on it separately.
   */
  clone(flags: CloneDevManFlags): TestDevices {
    return new TestDevices(this.engineSide.cloneSys(flags));
  }
  async dispose(): Promise<void> {
    // Releases the wrapper of the device manager only. The dataset is not disposed of here.
    this.sys.release();
  }
  recordedSignalSettings(index: number, info: ReportedPath): Maybe<object> {
    return maybe(this.sys.recordedChannelSettings(index, info));
  }
  setProxySettings(deviceId: DeviceProxyId, settings: string): void {
    this.sys.setProxySettings(deviceId, settings);
  }
  onDeviceSettingChanged(): void {}
}
