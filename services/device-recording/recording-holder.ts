import type { StoredChannels } from 'engine/protocol/stored-channels';
import { Dataset } from 'libs/chart-dataset/dataset';
import type { SubjectDescriptor } from 'libs/chart-dataset/subject-descriptor';
import type { Tag } from 'libs/chart-dataset/tags';
import { getPath } from 'libs/file-utility/path';
import { localise } from 'libs/localisation/localise';
import { kChartViewExtensionId } from 'libs/service-api/service-api-interfaces';
import { invokeAsyncUserAction } from 'libs/undohistory/index';
import { requireExists } from 'libs/utility/assert';
import type { DevicesImpl } from 'libs/varn-devices/devices';
import { getErrorDisplay, type NotificationAction } from 'libs/varn-errors/error-display';
import { handleErrorAsync, kProjectErrorNotificationId } from 'libs/varn-errors/handle-error';
import { getProject } from 'libs/varn-project/project-access';
import type {
  RecordingHolder as HolderInProject,
  RecordingHolderDependencies,
  RecordingStorage,
} from 'libs/varn-project/recording-interfaces';
import { kSnapshotStreamName } from 'libs/varn-project/stream-names';
import { Recording } from 'libs/varn-recordings/recording';
import { makeMetadataAccess } from 'libs/varn-recordings/recording-metadata-key-cache';
import { nameOfRecording } from 'libs/varn-recordings/wished-names';
import type { SessionResult } from 'libs/zorbel/zorbel-project';
import type { ZorbelRecordingImpl } from 'libs/zorbel/zorbel-recording';
import { action, observable, observableRef, runInAction } from 'mobx';
import type { Path } from 'shell/host/host';
import { z } from 'zod';

type Dependencies = Partial<Omit<RecordingHolderDependencies, 'devices'>> & {
  readonly devices?: unknown;
  readonly showDevicesUI?: unknown;
};

export interface RecordingHolderInput extends Dependencies {
  recordingId?: string;
  recording?: Recording;
}

/** Stored number: never change it. */
const kVersion = 1;

const kNotLoaded = 'recording-holder/not-loaded ';

export const RecordingHolderSchema = z.object({
  pLastGoodProjectPath: z.string().optional(),
  pRecordingId: z.string(),
  version: z.literal(kVersion),
});

/**
 * Knows a recording of the project by its id and opens it when somebody asks for it. One that cannot be opened is reported
 * once, and stays in the project as it is.
 */
export class RecordingHolder implements HolderInProject {
  @observable private accessor id: string;
  /** The project folder in which the recording was found last. */
  @observable accessor pLastGoodProjectPath: Path | undefined;
  @observableRef private accessor opened: Recording | undefined;
  private keptStorage: RecordingStorage | undefined;
  private dependencies: Dependencies | undefined;
  private encounteredErrorOpening = false;
  private loading: Promise<Recording | undefined> | undefined;
  private disposal: Promise<void> | undefined;
  /** Handed out to be used in a recording, which may not have come about. */
  private readonly zorbelRecordings: ZorbelRecordingImpl[] = [];

  constructor({ recordingId, recording, ...dependencies }: RecordingHolderInput = {}) {
    this.id = recordingId ?? recording?.id ?? '';
    this.opened = recording;
    if (dependencies.datasetPaths) this.dependencies = dependencies;
  }

  static read(data: unknown): RecordingHolder {
    const { pRecordingId, pLastGoodProjectPath } = RecordingHolderSchema.parse(data);
    const holder = new RecordingHolder({ recordingId: pRecordingId });
    holder.pLastGoodProjectPath = pLastGoodProjectPath;
    return holder;
  }
  write(): z.infer<typeof RecordingHolderSchema> {
    const { pLastGoodProjectPath, pRecordingId } = this;
    return { pLastGoodProjectPath, pRecordingId, version: kVersion };
  }

  // The recording

  get recordingId(): string {
    return this.id;
  }
  get pRecordingId(): string {
    return this.id;
  }
  set pRecordingId(id: string) {
    runInAction(() => {
      this.id = id;
      if (this.opened) this.opened.id = id;
    });
  }
  get name(): string {
    return nameOfRecording(this.id);
  }
  get lastGoodFullPath(): Path | undefined {
    return this.pLastGoodProjectPath && getPath().join(this.pLastGoodProjectPath, this.id);
  }
  get recording(): Recording | undefined {
    return this.opened;
  }
  get isOpen(): boolean {
    return this.opened !== undefined;
  }
  get tags(): readonly Tag[] {
    const dataset = this.opened?.dataset;
    return dataset?.metadata.getTags(dataset.subjects.allChannelsSubject, true) ?? [];
  }
  get subjects(): readonly SubjectDescriptor[] {
    return this.opened?.dataset.subjects.items ?? [];
  }
  get dateOfCreationOrLastRecording(): Date {
    return this.opened?.dataset.getDateOfCreationOrLastRecording() ?? new Date();
  }

  /** Its file, which is opened when it is not open. */
  get storage(): RecordingStorage {
    return this.obtainStorage();
  }
  get hasOpenedStorage(): boolean {
    return this.keptStorage !== undefined;
  }
  obtainStorage(): RecordingStorage {
    this.keptStorage ??= this.requireDependencies(['getRecordingStorage'], 'cannot open recording').getRecordingStorage(
      this.id,
    );
    return this.keptStorage;
  }

  /** However the recording was made. */
  setRecording(recording: Recording, recordingId: string): void {
    const { projectFolderPath } = this.requireDependencies(['projectFolderPath'], 'Cannot set last good project path');
    runInAction(() => {
      this.opened = recording;
      this.pRecordingId = recordingId;
      this.pLastGoodProjectPath = projectFolderPath;
    });
  }

  // Dependencies

  /** The first ones stay. */
  setDependencies(dependencies: Dependencies): void {
    this.dependencies ??= dependencies;
  }

  /** Called when the folder of the open project got another name. */
  @action followProjectFolder(projectFolderPath: Path): void {
    // One that has none yet gets them all at once, with the new folder.
    if (this.dependencies) this.dependencies = { ...this.dependencies, projectFolderPath };
    if (this.opened) this.pLastGoodProjectPath = projectFolderPath;
  }

  requireDependencies<Key extends keyof Dependencies>(
    keys: readonly Key[],
    errorText: string,
  ): Dependencies & { [key in Key]-?: NonNullable<Dependencies[key]> } {
    const { dependencies } = this;
    if (!dependencies) throw new Error(`${errorText} without dependencies set`);
    const missing = keys.find(key => dependencies[key] === undefined || dependencies[key] === null);
    if (missing) throw new Error(`${errorText} without dependency ${missing} set`);
    return dependencies as ReturnType<typeof this.requireDependencies<Key>>;
  }

  // Opening

  /** Whoever asks while it is being opened gets the same recording. Nothing after a failure, until `enableRetryOpen`. */
  async readRecording(): Promise<Recording | undefined> {
    if (this.opened || this.encounteredErrorOpening) return this.opened;
    this.loading ??= this.loadFromDisk().finally(() => {
      this.loading = undefined;
    });
    return this.loading;
  }
  enableRetryOpen(): void {
    this.encounteredErrorOpening = false;
  }

  private async loadFromDisk(): Promise<Recording | undefined> {
    const { datasetPaths } = this.requireDependencies(['datasetPaths'], 'cannot open recording');
    getErrorDisplay().takeBackNotification(kNotLoaded + this.id);
    const { lastGoodFullPath } = this;
    const location = lastGoodFullPath ? ` The recording was last loaded at location: ${lastGoodFullPath}.` : '';
    let recording: Recording | undefined;
    let session: SessionResult | undefined;
    const load = async () => {
      const storage = this.obtainStorage();
      recording = (await storage.readAndUpgradeSnapshot(this.id)) as Recording;
      session = datasetPaths.openRecordingSync(this.id, storage.rootStorage);
      if (session.errorMessage) throw new Error(session.errorMessage);
      await this.initForLoad(recording);
      this.setRecording(recording, this.id);
      return recording;
    };
    const loaded = await handleErrorAsync(
      load,
      {
        type: 'notify and log',
        id: kProjectErrorNotificationId,
        title: 'Recording not loaded',
        actions: this.isInProject ? [this.removal] : [],
        onceOnly: kNotLoaded + this.id,
        errorMessage: message =>
          `The recording: '${this.id}' was unable to be loaded. Error was: ${message}${endingAfter(message)}${location}\n`,
      },
      async () => {
        this.encounteredErrorOpening = true;
        await recording?.dispose().catch(error => console.warn(error));
        return undefined;
      },
    );
    // The recording has its own hold on the engine's by now.
    session?.recording?.release();
    return loaded;
  }

  private get isInProject(): boolean {
    return getProject()?.recordings.getRecordingHolder(this.id) === this;
  }
  /** The list shows only recordings that are open. */
  private get removal(): NotificationAction {
    return {
      type: 'fixup',
      text: localise('recording-holder.remove', 'Remove from project'),
      performAction: () => {
        if (this.isInProject) void invokeAsyncUserAction(() => getProject()?.uaDeleteSession(this.id));
      },
    };
  }

  /** Connects a recording that was read to the engine. */
  async initForLoad(recording: Recording): Promise<void> {
    const { datasetPaths, devices, showDevicesUI } = this.requireDependencies(
      ['datasetPaths', 'devices'],
      'cannot initialize recording',
    );
    await recording.dataset.onZorbelLoadComplete(datasetPaths, this.obtainStorage().rootStorage);
    // Actions find the recording by this one, whatever the engine calls it.
    recording.id = this.id;
    const zorbelRecording = datasetPaths.getZorbelRecording(this.id);
    if (!zorbelRecording) {
      throw new Error(`Project sys getZorbelRecording() returned undefined for recording: ${this.id}`);
    }
    recording.initForLoad(zorbelRecording, recording.dataset, devices as DevicesImpl, showDevicesUI);
    if (recording.isSampling) await findFillingBlock(recording);
    const project = getProject();
    if (!project || !recording.hasExtension(kChartViewExtensionId)) return;
    recording.accessExtension(kChartViewExtensionId).onLoad?.(project);
  }

  /** Fails for one that cannot be opened. */
  async openRecording(): Promise<{ recording: Recording }> {
    const recording = await this.readRecording();
    if (!recording) throw new Error(`Failed to read recording for recordingId: ${this.id}`);
    return { recording };
  }

  // New recordings

  async createRecording(): Promise<{ recording: Recording }> {
    const { datasetPaths } = this.requireDependencies(['datasetPaths'], 'cannot create recording');
    return this.makeRecording(await datasetPaths.createNewRecording());
  }
  async importRecording(filePath: Path): Promise<{ recording: Recording }> {
    const { datasetPaths } = this.requireDependencies(['datasetPaths'], 'cannot create recording');
    return this.makeRecording(await datasetPaths.importFile(filePath));
  }

  private async makeRecording(session: SessionResult): Promise<{ recording: Recording }> {
    const { devices } = this.requireDependencies(['devices'], 'cannot create recording');
    try {
      const zorbelRecording = this.takeSession(session);
      // A file that this program exported brings what the user made of the data.
      if (this.storage.rootStorage.existsSync(kSnapshotStreamName)) return { recording: await this.readImported() };
      const datasetSys = zorbelRecording.getDatasetSys();
      if (!datasetSys) throw new Error('Cannot create a recording session not having a valid dataset.');
      let recording: Recording | undefined;
      const dataset = Dataset.fromSys(
        datasetSys,
        makeMetadataAccess(() => recording),
      );
      recording = Recording.create(zorbelRecording, dataset, false, devices as DevicesImpl);
      this.setRecording(recording, this.id);
      return { recording };
    } catch (error) {
      await this.dispose();
      throw error;
    }
  }

  private async readImported(): Promise<Recording> {
    const recording = (await this.storage.readAndUpgradeSnapshot(this.id)) as Recording;
    await this.initForLoad(recording);
    this.setRecording(recording, this.id);
    return recording;
  }

  /** Takes over the id and the storage of a new recording. */
  private takeSession({ id, recording, rootStorage, errorMessage }: SessionResult): ZorbelRecordingImpl {
    const { addRecordingStorage } = this.requireDependencies(['addRecordingStorage'], 'cannot create recording');
    if (errorMessage) throw new Error(`could not open recording ${errorMessage}`);
    if (!rootStorage) throw new Error('did not obtain a storageSys from createNewRecording()');
    this.pRecordingId = id;
    this.keptStorage = addRecordingStorage(id, rootStorage);
    if (!recording) throw new Error(`Failed to create zorbel recording for recordingId: ${id}`);
    this.zorbelRecordings.push(recording);
    return recording;
  }

  // Recordings that their caller makes from settings or from another one

  async openZorbelRecording(): Promise<ZorbelRecordingImpl> {
    const { datasetPaths } = this.requireDependencies(['datasetPaths'], 'cannot open zorbel recording');
    const session = await datasetPaths.openRecording(this.id, this.obtainStorage().rootStorage);
    if (session.errorMessage) throw new Error(`could not open recording ${session.errorMessage}`);
    const recording = requireExists(session.recording, 'cannot find newly made recording');
    this.zorbelRecordings.push(recording);
    return recording;
  }

  async createZorbelRecording(channels?: StoredChannels): Promise<ZorbelRecordingImpl> {
    const { datasetPaths } = this.requireDependencies(['datasetPaths'], 'cannot create zorbel recording');
    const session = await datasetPaths.createNewRecording(channels);
    try {
      return this.takeSession(session);
    } catch (error) {
      await this.dispose();
      throw error;
    }
  }

  cloneZorbelRecording(
    copyData: boolean,
    desiredName: string,
    isNameFree = false,
  ): { recordingHolder: RecordingHolder; zorbelRecording: ZorbelRecordingImpl } {
    const dependencies = this.requireDependencies(['addRecordingStorage'], 'cannot clone zorbel recording');
    const { zorbelRecording: source } = this.opened ?? {};
    if (!source) throw new Error('cannot clone zorbel recording');
    const { id, recording, rootStorage } = source.clone(copyData, desiredName, isNameFree);
    const recordingHolder = new RecordingHolder({ ...dependencies, recordingId: id });
    recordingHolder.keptStorage = dependencies.addRecordingStorage(id, rootStorage);
    // Not among those of this holder: the copy may be in use when its origin is gone.
    recordingHolder.zorbelRecordings.push(recording);
    return { recordingHolder, zorbelRecording: recording };
  }

  // Changes

  /** The recording may get another id than the desired one. */
  async renameRecording(desiredRecordingId: string, restoring = false): Promise<void> {
    if (desiredRecordingId === this.id) return;
    const { datasetPaths } = this.requireDependencies(['datasetPaths'], 'Cannot rename recording');
    this.pRecordingId = await datasetPaths.renameRecording(this.id, desiredRecordingId, restoring);
  }

  writeSnapShot(): Promise<void> {
    return requireExists(this.keptStorage).writeSnapshot(requireExists(this.opened));
  }

  /** Resolves when the last samples are on the disk. */
  async stop(): Promise<void> {
    // A start that is not answered yet would begin a run that nobody ends.
    if (this.opened && !this.opened.idle) await this.opened.setSampling(false);
  }

  /** A second call ends with the first. */
  dispose(): Promise<void> {
    this.disposal ??= this.doDispose();
    return this.disposal;
  }
  private async doDispose(): Promise<void> {
    await this.loading;
    await this.opened?.dispose();
    for (const recording of this.zorbelRecordings) {
      if (recording !== this.opened?.zorbelRecording) recording.release();
    }
  }
}

/** The run has outlived its page. Steps that are done again next may be on the block with which it goes on. */
async function findFillingBlock({ id, deviceManager, dataset }: Recording): Promise<void> {
  try {
    await deviceManager.connectDatasetEffect.completeActiveEffect();
    await dataset.takeUpEvents();
  } catch (error) {
    console.warn(`The recording ${id} opens without the block that is being sampled`, error);
  }
}

const endingAfter = (message: string): string => {
  if (message.endsWith('\n')) return '';
  return message.endsWith('.') ? '\n' : '.\n';
};
