import { trashFile } from 'libs/file-utility/file-utility';
import { kChartViewExtensionId } from 'libs/service-api/service-api-interfaces';
import { isProjectFilePath } from 'libs/services-interfaces/files-interfaces';
import { isCreateRecordingAction, isDeleteRecordingAction } from 'libs/undohistory/persistent-action-queries';
import { getProjectUndoHistory } from 'libs/undohistory/undo-history-access';
import { normaliseName } from 'libs/utility/alike-names';
import { getErrorObject } from 'libs/varn-errors/handle-error';
import { log } from 'libs/varn-log/log';
import { kRecordingsFolderName } from 'libs/varn-projects/projects-util';
import { freeRecordingId, fullPathFromRecordingId } from 'libs/varn-recordings/recording-name-utils';
import { getHost } from 'shell/host/current-host';
import type { Path } from 'shell/host/host';
import type { DatasetIdMap } from './dataset-id-map';
import type { ProjectRecordings, RecordingHolder } from './recording-interfaces';
import {
  type Departure,
  findWaiting,
  hasFileOfVeryName,
  idOnReturn,
  listWaiting,
  makeWaitingId,
  numberOfWaiting,
} from './waiting-files';

/** The project that they have left. */
interface FormerProject {
  /** Those that are in it. */
  readonly recordings: ProjectRecordings;
  readonly datasetPaths: DatasetIdMap;
  getProjectFolderPath(): Path;
}

/** Else a recording that this project does not know may be that of the other one. */
export const isOnlyProjectIn = (folder: Path): boolean =>
  getHost()
    .list(folder)
    .filter(({ name }) => isProjectFilePath(name)).length === 1;

/**
 * The recordings that have left a project and may come back, until it closes: with an undo those that were deleted, with a redo
 * those whose making was undone. When another recording has their name, their files wait under hidden ones (`waiting-files.ts`).
 */
export class DepartedRecordings {
  /** Their files go to the trash when the project was saved without them and closes. */
  readonly toDelete = new Set<RecordingHolder>();
  /** These and others: they are in use until the project closes. */
  readonly toDispose = new Set<RecordingHolder>();
  /** Of those, the ones that come back with a redo. */
  private readonly undone = new WeakSet<RecordingHolder>();

  constructor(private readonly project: FormerProject) {}

  /** Under which one of them is, or was. */
  get ids(): string[] {
    return [...this.undoneIds, ...[...this.toDispose].flatMap(({ recordingId: id }) => [id, idOnReturn(id)])];
  }

  /** Under which one of them still has its file, or would look for it when it comes back. */
  get reservedIds(): string[] {
    const open = [...this.toDispose].filter(holder => holder.hasOpenedStorage);
    return [...open.map(holder => idOnReturn(holder.recordingId)), ...this.idsOfLost];
  }

  /** Takes one that has left. With `keepsFile` only the project forgets it. */
  putAside(holder: RecordingHolder, { keepsFile = false, isUndone = false } = {}): void {
    if (!keepsFile) this.toDelete.add(holder);
    this.toDispose.add(holder);
    if (isUndone) this.undone.add(holder);
    else this.undone.delete(holder);
  }
  /** The one that would come back under this id. */
  find(recordingId: string, departure: Departure = 'deleted'): RecordingHolder | undefined {
    return [...this.toDelete]
      .filter(holder => idOnReturn(holder.recordingId) === recordingId && this.departureOf(holder) === departure)
      .sort((a, b) => numberOfWaiting(b.recordingId) - numberOfWaiting(a.recordingId))[0];
  }
  async takeBack(holder: RecordingHolder): Promise<void> {
    await this.giveBackName(holder);
    this.toDelete.delete(holder);
    this.toDispose.delete(holder);
  }
  private departureOf(holder: RecordingHolder): Departure {
    return this.undone.has(holder) ? 'undone' : 'deleted';
  }

  /**
   * Before a recording gets back a name that it had: one that was made since, and has left the project, may have its file
   * there. Whatever brings that one back comes after the recording has given the name up again.
   */
  async freeName(recordingId: string): Promise<void> {
    const folder = this.project.getProjectFolderPath();
    const isInTheWay = (id: string) => normaliseName(id) === normaliseName(recordingId);
    for (const holder of this.toDispose) {
      if (!isInTheWay(holder.recordingId)) continue;
      await holder.renameRecording(makeWaitingId(folder, holder.recordingId, this.departureOf(holder)), false);
    }
    // Those that were undone in an earlier session are known to the history alone.
    for (const id of this.undoneIds.filter(isInTheWay)) {
      if (!hasFileOfVeryName(folder, id) || this.project.recordings.getRecordingHolder(id)) continue;
      await this.project.datasetPaths.renameRecording(id, makeWaitingId(folder, id, 'undone'));
    }
    // Any other file is left from a recording that was undone and forgotten before a kill, or was put there by hand.
    if (!this.hasFile(recordingId) || !isOnlyProjectIn(folder)) return;
    if (this.project.recordings.recordingHolders.some(holder => isInTheWay(holder.recordingId))) return;
    await this.project.datasetPaths.renameRecording(recordingId, freeRecordingId(folder, this.presentIds, recordingId));
  }
  async giveBackName(holder: RecordingHolder): Promise<void> {
    const id = idOnReturn(holder.recordingId);
    if (id === holder.recordingId) return; // new ones, too, which wait for no rename
    await this.project.datasetPaths.inTurn(() => holder.renameRecording(id, false));
  }
  /** For a recording that has no holder yet. */
  giveBackFile(recordingId: string, departure?: Departure): Promise<void> {
    return this.project.datasetPaths.inTurn(async () => {
      if (this.hasFile(recordingId)) return;
      const waiting = findWaiting(this.project.getProjectFolderPath(), recordingId, departure).at(-1);
      if (waiting) await this.project.datasetPaths.renameRecording(waiting, recordingId);
    });
  }

  private hasFile(recordingId: string): boolean {
    return getHost().exists(fullPathFromRecordingId(this.project.getProjectFolderPath(), recordingId));
  }

  /** Of recordings that were deleted when they had no file any more, and that an undo would bring. */
  private get idsOfLost(): string[] {
    const { actions = [], currentPositionIndex = -1 } = getProjectUndoHistory() ?? {};
    return actions
      .slice(0, currentPositionIndex + 1)
      .flatMap(action => (isDeleteRecordingAction(action) && action.keepsFile ? action.recordingId : []));
  }

  /** Of recordings that a redo would bring. */
  private get undoneIds(): string[] {
    const { actions = [], currentPositionIndex = -1 } = getProjectUndoHistory() ?? {};
    return actions
      .slice(currentPositionIndex + 1)
      .flatMap(action => (isCreateRecordingAction(action) && action.recordingId) || []);
  }

  /** The files of deleted recordings. One that fails does not keep the others. */
  async moveToTrash(): Promise<void> {
    const projectFolder = this.project.getProjectFolderPath();
    for (const holder of this.toDelete) {
      const { recordingId, recording } = holder;
      this.toDelete.delete(holder);
      try {
        const storage = holder.hasOpenedStorage ? holder.storage : undefined;
        const isWithoutFile = storage?.rootStorage.isWithoutFile;
        await recording?.completeEffects();
        if (recording?.hasExtension(kChartViewExtensionId)) {
          recording.accessExtension(kChartViewExtensionId).dispose?.();
        }
        await holder.dispose();
        this.toDispose.delete(holder);
        storage?.release();
        // Its file may have been removed by hand, and another recording have the name since.
        const isThere = getHost().exists(fullPathFromRecordingId(projectFolder, recordingId));
        if (!isThere || isWithoutFile || this.project.recordings.getRecordingHolder(recordingId)) continue;
        await trashFile(fullPathFromRecordingId(projectFolder, await this.giveVisibleName(recordingId)));
      } catch (error) {
        log('Could not delete recording on disk', recordingId, getErrorObject(error).message);
      }
    }
    // Nobody brings the others back: files that were there before the project had them, and those of a session that was
    // killed.
    for (const id of listWaiting(projectFolder, kRecordingsFolderName)) {
      try {
        if (!this.project.recordings.getRecordingHolder(id)) await this.giveVisibleName(id);
      } catch (error) {
        log('Could not give a recording its name back', id, getErrorObject(error).message);
      }
    }
  }

  /** For a file that has waited under a hidden name, in vain. People look for it, also in the trash. */
  private async giveVisibleName(recordingId: string): Promise<string> {
    const { datasetPaths } = this.project;
    const folder = this.project.getProjectFolderPath();
    const id = freeRecordingId(folder, this.presentIds, idOnReturn(recordingId), recordingId);
    return id === recordingId ? id : datasetPaths.renameRecording(recordingId, id);
  }

  private get presentIds(): string[] {
    return this.project.recordings.recordingHolders.map(({ recordingId }) => recordingId);
  }
}
