/** A recording that is only its dataset and its devices, over the real engine with simulated units. */
import type { RootStorageSys } from 'engine/protocol/types';
import type { TestEngine } from 'engine/testing/start-engine';
import { Dataset } from 'libs/chart-dataset/dataset';
import { setRecordingLookup } from 'libs/chart-dataset/recording-lookup';
import type { DevicesImpl } from 'libs/varn-devices/devices';
import { ZorbelProjectImpl } from 'libs/zorbel/index';
import type { ZorbelRecordingImpl } from 'libs/zorbel/zorbel-recording';
import { DeviceManager } from '../device-manager';
import type { RecordingOfDevices } from '../device-manager-interfaces';

/**
 * Owns what it is given: the device manager, the dataset and the engine's handles live until
 * dispose, so a test must not release them itself.
 */
export class RecordingWithDevices implements RecordingOfDevices {
  readonly name = 'Rat 1';
  /**
   * The lookup answers for this recording's id alone and reads that id only when it is asked, so
   * the dataset need not be assigned yet when this field is initialised. The returned function is
   * kept for dispose.
   */
  private readonly forgetLookup = setRecordingLookup(({ id }) => (id === this.id ? this : undefined));

  constructor(
    readonly dataset: Dataset,
    readonly deviceManager: DeviceManager,
    readonly sys: ZorbelRecordingImpl,
    private readonly storage: RootStorageSys | undefined,
  ) {
    deviceManager.setRecording(this);
  }

  get id(): string {
    return this.dataset.id;
  }
  get isSampling(): boolean {
    return this.deviceManager.isSampling;
  }
  resume(): Promise<void> {
    return this.deviceManager.resume();
  }
  suspend(): void {
    this.deviceManager.suspend();
  }

  /**
   * Goes from the users to what they use: the lookup stops first, then the device manager is
   * awaited while its dataset still exists, and the engine's handles are released last.
   */
  async dispose(): Promise<void> {
    this.forgetLookup();
    await this.deviceManager.dispose();
    this.dataset.dispose();
    this.sys.release();
    this.storage?.release();
  }
}

/** New, in use, and without devices. */
export async function newRecording(engine: TestEngine, devices: DevicesImpl): Promise<RecordingWithDevices> {
  const { recording, rootStorage, errorMessage } = await new ZorbelProjectImpl(engine.folder).createNewRecording();
  const datasetSys = recording?.getDatasetSys();
  // Either part can be absent when creation fails, and the engine's message then becomes the error
  // of the test.
  if (!recording || !datasetSys) throw new Error(errorMessage);
  const dataset = Dataset.fromSys(datasetSys);
  const deviceManager = DeviceManager.fromDataset(recording, dataset, { devices }).unwrap();
  const made = new RecordingWithDevices(dataset, deviceManager, recording, rootStorage);
  await made.resume();
  // Waits for the effects that resuming has set off, so that the caller starts from a settled
  // state.
  await deviceManager.completeEffects();
  return made;
}
