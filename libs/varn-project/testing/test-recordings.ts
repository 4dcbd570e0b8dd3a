/** Recordings without data or devices, whose files are empty. They take part in everything that a project does with them. */
import type { RootStorageSys } from 'engine/protocol/types';
import { registerProjectPlugin } from 'libs/persistence/read-write';
import type { ZorbelRecordingImpl } from 'libs/zorbel';
import { action, observableShallow } from 'mobx';
import { getHost } from 'shell/host/current-host';
import type { DatasetIdMap } from '../dataset-id-map';
import { kNoRecordings } from '../no-recordings';
import type { ProjectEvent } from '../project-events';
import type { ProjectModel, ProjectModelProvider } from '../project-model';
import type { ProjectRecording, ProjectRecordings, RecordingHolder } from '../recording-interfaces';

export interface TestRecording extends ProjectRecording {
  isSampling: boolean;
  isDisposed: boolean;
  snapshots: number;
}

/** Notes each call in the order in which they come. */
export class TestRecordings implements ProjectRecordings {
  @observableShallow accessor recordingHolders: TestHolder[] = [];
  readonly calls: string[] = [];
  project: { datasetPaths: DatasetIdMap; getProjectFolderPath(): string } | undefined;
  nextNumber = 1;

  get openedRecordings(): TestRecording[] {
    return this.recordingHolders.flatMap(({ recording }) => recording ?? []);
  }
  get allRecordings(): TestRecording[] {
    return this.openedRecordings;
  }
  readonly allSubjects = [];
  get anyAreSampling(): boolean {
    return this.openedRecordings.some(({ isSampling }) => isSampling);
  }

  makeRecordingHolder(recordingId: string | undefined): TestHolder {
    return new TestHolder(this, recordingId ?? '');
  }
  makeFromSettings = kNoRecordings.makeFromSettings;
  get(id: string) {
    return this.getRecordingHolder(id)?.recording;
  }
  getRecordingHolder(id: string) {
    return this.recordingHolders.find(({ recordingId }) => recordingId === id);
  }
  getIndexOfRecording(id: string): number {
    return this.recordingHolders.findIndex(({ recordingId }) => recordingId === id);
  }
  @action addRecordingHolder(holder: RecordingHolder, index = this.recordingHolders.length): void {
    this.recordingHolders.splice(index, 0, holder as TestHolder);
  }
  @action remove(id: string): void {
    this.recordingHolders = this.recordingHolders.filter(({ recordingId }) => recordingId !== id);
  }
  setDependencies(project: object): void {
    this.project = project as typeof this.project;
  }
  async openAllRecordings(): Promise<void> {
    this.calls.push('open');
    for (const holder of this.recordingHolders) await holder.readRecording();
  }
  async dispose(): Promise<void> {
    this.calls.push('dispose recordings');
    for (const holder of this.recordingHolders) await holder.dispose();
  }
}

class TestHolder implements RecordingHolder {
  recording: TestRecording | undefined;
  readonly hasOpenedStorage = true;
  readonly storage = {
    rootStorage: {} as RootStorageSys,
    readAndUpgradeSnapshot: async () => (await this.openRecording()).recording,
    writeSnapshot: async () => {},
    writeFirstSnapshot: async (recording: ProjectRecording) => {
      (recording as TestRecording).snapshots++;
    },
    noteChange: () => {},
    release: () => {},
  };

  constructor(
    private readonly recordings: TestRecordings,
    public recordingId: string,
  ) {}

  get isOpen(): boolean {
    return this.recording !== undefined;
  }
  get file(): string {
    return `${this.recordings.project?.getProjectFolderPath()}/${this.recordingId}`;
  }
  async createRecording() {
    this.recordingId = `Recording ${this.recordings.nextNumber++}.vtxrec`;
    getHost().writeText(this.file, '');
    return this.openRecording();
  }
  async importRecording(path: string) {
    if (path.includes('damaged')) throw new Error('The file is damaged');
    return this.createRecording();
  }
  async openRecording() {
    this.recording ??= makeRecording(this.recordingId, this.recordings.calls);
    return { recording: this.recording };
  }
  async readRecording() {
    return (await this.openRecording()).recording;
  }
  enableRetryOpen(): void {}
  setRecording(recording: ProjectRecording): void {
    this.recording = recording as TestRecording;
  }
  cloneZorbelRecording() {
    const recordingHolder = this.recordings.makeRecordingHolder(`Recording ${this.recordings.nextNumber++}.vtxrec`);
    getHost().writeText(recordingHolder.file, '');
    return { recordingHolder, zorbelRecording: {} as ZorbelRecordingImpl };
  }
  createZorbelRecording = async () => ({}) as ZorbelRecordingImpl;
  async renameRecording(newId: string, restoring: boolean): Promise<void> {
    const { datasetPaths } = this.recordings.project ?? {};
    const { recordingId: oldId, file } = this;
    if (!datasetPaths) return;
    this.follow(oldId, await datasetPaths.renameRecording(oldId, newId, restoring));
    getHost().rename(file, this.file);
  }
  follow(oldId: string, newId: string): void {
    if (this.recordingId !== oldId) return;
    this.recordingId = newId;
    if (this.recording) this.recording.id = newId;
  }
  async dispose(): Promise<void> {
    if (this.recording) await this.recording.dispose();
  }
}

function makeRecording(id: string, calls: string[]): TestRecording {
  const recording: TestRecording = {
    id,
    status: 'ready',
    isSampling: false,
    get idle() {
      return !this.isSampling;
    },
    isDisposed: false,
    snapshots: 0,
    dataset: {
      id,
      metadata: { name: id },
      signals: { ids: [], all: [] },
      recordedSoFar: { begun: 0, ended: 0 },
      setUnit: () => {},
      sendDelayedEvents: () => {},
      onZorbelLoadComplete: () => {},
      updateSignalsFromSys: () => {},
    },
    initForLoad: () => {},
    resume: () => {},
    completeEffects: async () => void calls.push('effects'),
    reconnectToDeviceAsync: async () => {},
    preSerialize: async () => {},
    write: () => ({}),
    writeSettings: () => ({}),
    channelsFromSettings: () => ({ slots: 0, channels: [], nextCalculated: 1 }),
    clone: async () => makeRecording(id, calls),
    hasExtension: () => false,
    accessExtension: <T>() => undefined as T,
    dispose: async () => {
      if (recording.isDisposed) throw new Error(`${id} is disposed twice`);
      recording.isDisposed = true;
    },
  };
  return recording;
}

class DeviceRecording implements ProjectModel {
  readonly _typeId_ = 'Test-DeviceRecording';
  readonly recordings = new TestRecordings();

  onEvent({ type, data }: ProjectEvent): void {
    if (type !== 'DatasetIdChanged') return;
    for (const holder of this.recordings.recordingHolders) holder.follow(data.oldId, data.newId);
  }
}

registerProjectPlugin<unknown, DeviceRecording>('Test-DeviceRecording', {
  read: (_project, json) => {
    const model = new DeviceRecording();
    for (const id of (json as { ids: string[] }).ids) {
      model.recordings.addRecordingHolder(model.recordings.makeRecordingHolder(id));
    }
    return model;
  },
  write: ({ _typeId_, recordings }) => ({ _typeId_, ids: recordings.recordingHolders.map(one => one.recordingId) }),
});

export const kTestRecordingsProvider: ProjectModelProvider = {
  id: 'DeviceRecording',
  modelFactory: () => new DeviceRecording(),
  persisted: true,
  priority: 100,
};
