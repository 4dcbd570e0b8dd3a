import { QelStorageSysMode } from 'engine/protocol/enums';
import { kImportRecording } from 'engine/protocol/export-messages';
import {
  kCloneRecording,
  kCreateRecording,
  kRecoverData,
  kRenameProject,
  kRenameRecording,
  type OpenedRecording,
} from 'engine/protocol/file-messages';
import { kPing } from 'engine/protocol/service-messages';
import type { StoredChannels } from 'engine/protocol/stored-channels';
import type {
  Cb,
  DatasetSys,
  ProjectSys,
  RecordingSys,
  RecoveryResult,
  RootStorageSys,
  SessionResult,
} from 'engine/protocol/types';
import type { Connection } from '../connection';
import { getConnection } from '../current-connection';
import { DatasetCore } from '../dataset/dataset-core';
import { writeStructure } from '../dataset/structure';
import { RecordingCore } from '../recording/recording-core';
import { openDataset, RecordingHandle } from '../recording/recording-handle';
import { FileCore } from '../storage/file-core';
import { openRootStorage, RootStorage } from '../storage/root-storage';
import { turns } from '../turns';
import { UnitsList } from './units-list';

const kWritable = QelStorageSysMode.kQelStgWritableDefault;

const byConnection = new WeakMap<Connection, Map<FileCore, RecordingCore>>();

/** Recordings in use, whichever project object opened them: a file has one core. */
function getOpenRecordings(): Map<FileCore, RecordingCore> {
  const connection = getConnection();
  const recordings = byConnection.get(connection) ?? new Map<FileCore, RecordingCore>();
  byConnection.set(connection, recordings);
  return recordings;
}

/** The recordings of one project folder. It keeps none of them open by itself. */
export class ProjectSysImpl implements ProjectSys {
  private readonly units = new UnitsList(() => this.recordings());

  constructor(private folder: string) {}

  release(): void {}

  /** What was asked of the service before is done when the completion comes. */
  releaseAsync(completion: () => void, _isNormalShutdown?: boolean): void {
    getConnection().request(kPing, {}, () => completion());
  }

  recoverDataIfNeeded(recordingsFolder: string, projectFolder: string, cb: Cb<RecoveryResult>): void {
    getConnection().request(kRecoverData, { recordings: recordingsFolder, project: projectFolder }, cb);
  }

  createNewRecording(cb: Cb<SessionResult>, channels?: StoredChannels, freeName?: string): void {
    const empty = new DatasetCore({ slots: 0 }).retain();
    const structure = JSON.stringify({ ...writeStructure(empty), ...channels });
    empty.letGo();
    if (freeName !== undefined) {
      turns.add(() => cb(null, this.made(freeName, structure)));
      return;
    }
    getConnection().request(kCreateRecording, { folder: this.folder, structure }, (error, created) => {
      cb(null, created ? this.opened(created) : failed('', error));
    });
  }

  importFile(filePath: string, cb: Cb<SessionResult>, freeName?: string): void {
    const question = { folder: this.folder, path: filePath, name: freeName };
    getConnection().request(kImportRecording, question, (error, imported) => {
      if (imported) cb(null, this.opened(imported));
      else cb(error);
    });
  }

  openRecording(recordingId: string, cb: Cb<SessionResult>, rootStorage?: RootStorageSys): void {
    turns.add(() => cb(null, this.openRecordingSync(recordingId, rootStorage)));
  }

  /** For recordings that are about to be opened; see `FileCore.openAhead`. */
  openAhead(recordingIds: readonly string[]): Promise<() => void> {
    return FileCore.openAhead(this.folder, recordingIds);
  }

  openRecordingSync(recordingId: string, rootStorage?: RootStorageSys): SessionResult {
    try {
      const storage = rootStorage ?? openRootStorage(recordingId, kWritable, 0, this.folder);
      try {
        return { ...this.session(recordingId, (storage as RootStorage).file), rootStorage: storage };
      } catch (error) {
        if (!rootStorage) storage.release();
        throw error;
      }
    } catch (error) {
      return failed(recordingId, error);
    }
  }

  getRecordingSys(recordingId: string): RecordingSys | undefined {
    const core = this.find(recordingId);
    return core && this.handleOn(core);
  }

  getDatasetSys(datasetId: string, rootStorage?: RootStorageSys): DatasetSys | undefined {
    const core = this.find(datasetId);
    if (core) return openDataset(core);
    const result = this.openRecordingSync(datasetId, rootStorage);
    const dataset = result.recording?.getDatasetSys();
    result.recording?.release();
    if (!rootStorage) result.rootStorage?.release();
    return dataset;
  }

  getAllUnits() {
    return this.units.all();
  }

  addNewUnit(...unit: Parameters<ProjectSys['addNewUnit']>): void {
    this.units.add(...unit);
  }

  openRootFileStorage(recordingId: string, mode: number, options?: number, place?: string): RootStorageSys {
    return openRootStorage(recordingId, mode, options, this.folder, place);
  }

  renameRecording(currentId: string, desiredId: string, cb: Cb<string>): void {
    const core = this.find(currentId);
    const question = { folder: this.folder, from: currentId, to: desiredId, file: core?.file.number };
    getConnection().request(kRenameRecording, question, (error, id) => {
      if (id !== undefined) core?.moveTo(this.folder, id);
      cb(error, id);
    });
  }

  renameProject(projectRootStorage: RootStorageSys, desiredProjectPath: string): string {
    const { number } = (projectRootStorage as RootStorage).file;
    const path = getConnection().ask(kRenameProject, { file: number, path: desiredProjectPath });
    const folder = path.replace(/[\\/][^\\/]*$/, '');
    for (const recording of this.recordings()) recording.moveTo(folder, recording.id);
    this.folder = folder;
    return path;
  }

  /** A recording that is there before its file. */
  private made(name: string, structure: string): SessionResult {
    const id = `Recordings/${name}.vtxrec`;
    return this.withStorage(id, FileCore.make({ folder: this.folder, id, structure }));
  }

  /** A recording that the service has just made. */
  private opened({ id, ...file }: OpenedRecording): SessionResult {
    return this.withStorage(id, FileCore.at(file));
  }

  private withStorage(id: string, core: FileCore): SessionResult {
    const rootStorage = new RootStorage(core, id, true);
    return { ...this.session(id, core), rootStorage };
  }

  private session(id: string, file: FileCore): SessionResult {
    const openRecordings = getOpenRecordings();
    let core = openRecordings.get(file);
    if (!core) {
      core = new RecordingCore(id, this.folder, file, () => openRecordings.delete(file));
      openRecordings.set(file, core);
    }
    return {
      type: 'SESSION_CREATED',
      session: { id, datasetId: id },
      id,
      datasetId: id,
      recording: this.handleOn(core),
    };
  }

  private handleOn(core: RecordingCore): RecordingSys {
    return new RecordingHandle(core, (recording, copiesData, name, isNameFree) => {
      const structure = JSON.stringify(writeStructure(recording.dataset, copiesData));
      if (isNameFree && !copiesData) return this.made(name, structure);
      const question = { folder: this.folder, file: recording.file.number, name, copiesData, structure };
      try {
        return this.opened(getConnection().ask(kCloneRecording, question));
      } catch (error) {
        return failed(name, error);
      }
    });
  }

  private find(id: string): RecordingCore | undefined {
    return this.recordings().find(recording => recording.id === id);
  }

  private recordings(): RecordingCore[] {
    return [...getOpenRecordings().values()].filter(({ folder }) => folder === this.folder);
  }
}

function failed(id: string, error: unknown): SessionResult {
  const errorMessage = error instanceof Error ? error.message : String(error);
  return {
    type: 'CREATE_SESSION_FAILED',
    session: { id, datasetId: id },
    id,
    datasetId: id,
    errorMessage,
    // An existing recording that cannot be read is reported by name.
    dataErrors: id ? [{ recordingId: id, reason: errorMessage }] : [],
  };
}
