import { DeviceManager } from 'libs/device-manager/device-manager';
import { Recording } from 'libs/varn-recordings/recording';
import { RecordingPersistState } from 'libs/varn-recordings/recording-base';
import { MockDataset } from './mock-dataset';
import { MockZorbelRecording } from './mock-engine';
import { refuse, withoutUserActions } from './substitute';

/** Without devices. It samples when it is told that it does. */
@withoutUserActions
export class MockRecording extends Recording {
  private isSaidToSample = false;

  constructor(id?: string) {
    super(new RecordingPersistState(new MockDataset(id), new DeviceManager()));
    this.zorbelRecording = new MockZorbelRecording();
    Object.assign(this, { propertiesId: 'MockRecordingProperties', propertiesTitle: 'Mock Recording Properties' });
  }

  override get name(): string {
    return 'Mock Recording';
  }
  override get isSampling(): boolean {
    return this.isSaidToSample;
  }
  override get canSample(): boolean {
    return false;
  }
  override async setSampling(isOn: boolean): Promise<void> {
    this.isSaidToSample = isOn;
  }
  override resume(): void {}
  override async completeEffects(): Promise<void> {}
  override async dispose(): Promise<void> {}
  override clone = refuse;
  override setSamplingAsync = refuse;
  override addAnyDefaultDevices = refuse;
}
