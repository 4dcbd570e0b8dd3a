/**
 * Recordings that hold notes, in real files of the engine. They take part in everything that a project does with its
 * recordings, so that tests and benchmarks can do without data and devices.
 */
import type { RootStorageSys } from 'engine/protocol/types';
import { registerProjectPlugin } from 'libs/persistence/read-write';
import { Notebook } from 'libs/undohistory/testing/notebook';
import { getErrorObject } from 'libs/varn-errors/handle-error';
import type { ProjectEvent } from 'libs/varn-project/project-events';
import type { ProjectModel, ProjectModelProvider } from 'libs/varn-project/project-model';
import { getProjectParts, supplyProjectParts } from 'libs/varn-project/project-parts';
import type {
  ProjectDataset,
  ProjectRecording,
  ProjectRecordings,
  RecordingHolder,
  RecordingHolderDependencies,
  RecordingStorage,
} from 'libs/varn-project/recording-interfaces';
import type { SessionResult, ZorbelRecordingImpl } from 'libs/zorbel';
import { doWithStream } from 'libs/zorbel-sys/qel-stream';
import { observableShallow, runInAction } from 'mobx';

/**
 * Everything a project asks of a recording, with the notes and their editing left to Notebook. One
 * that is made from saved text has no engine recording behind it, so zorbelRecording may be
 * undefined.
 */
export class NotesRecording extends Notebook implements ProjectRecording {
  readonly status = 'ready';
  isSampling = false;
  get idle(): boolean {
    return !this.isSampling;
  }
  numBlocks = 0;
  lastAction?: object;
  lastActionType?: ProjectRecording['lastActionType'];

  constructor(
    public override id: string,
    readonly zorbelRecording?: ZorbelRecordingImpl,
  ) {
    super();
  }

  /**
   * Built anew at each read, so it carries the present id and block count. While sampling, the
   * last block has begun but not ended: with three blocks, begun is 3 and ended is 2.
   */
  get dataset(): ProjectDataset {
    return {
      id: this.id,
      metadata: { name: this.id },
      signals: { ids: [], all: [] },
      recordedSoFar: { begun: this.numBlocks, ended: this.numBlocks - Number(this.isSampling) },
      setUnit: () => {},
      sendDelayedEvents: () => {},
      onZorbelLoadComplete: () => {},
      updateSignalsFromSys: () => {},
    };
  }
  /**
   * Leaves out the id, which readRecording below gets as an argument of its own.
   */
  write(): object {
    return { version: 5, title: this.title, pinned: this.pinned, notes: this.notes };
  }
  initForLoad(): void {}
  resume(): void {}
  async completeEffects(): Promise<void> {}
  async reconnectToDeviceAsync(): Promise<void> {}
  async preSerialize(): Promise<void> {}
  writeSettings = () => ({});
  channelsFromSettings = () => ({ slots: 0, channels: [], nextCalculated: 1 });
  /**
   * Gives the same object, so a change to the clone is a change to the original.
   */
  clone = async () => this;
  hasExtension = () => false;
  /**
   * The cast hides that this is undefined for any T, which is why hasExtension must answer false.
   */
  accessExtension = <T>(): T => undefined as T;
  /**
   * Releases at each call; it is NotesHolder.dispose that sees to it that this happens once.
   */
  async dispose(): Promise<void> {
    this.zorbelRecording?.release();
  }
}

/**
 * Holds one character for each block, so that its size in bytes is the number of blocks.
 */
const kBlocksStream = 'blocks';

/**
 * Stands for a recording by its id, whether or not it has been read. It looks up the dependencies
 * only when it needs them, so it can be made before the project has supplied them.
 */
class NotesHolder implements RecordingHolder {
  recording: NotesRecording | undefined;
  private kept: RecordingStorage | undefined;
  private isDisposed = false;

  constructor(
    private readonly recordings: NotesRecordings,
    public recordingId: string,
  ) {}

  get isOpen(): boolean {
    return this.recording !== undefined;
  }
  get hasOpenedStorage(): boolean {
    return this.kept !== undefined;
  }
  /**
   * Opened at the first use and then kept, also when the recording gets another id.
   */
  get storage(): RecordingStorage {
    this.kept ??= this.needs.getRecordingStorage(this.recordingId);
    return this.kept;
  }

  /** Begins and ends a block. It is in the file at once, whatever has been saved by then. */
  record(): void {
    const { rootStorage } = this.storage;
    const blocks = this.numBlocks + 1;
    // Writes the whole stream again instead of adding to it: after two blocks it writes three
    // dots. This has to come before the commit, which puts it in the file.
    void doWithStream(rootStorage, kBlocksStream, stream => stream.writeFile('.'.repeat(blocks)));
    rootStorage.commit();
    if (this.recording) this.recording.numBlocks = blocks;
  }
  private get numBlocks(): number {
    const { rootStorage } = this.storage;
    // A recording without any block has no such stream yet.
    if (!rootStorage.existsSync(kBlocksStream)) return 0;
    return doWithStream(rootStorage, kBlocksStream, stream => stream.getStreamSizeBytes());
  }

  async createRecording() {
    return this.take(await this.needs.datasetPaths.createNewRecording());
  }
  /**
   * For callers that need a recording: what readRecording reports as undefined becomes an error
   * here.
   */
  async openRecording() {
    const { recording } = { recording: await this.readRecording() };
    if (!recording) throw new Error(`Failed to read recording for recordingId: ${this.recordingId}`);
    return { recording };
  }
  /**
   * Reads once and then gives the same recording. A failure is noted in failures instead of
   * thrown, and since nothing is kept then, the next call tries again.
   */
  async readRecording(): Promise<NotesRecording | undefined> {
    if (this.recording) return this.recording;
    try {
      // Inside the try, since opening the storage can fail as well as reading from it.
      const { storage } = this;
      const read = (await storage.readAndUpgradeSnapshot(this.recordingId)) as NotesRecording;
      const session = this.needs.datasetPaths.openRecordingSync(this.recordingId, storage.rootStorage);
      // Only the contents are taken over from what was read. The new object is the one that has
      // the engine's recording, which dispose must release.
      this.recording = Object.assign(new NotesRecording(this.recordingId, session.recording), {
        title: read.title,
        pinned: read.pinned,
        notes: read.notes,
        numBlocks: this.numBlocks,
      });
    } catch (error) {
      this.recordings.failures.push(getErrorObject(error).message);
    }
    return this.recording;
  }
  importRecording = () => this.createRecording();
  createZorbelRecording = async () => ({}) as ZorbelRecordingImpl;
  cloneZorbelRecording = () => ({ recordingHolder: this, zorbelRecording: {} as ZorbelRecordingImpl });
  enableRetryOpen(): void {}
  setRecording(): void {}
  async renameRecording(newId: string, restoring: boolean): Promise<void> {
    // Those that have left the project are told of nothing.
    const { recordingId: oldId } = this;
    // The old id is remembered from before the wait, because DatasetIdChanged may have reached
    // this holder meanwhile. If it went from "a" to "b" that way, following from "a" again changes
    // nothing.
    this.follow(oldId, await this.needs.datasetPaths.renameRecording(oldId, newId, restoring));
  }
  /**
   * Holder and recording change their ids together. Whoever has another id than the old one
   * ignores the call, so it can be made for all holders and more than once.
   */
  follow(oldId: string, newId: string): void {
    if (this.recordingId !== oldId) return;
    this.recordingId = newId;
    if (this.recording) this.recording.id = newId;
  }
  async dispose(): Promise<void> {
    if (!this.isDisposed) await this.recording?.dispose();
    this.isDisposed = true;
  }

  /**
   * Takes on the id that the engine chose, in place of the one the holder was made with. Keeping
   * the storage here spares the getter from asking for it again.
   */
  private take({ id, recording, rootStorage }: SessionResult) {
    this.recordingId = id;
    this.kept = this.needs.addRecordingStorage(id, rootStorage as RootStorageSys);
    this.recording = new NotesRecording(id, recording);
    return { recording: this.recording };
  }
  private get needs(): RecordingHolderDependencies {
    if (!this.recordings.dependencies) throw new Error('The recordings are used before the project is open');
    return this.recordings.dependencies;
  }
}

export class NotesRecordings implements ProjectRecordings {
  /**
   * Only the list is observable: that a holder has opened its recording is not noticed by
   * reactions.
   */
  @observableShallow accessor recordingHolders: NotesHolder[] = [];
  dependencies: RecordingHolderDependencies | undefined;
  /** Of recordings that did not open. */
  readonly failures: string[] = [];
  readonly allSubjects = [];

  get openedRecordings(): NotesRecording[] {
    return this.recordingHolders.flatMap(({ recording }) => recording ?? []);
  }
  get allRecordings(): NotesRecording[] {
    return this.openedRecordings;
  }
  get anyAreSampling(): boolean {
    return this.openedRecordings.some(({ isSampling }) => isSampling);
  }

  /**
   * Does not add the holder to the list; that takes addRecordingHolder.
   */
  makeRecordingHolder(recordingId = ''): NotesHolder {
    return new NotesHolder(this, recordingId);
  }
  makeFromSettings = async (recording: ProjectRecording) => recording;
  get(id: string): NotesRecording | undefined {
    return this.getRecordingHolder(id)?.recording;
  }
  getRecordingHolder(id: string): NotesHolder | undefined {
    return this.recordingHolders.find(({ recordingId }) => recordingId === id);
  }
  getIndexOfRecording(id: string): number {
    return this.recordingHolders.findIndex(({ recordingId }) => recordingId === id);
  }
  /**
   * A holder whose id is already in the list is ignored. Otherwise those from the index on move
   * back: at index 1 of two, the new one comes between them.
   */
  addRecordingHolder(holder: RecordingHolder, index = this.recordingHolders.length): void {
    if (this.getRecordingHolder(holder.recordingId)) return;
    this.change(this.recordingHolders.toSpliced(index, 0, holder as NotesHolder));
  }
  /**
   * Only takes the holder out of the list, without disposing it.
   */
  remove(id: string): void {
    this.change(this.recordingHolders.filter(({ recordingId }) => recordingId !== id));
  }
  setDependencies(): void {}
  setRecordingHolderDependencies(dependencies: RecordingHolderDependencies): void {
    this.dependencies = dependencies;
  }
  async stop(): Promise<void> {
    for (const recording of this.openedRecordings) recording.isSampling = false;
  }
  /**
   * One after another. One that fails does not keep the rest from opening, since readRecording
   * does not throw for it.
   */
  async openAllRecordings(): Promise<void> {
    for (const holder of this.recordingHolders) await holder.readRecording();
  }
  async dispose(): Promise<void> {
    for (const holder of this.recordingHolders) await holder.dispose();
  }

  /**
   * Replaces the list instead of changing it, so a list that someone got before stays as it was.
   */
  private change(holders: NotesHolder[]): void {
    runInAction(() => {
      this.recordingHolders = holders;
    });
  }
}

class NotesRecordingsModel implements ProjectModel {
  readonly _typeId_ = 'Test-NotesRecordings';
  readonly recordings = new NotesRecordings();

  /**
   * Goes to all holders, of which only the one with the old id follows.
   */
  onEvent({ type, data }: ProjectEvent): void {
    if (type !== 'DatasetIdChanged') return;
    for (const holder of this.recordings.recordingHolders) holder.follow(data.oldId, data.newId);
  }
}

registerProjectPlugin<unknown, NotesRecordingsModel>('Test-NotesRecordings', {
  read: (_project, json) => {
    const model = new NotesRecordingsModel();
    // Nothing is opened here: the holders know only their ids until they are read.
    for (const id of (json as { ids: string[] }).ids) {
      model.recordings.addRecordingHolder(model.recordings.makeRecordingHolder(id));
    }
    return model;
  },
  // The project's file gets the ids in their order, but no contents.
  write: ({ _typeId_, recordings }) => ({ _typeId_, ids: recordings.recordingHolders.map(one => one.recordingId) }),
});

// Where the program's own recordings are there, they stay.
if (!getProjectParts().readRecording) {
  supplyProjectParts({
    // Lays the saved fields over an empty recording that has no engine recording.
    readRecording: (id, text) => Object.assign(new NotesRecording(id), JSON.parse(text)),
    handleLegacyRecording: async record => record,
  });
}

export const kNotesRecordingsProvider: ProjectModelProvider = {
  id: 'DeviceRecording',
  // A new model for each call, so that projects do not share holders.
  modelFactory: () => new NotesRecordingsModel(),
  persisted: true,
  priority: 100,
};
