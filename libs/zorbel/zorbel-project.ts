/** The recordings of one project folder as the engine holds them. */
import { ProjectSys } from 'engine/objects/zorbel';
import { QelLockBytesFlags, type QelStorageSysMode, type UnitPrefix } from 'engine/protocol/enums';
import type { StoredChannels } from 'engine/protocol/stored-channels';
import type {
  Cb,
  DataError,
  DatasetSys,
  RecoveryResult,
  RootStorageSys,
  SessionResult as SysSessionResult,
} from 'engine/protocol/types';
import { doHandleError, kProjectErrorNotificationId } from 'libs/varn-errors/handle-error';
import { settle } from './settle';
import { ZorbelRecordingImpl } from './zorbel-recording';
import { addRefQelStorageSys, gZorbelResourceTracker, proxyDatasetSys } from './zorbel-resource-tracking';

/** The recording and the storage belong to the caller. */
export type SessionResult = Omit<SysSessionResult, 'recording'> & { recording?: ZorbelRecordingImpl };

export class ZorbelProjectImpl {
  private readonly projectSys: ProjectSys;
  private readonly onRelease: () => void;

  constructor(projectFolderPath: string) {
    this.projectSys = new ProjectSys(projectFolderPath);
    gZorbelResourceTracker.addRef(projectFolderPath, 'ZorbelProject');
    this.onRelease = () => gZorbelResourceTracker.release(projectFolderPath, 'ZorbelProject');
  }

  release(): void {
    this.projectSys.release();
    this.onRelease();
  }

  /** Never fails. */
  releaseAsync(isNormalShutdown?: boolean): Promise<void> {
    return new Promise(resolve => {
      this.projectSys.releaseAsync(() => {
        this.onRelease();
        resolve();
      }, isNormalShutdown);
    });
  }

  /** Asked for before any recording is opened. */
  recoverDataIfNeeded(recordingsPath: string, projectPath: string): Promise<RecoveryResult> {
    return settle(done => this.projectSys.recoverDataIfNeeded(recordingsPath, projectPath, done));
  }

  importFile(filePath: string, freeName?: string): Promise<SessionResult> {
    return newSession(done => this.projectSys.importFile(filePath, done, freeName));
  }

  createNewRecording(channels?: StoredChannels, freeName?: string): Promise<SessionResult> {
    return newSession(done => this.projectSys.createNewRecording(done, channels, freeName));
  }

  /** A recording that cannot be opened is reported to the user, then fails this. */
  async openRecording(recordingId: string, rootStorage?: RootStorageSys): Promise<SessionResult> {
    const result = await settle<SysSessionResult>(done =>
      this.projectSys.openRecording(recordingId, done, rootStorage),
    );
    throwDataErrors(result, rootStorage);
    return held(result, recordingId, rootStorage);
  }

  /** Has the files of recordings ready for those who open them next. The answer lets go of the others. */
  openAhead(recordingIds: readonly string[]): Promise<() => void> {
    return this.projectSys.openAhead(recordingIds);
  }

  openRecordingSync(recordingId: string, rootStorage?: RootStorageSys): SessionResult {
    const result = this.projectSys.openRecordingSync(recordingId, rootStorage);
    throwDataErrors(result, rootStorage);
    if (result.type === 'CREATE_SESSION_FAILED') {
      giveBack(result, rootStorage);
      report(`Recording ${recordingId} cannot be opened: ${result.errorMessage ?? ''}`);
      throw new Error(`${result.errorMessage || 'Failed to open recording'} ${recordingId}`);
    }
    return held(result, recordingId, rootStorage);
  }

  /** Nothing when the recording is not open. Each call gives a facade of its own. */
  getZorbelRecording(recordingId: string): ZorbelRecordingImpl | undefined {
    const recording = this.projectSys.getRecordingSys(recordingId);
    return recording && ZorbelRecordingImpl.create(recording, recordingId);
  }

  getDatasetSys(datasetId: string, rootStorage?: RootStorageSys): DatasetSys | undefined {
    const dataset = this.projectSys.getDatasetSys(datasetId, rootStorage);
    if (dataset) proxyDatasetSys(datasetId, dataset);
    return dataset;
  }

  getAllUnits(): { prefix: UnitPrefix; name: string }[] {
    return this.projectSys.getAllUnits();
  }

  addNewUnit(unitPrefix: UnitPrefix, unitName: string): void {
    this.projectSys.addNewUnit(unitPrefix, unitName);
  }

  /** `place`: the id of the file in which the recording went on beside its own place when the program was killed. */
  openRootFileStorage(
    recordingId: string,
    mode: QelStorageSysMode,
    options = QelLockBytesFlags.kQelLB_Default,
    place?: string,
  ): RootStorageSys {
    const storage = this.projectSys.openRootFileStorage(recordingId, mode, options, place);
    addRefQelStorageSys(storage, recordingId);
    return storage;
  }

  /** Answers the id that the recording really got. */
  renameRecording(currentRecordingId: string, desiredRecordingId: string): Promise<string> {
    return settle(done => this.projectSys.renameRecording(currentRecordingId, desiredRecordingId, done));
  }

  renameProject(projectRootStorage: RootStorageSys, desiredProjectPath: string): string {
    return this.projectSys.renameProject(projectRootStorage, desiredProjectPath);
  }
}

async function newSession(start: (done: Cb<SysSessionResult>) => void): Promise<SessionResult> {
  const result = await settle(start);
  return held(result, result.session.id);
}

/** The result with everything in it counted. A storage that the caller passed in is counted already. */
function held(result: SysSessionResult, storageId: string, given?: RootStorageSys): SessionResult {
  const { recording, rootStorage, session } = result;
  if (rootStorage && rootStorage !== given) addRefQelStorageSys(rootStorage, storageId);
  return { ...result, recording: recording && ZorbelRecordingImpl.create(recording, session.id) };
}

function throwDataErrors(result: SysSessionResult, given: RootStorageSys | undefined): void {
  const [first] = result.dataErrors ?? [];
  if (!first) return;
  giveBack(result, given);
  for (const error of result.dataErrors ?? []) report(describe(error));
  throw new Error(first.reason);
}

/** The file would stay locked. */
function giveBack({ recording, rootStorage }: SysSessionResult, given: RootStorageSys | undefined): void {
  recording?.release();
  if (rootStorage !== given) rootStorage?.release();
}

function describe({ recordingId, reason, filePath }: DataError): string {
  return `Recording ${recordingId} cannot be opened: ${reason} ${filePath ? ` (${filePath})` : ''}`;
}

function report(message: string): void {
  doHandleError(new Error(message), {
    type: 'notify and log',
    id: kProjectErrorNotificationId,
    title: 'Recording cannot be opened',
  });
}
