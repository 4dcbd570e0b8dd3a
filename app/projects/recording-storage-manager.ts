import type { RootStorageSys } from 'engine/protocol/types';
import type { DatasetIdMap } from 'libs/varn-project/dataset-id-map';
import { closeTogether, type ZorbelProject } from 'libs/zorbel';
import { RecordingStorage } from './recording-storage';

export interface RecordingStorageDependencies {
  readonly zorbelProject: ZorbelProject;
  readonly datasetPaths: DatasetIdMap;
}

/**
 * The open recording files of a project, each opened once, by the ids that the recordings have now. The lookups may be
 * handed out as functions.
 */
export class RecordingStorageManager {
  private readonly recordingStorages = new Map<string, RecordingStorage>();
  private dependencies: RecordingStorageDependencies | undefined;

  constructor(dependencies?: RecordingStorageDependencies) {
    if (dependencies) this.setDependencies(dependencies);
  }

  get all(): readonly RecordingStorage[] {
    return [...this.recordingStorages.values()];
  }

  setDependencies(dependencies: RecordingStorageDependencies): void {
    this.dependencies = dependencies;
    dependencies.datasetPaths.onRenameEvent((oldId, newId) => {
      const storage = this.recordingStorages.get(oldId);
      if (!storage) return;
      this.recordingStorages.delete(oldId);
      this.recordingStorages.set(newId, storage);
    });
  }

  readonly getLatestRecordingId = (recordingId: string): string =>
    this.dependencies?.datasetPaths.getLatestRecordingId(recordingId) ?? recordingId;

  /** Opens the file when it is not open. The id may be one that the recording had before. */
  readonly getRecordingStorage = (recordingId: string): RecordingStorage =>
    this.getRecordingStorageWithoutMap(this.getLatestRecordingId(recordingId));

  /** For the file that lies under this very id. */
  readonly getRecordingStorageWithoutMap = (recordingId: string): RecordingStorage => {
    const open = this.recordingStorages.get(recordingId);
    if (open) return open;
    const storage = RecordingStorage.makeFromPath(recordingId, this.dependencies?.zorbelProject);
    this.recordingStorages.set(recordingId, storage);
    return storage;
  };

  readonly queryRecordingStorage = (recordingId: string): RecordingStorage | undefined =>
    this.recordingStorages.get(this.getLatestRecordingId(recordingId));

  /** Takes over a storage that is open. */
  readonly addRecordingStorage = (recordingId: string, rootStorage: RootStorageSys): RecordingStorage => {
    if (this.recordingStorages.has(recordingId)) throw new Error(`already existed: ${recordingId}`);
    this.dependencies?.datasetPaths.takeId(recordingId);
    const storage = RecordingStorage.makeFromStorageSys(rootStorage);
    this.recordingStorages.set(recordingId, storage);
    return storage;
  };

  /** Before its file goes: another recording may get the name. */
  close(recordingId: string): void {
    this.recordingStorages.get(recordingId)?.release();
    this.recordingStorages.delete(recordingId);
  }

  /** Closes all. The first failure is raised when the others are closed. */
  clear(): void {
    const storages = [...this.recordingStorages.values()];
    this.recordingStorages.clear();
    const failures: unknown[] = [];
    closeTogether(() => {
      for (const storage of storages) {
        try {
          storage.release();
        } catch (error) {
          failures.push(error);
        }
      }
    });
    if (failures.length > 0) throw failures[0];
  }
}
