import 'libs/varn-recordings/all-recording-parts';
import { getMainProcessArgs } from 'libs/args/renderer';
import { registerProjectPlugin } from 'libs/persistence/read-write';
import type { IdOf } from 'libs/utility/id-of';
import { type DevicesImpl, getDevices } from 'libs/varn-devices/devices';
import { kDeviceRecordingId as kRecordingsModelId } from 'libs/varn-project/known-models';
import type { ProjectEvent } from 'libs/varn-project/project-events';
import type { FullProject } from 'libs/varn-project/project-interfaces';
import type { ProjectModel } from 'libs/varn-project/project-model';
import { observableRef, runInAction } from 'mobx';
import { z } from 'zod';
import { RecordingHolder } from './recording-holder';
import { Recordings, RecordingsSchema } from './recordings';

export const kDeviceRecordingId = kRecordingsModelId as IdOf<DeviceRecordingImpl>;

/** Stored: never change either. */
const kTypeId = 'DeviceRecording';
const kVersion = 1;

const ModelSchema = z.object({
  _typeId_: z.literal(kTypeId),
  version: z.literal(kVersion),
  recordings: RecordingsSchema,
});

/** What the object-graph serialiser made of the list in projects of the first versions. */
const FirstRecordingsSchema = z.object({ recordingHolders: z.array(z.object({ recordingId: z.string() })) });

/** Holds the recordings of a project, and starts the search for hardware when the project is ready for it. */
export class DeviceRecordingImpl implements ProjectModel {
  readonly _typeId_ = kTypeId;
  @observableRef accessor recordings = new Recordings();
  project: FullProject | undefined;

  static read(record: unknown): DeviceRecordingImpl {
    const model = new DeviceRecordingImpl();
    model.recordings = Recordings.read(ModelSchema.parse(record).recordings);
    return model;
  }
  static readFirstVersion(record: unknown): DeviceRecordingImpl {
    const model = new DeviceRecordingImpl();
    const { recordingHolders } = FirstRecordingsSchema.parse(record);
    model.recordings.recordingHolders = recordingHolders.map(({ recordingId }) => new RecordingHolder({ recordingId }));
    return model;
  }
  write(): z.infer<typeof ModelSchema> {
    return { _typeId_: kTypeId, version: kVersion, recordings: this.recordings.write() };
  }

  get devices(): DevicesImpl {
    return getDevices();
  }

  onCreate(project: FullProject): void {
    runInAction(() => {
      this.recordings = new Recordings();
    });
    this.onZorbelLoadComplete(project);
  }
  onZorbelLoadComplete(project: FullProject): void {
    this.project = project;
    this.recordings.setDependencies(project, this.devices);
  }

  onEvent(event: ProjectEvent): void {
    this.recordings.onEvent(event);
    if (event.type === 'ActiveItemDidClose') {
      // What is deleted or renamed there is the recording that the user has just worked with.
      const recording = this.project?.getActiveRecording() ?? this.recordings.openedRecordings[0];
      if (recording) this.recordings.selectRecording(recording);
    }
    if (event.type === 'ProjectReadyToSearchForDevices' && !getMainProcessArgs()?.suppressDeviceSearch) {
      this.devices.setupDevices();
    }
  }
}

export const getDeviceRecording = (project: FullProject): DeviceRecordingImpl | undefined =>
  project.getProjectModelById(kDeviceRecordingId);

registerProjectPlugin<FullProject, DeviceRecordingImpl>(kTypeId, {
  read: (_project, record) => DeviceRecordingImpl.read(record),
  write: model => model.write(),
});
registerProjectPlugin<FullProject, DeviceRecordingImpl>('Recordings', {
  read: (_project, record) => DeviceRecordingImpl.readFirstVersion(record),
  write: model => model.write(),
});
