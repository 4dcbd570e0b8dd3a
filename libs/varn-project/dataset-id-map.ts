import type { StoredChannels } from 'engine/protocol/stored-channels';
import type { DatasetSys, RootStorageSys } from 'engine/protocol/types';
import { getPath } from 'libs/file-utility/path';
import { singleExecution } from 'libs/utility/single-execution';
import { freeRecordingName, fullPathFromRecordingId } from 'libs/varn-recordings/recording-name-utils';
import type { SessionResult, ZorbelProject, ZorbelRecordingImpl } from 'libs/zorbel';
import { observable, runInAction } from 'mobx';
import type { ProjectEvent } from './project-events';

interface ProjectOfRecordings {
  onEvent(event: ProjectEvent): void;
  getProjectFolderPath(): string;
  getTakenRecordingIds(): readonly string[];
}

type RenameListener = (oldId: string, newId: string) => void;

/**
 * The way to the engine's recordings of a project, by the ids that they have or had since it was opened. Every rename goes
 * through here, so that all who know a recording by its id learn of it. Ids that lead out of the project folder are refused.
 */
export class DatasetIdMap {
  private readonly latestIds = new Map<string, string>();
  private readonly renameListeners = new Set<RenameListener>();
  private project: ProjectOfRecordings | undefined;
  private zorbelProject: ZorbelProject | undefined;
  /** The project is about to close: no rename begins that its next opening can do. */
  @observable accessor leavesRenames = false;

  setDependencies(project: ProjectOfRecordings, zorbelProject: ZorbelProject): void {
    this.project = project;
    this.zorbelProject = zorbelProject;
  }

  /** It is there at once, and its file as soon as the drive allows. */
  createNewRecording(channels?: StoredChannels): Promise<SessionResult> {
    return this.engine.createNewRecording(channels, this.project && freeRecordingName(this.project));
  }

  importFile(filePath: string): Promise<SessionResult> {
    const { basename, extname } = getPath();
    const name = basename(filePath, extname(filePath));
    return this.engine.importFile(filePath, this.project && freeRecordingName(this.project, name));
  }

  async openRecording(recordingId: string, rootStorage?: RootStorageSys): Promise<SessionResult> {
    return this.engine.openRecording(this.checked(recordingId), rootStorage);
  }

  /** Has the files of recordings ready for those who open them next. The answer lets go of the others. */
  openAhead(recordingIds: readonly string[]): Promise<() => void> {
    return this.engine.openAhead(recordingIds);
  }

  openRecordingSync(recordingId: string, rootStorage?: RootStorageSys): SessionResult {
    return this.engine.openRecordingSync(this.checked(recordingId), rootStorage);
  }

  /** Opens the recording when it is not open. */
  getDatasetSys(datasetId: string, rootStorage?: RootStorageSys): DatasetSys | undefined {
    return this.engine.getDatasetSys(this.checked(datasetId), rootStorage);
  }

  /** Only when it is open. Each call gives a handle that the caller releases. */
  getZorbelRecording(recordingId: string): ZorbelRecordingImpl | undefined {
    return this.engine.getZorbelRecording(recordingId);
  }

  /** Nothing for a recording that was not renamed. */
  getLatestRecordingId(recordingId: string): string | undefined {
    return this.latestIds.get(recordingId);
  }

  /** Of recordings that were renamed since the project was opened. */
  get formerIds(): readonly string[] {
    return [...this.latestIds.keys()];
  }

  /** Another recording has the id now, which is free for it when the one that had it was renamed. */
  takeId(recordingId: string): void {
    this.latestIds.delete(recordingId);
  }

  /** Called on every rename, before the project's models. Returns what ends it. */
  onRenameEvent(listener: RenameListener): () => void {
    this.renameListeners.add(listener);
    return () => void this.renameListeners.delete(listener);
  }

  /**
   * Answers the id that the recording really got. It goes on under the former one until its drive has renamed the file. With
   * `restoring`, that has the new name already.
   */
  async renameRecording(currentId: string, desiredId: string, restoring = false): Promise<string> {
    const newId = restoring
      ? desiredId
      : await this.engine.renameRecording(this.checked(currentId), this.checked(desiredId));
    this.applyRenameToMapOnly(currentId, newId, true);
    return newId;
  }

  /**
   * For renames while the project is in use: each finds the names that the ones before have left. They are announced in the project's
   * file in this order, too, where recovery looks for the last ones alone.
   */
  @singleExecution()
  inTurn(rename: () => Promise<void>): Promise<void> {
    return rename();
  }

  /** Nothing is renamed on the disk. `tellsOthers`: those who hold the old id take the new one. */
  applyRenameToMapOnly(oldId: string, newId: string, tellsOthers: boolean): void {
    if (oldId === newId) return;
    for (const [firstId, latestId] of this.latestIds) if (latestId === oldId) this.latestIds.set(firstId, newId);
    this.latestIds.set(oldId, newId);
    this.latestIds.delete(newId);
    if (!tellsOthers) return;
    runInAction(() => {
      for (const listener of [...this.renameListeners]) listener(oldId, newId);
      this.project?.onEvent({ type: 'DatasetIdChanged', data: { oldId, newId } });
    });
  }

  private checked(recordingId: string): string {
    if (this.project) fullPathFromRecordingId(this.project.getProjectFolderPath(), recordingId);
    return recordingId;
  }

  private get engine(): ZorbelProject {
    if (this.zorbelProject) return this.zorbelProject;
    throw new Error('The recordings of the project are used before the project is open');
  }
}
