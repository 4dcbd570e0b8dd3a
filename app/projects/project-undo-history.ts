import {
  isAboutRecording,
  isCreateRecordingAction,
  isDeleteRecordingAction,
  isRecordingUserAction,
  isRenameAction,
} from 'libs/undohistory/persistent-action-queries';
import { reportActionFailure } from 'libs/undohistory/report-action-failure';
import { type RecoveryStage, resolveInStages } from 'libs/undohistory/resolve-action-stack';
import type { StoredAction } from 'libs/undohistory/stored-actions';
import { UserActionFlags } from 'libs/undohistory/undohistory-interfaces';
import type { AnyUserAction } from 'libs/undohistory/user-action';
import { getErrorObject, handleError, kProjectErrorNotificationId } from 'libs/varn-errors/handle-error';
import { log, logToFileAndConsole } from 'libs/varn-log/log';
import type { AddsRecording } from 'libs/varn-project/actions/adding-recordings';
import type { ProjectSessionUndoHistory } from 'libs/varn-project/project-state';
import type { ProjectRecording, RecordingHolder } from 'libs/varn-project/recording-interfaces';
import type { ZorbelProject } from 'libs/zorbel';
import { runInAction } from 'mobx';
import { kHandleUnwrittenChange } from './line-commits';
import { RecordedRenames } from './recorded-renames';
import { findHolderByStorage, findRecordingForAction } from './recording-of-action';
import type { RecordingStorage } from './recording-storage';
import { changedAction, describeRecord, isAfter } from './same-record';
import { StoredUndoHistory } from './stored-undo-history';

/** What the project's lines say of one recording, beside what its own file holds. */
interface RecordingLines {
  readonly expected: StoredAction[];
  readonly own: StoredAction[];
}

/**
 * Brings a project that was not closed, and its recordings, back to where they were, undo history included.
 *
 * The truth of a recording is its own file: snapshot and lines. As a rule its lines are those that the project's file has
 * for it too; then everything is done again in the order in which it was done. A recording that was saved later than the
 * project is brought up to date from its own lines alone.
 */
export class ProjectUndoHistory extends StoredUndoHistory {
  private renames: RecordedRenames | undefined;
  /** Recordings whose objects agree with their files; the lines of others are still to be applied. */
  private readonly upToDate = new WeakSet<RecordingStorage>();
  /** Recordings that do not take part when the project's lines are done again. */
  private readonly mismatchedRecordingStorages = new Set<RecordingStorage>();
  /** Of the action of each line that is about a recording. */
  private readonly storages = new Map<AnyUserAction, RecordingStorage | undefined>();
  private readonly unavailable = new Set<string>();
  /** Actions on data that the program had not written when it ended. They are not done again. */
  private readonly onLostData = new Set<AnyUserAction>();
  private numFailures = 0;

  /** Called before any recording is opened: gives renamed files the names under which the project was saved. */
  async prepareRecovery(saved: ProjectSessionUndoHistory, zorbelProject: ZorbelProject): Promise<void> {
    this.setActions(saved);
    const { storage } = this.input;
    storage.incrementalStorage.__resetToStartOfStream();
    const lines = [...(storage.readActionsFromIncremental() ?? [])];
    this.renames = new RecordedRenames(lines, saved, this.project.getProjectFolderPath());
    await this.renames.takeBackOnDisk(zorbelProject);
  }

  /**
   * Called when the recordings are open. Answers whether anything was brought back, and whether all of it was: what failed
   * is reported and marked, and the rest is done. No step brings back the recordings that were undone and then cut off.
   */
  async recover(): Promise<{ hadIncrementalActions: boolean; isComplete: boolean; cutOffIds: string[] }> {
    const saved = this.getActions();
    const done = saved.actions.slice(0, saved.indexToDoTo + 1);
    this.putAsideRecordings(done.flatMap(action => (isDeleteRecordingAction(action) ? action : [])));
    const records = this.renames?.records ?? [];
    const stages = this.mergeActions(records, saved);
    const known = new Set(
      (stages.at(-1)?.history ?? saved).actions.map(action => describeRecord(action as AnyUserAction)),
    );
    let numApplied = 0;
    const catchUp = async () => {
      for (const holder of [...this.project.recordings.recordingHolders, ...this.project.recordingsToDelete]) {
        numApplied += await this.bringUpToDate(holder, known);
      }
    };

    await catchUp();
    for (const { actions, lastDoneIndex, indexToUndoTo, history, leavesData } of stages) {
      this.setActions({ actions, indexToDoTo: lastDoneIndex });
      for (let i = lastDoneIndex; i > indexToUndoTo; i--) {
        const action = actions[i];
        await this.replay(action, true, leavesData);
        this.setCurrentPosition(i - 1);
        if (action && isDeleteRecordingAction(action)) await catchUp();
      }
      this.setActions({ actions: history.actions, indexToDoTo: indexToUndoTo });
      for (let i = indexToUndoTo + 1; i <= history.indexToDoTo; i++) {
        const action = history.actions[i];
        await this.replay(action, false);
        this.setCurrentPosition(i);
        if (action && isCreateRecordingAction(action)) await catchUp();
      }
    }
    this.forget(this.actions.slice(0, this.currentPositionIndex + 1).filter(action => this.hasLostSubject(action)));
    handleError(() => this.forget(this.listSavedOnLostData()));
    for (const holder of this.project.recordings.recordingHolders) {
      const last = holder.isOpen ? (holder.storage as RecordingStorage).lastRead : undefined;
      if (holder.recording && last) this.noteLastAction(holder.recording, last);
    }
    // An undone one that opens later is still to get its lines.
    for (const storage of this.storages.values()) {
      if (storage && !findHolderByStorage(this.project, storage)) this.upToDate.delete(storage);
    }
    const undone = this.actions.slice(this.currentPositionIndex + 1);
    this.putAsideRecordings(undone.flatMap(action => (isCreateRecordingAction(action) ? action : [])));
    const kept = new Set<object>(this.actions);
    const cutOff = [...saved.actions, ...records].filter(one => !kept.has(one));
    return {
      hadIncrementalActions: records.length > 0 || numApplied > 0,
      isComplete: this.numFailures === 0 && this.unavailable.size === 0,
      // Files that are not the project's own stay.
      cutOffIds: cutOff.flatMap(one => (isCreateRecordingAction(one) && !one.keepsFile && one.recordingId) || []),
    };
  }

  /** A recording that an action has just brought into the project may come from a file with lines after its snapshot. */
  override postExecuteComplete(action: AnyUserAction): unknown {
    const bringsBack = isCreateRecordingAction(action) || isDeleteRecordingAction(action);
    const recordingHolder = bringsBack ? action.recordingHolder : undefined;
    const isInProject = this.project.recordings.recordingHolders.some(holder => holder === recordingHolder);
    if (this.isRestoring(action) || !isInProject || !recordingHolder) return super.postExecuteComplete(action);
    return this.bringUpToDate(recordingHolder).then(() => super.postExecuteComplete(action));
  }

  /** Applies the recording's own lines, which do not become part of the project's history, and answers what was applied. */
  private async applyAnyIncrementalActions(storage: RecordingStorage): Promise<AnyUserAction[]> {
    const stages = resolveInStages(storage.readActionsFromIncremental());
    if (stages.length === 0) return [];
    logToFileAndConsole('Found a recording with an incremental stream containing actions');
    const applied: AnyUserAction[] = [];
    for (const stage of stages) applied.push(...(await this.applyStage(stage)));
    return applied;
  }

  private async applyStage(stage: RecoveryStage): Promise<AnyUserAction[]> {
    const { actions, lastDoneIndex, indexToUndoTo, indexToDoTo, leavesData } = stage;
    const undone = actions.slice(indexToUndoTo + 1, lastDoneIndex + 1).toReversed();
    const done = actions.slice(lastDoneIndex + 1, indexToDoTo + 1);
    if (undone.length > 0) {
      const isAtEnd = this.currentPositionIndex === this.actions.length - 1;
      await logAround(isAtEnd ? 'undoing actions' : 'undoing actions outside history', async () => {
        for (const action of undone) {
          await this.recoverWithErrorHandling(action, true, leavesData);
          action.setFlag(UserActionFlags.kUndoneOutsideProject);
        }
      });
    }
    await logAround('doing actions', async () => {
      for (const action of done) {
        await this.recoverWithErrorHandling(action, false);
        action.setFlag(UserActionFlags.kDoneOutsideProject);
      }
    });
    return [...undone, ...done];
  }

  /**
   * What the project's lines make of the saved history. Lines of recordings that are missing, or whose own lines differ, are
   * marked; those recordings are out of step from then on.
   */
  private mergeActions(records: readonly StoredAction[], saved: ProjectSessionUndoHistory): RecoveryStage[] {
    const merged = [...records];
    const numTaken = new Map<RecordingStorage, number>();
    const linesOf = this.readRecordingLines(records);
    for (const [storage, { expected, own }] of linesOf) {
      this.completeOwnLines(storage, expected, own);
      const agrees = own.length === expected.length && own.every((line, i) => isSame(line, expected[i]));
      if (agrees) this.upToDate.add(storage);
      else this.mismatchedRecordingStorages.add(storage);
    }
    for (const [i, record] of records.entries()) {
      if (!isRecordingUserAction(changedAction(record))) continue;
      const storage = this.storageOf(record);
      const lines = storage && linesOf.get(storage);
      if (!storage || !lines || this.mismatchedRecordingStorages.has(storage)) {
        changedAction(record).setFlag(UserActionFlags.kMismatchWithProject);
        continue;
      }
      // The recording's line knows its storage, and so its recording under any name.
      const next = numTaken.get(storage) ?? 0;
      merged[i] = lines.own[next] ?? record;
      numTaken.set(storage, next + 1);
    }
    const { actions, indexToDoTo } = saved;
    return resolveInStages(merged, { actions: actions as AnyUserAction[], lastDoneIndex: indexToDoTo });
  }

  private readRecordingLines(records: readonly StoredAction[]): Map<RecordingStorage, RecordingLines> {
    const lines = new Map<RecordingStorage, RecordingLines>();
    for (const record of records) {
      const storage = isRecordingUserAction(changedAction(record)) ? this.storageOf(record) : undefined;
      if (!storage) continue;
      const known = lines.get(storage) ?? { expected: [], own: [...storage.readActionsFromIncremental()] };
      known.expected.push(record);
      lines.set(storage, known);
    }
    return lines;
  }

  /** The program may have ended between the commit of the project's file and that of the recording's. */
  private completeOwnLines(storage: RecordingStorage, expected: readonly StoredAction[], own: StoredAction[]): void {
    const last = own.at(-1);
    const position = last ? describeRecord(last) : storage.readSnapshotPosition();
    const lastInFile = expected.findLastIndex(record => describeRecord(record) === position);
    // A project file that was put back, as from a backup, does not know how its recordings have gone on.
    const isKnown = lastInFile >= 0;
    const missing = isKnown ? expected.slice(lastInFile + 1) : expected.filter(record => isAfter(record, position));
    if (missing.length === 0) return;
    for (const record of missing) storage.writeActionToIncremental(record, false);
    own.push(...missing);
    // What the file does not take now goes there with the next one.
    handleError(() => storage.rootStorage.commit(), kHandleUnwrittenChange);
  }

  /** Nothing for a recording that cannot be opened, which is reported once. */
  private storageOf(record: StoredAction): RecordingStorage | undefined {
    const action = changedAction(record);
    if (this.storages.has(action)) return this.storages.get(action);
    const fileId = this.renames?.savedIdOf(record) ?? '';
    const storage = this.unavailable.has(fileId) ? undefined : this.openStorage(fileId);
    this.storages.set(action, storage);
    return storage;
  }

  private openStorage(recordingId: string): RecordingStorage | undefined {
    return handleError(
      () => this.input.getRecordingStorage(recordingId),
      {
        type: 'notify and log',
        id: kProjectErrorNotificationId,
        errorMessage: message => `Unable to open recording. Error: ${message}`,
      },
      () => {
        this.unavailable.add(recordingId);
        return undefined;
      },
    );
  }

  /** Answers how many actions that took. Those of the project's history are known there. */
  async bringUpToDate(holder: RecordingHolder, known?: ReadonlySet<string>): Promise<number> {
    if (!holder.isOpen || !holder.storage) return 0;
    const storage = holder.storage as RecordingStorage;
    if (this.upToDate.has(storage)) return 0;
    this.upToDate.add(storage);
    if (!storage.hasActions) return 0;
    const applied = await this.applyAnyIncrementalActions(storage);
    this.input.archive(applied.filter(action => !known?.has(describeRecord(action))));
    return applied.length;
  }

  /** Does or undoes one step of the project's history, unless its recording has its own way. */
  private async replay(action: AnyUserAction | undefined, isUndo: boolean, leavesData?: boolean): Promise<void> {
    if (!action) return;
    if (isRecordingUserAction(action)) {
      const storage = action.storage as RecordingStorage | undefined;
      const file = storage ?? this.storages.get(action) ?? this.findStorageOf(action);
      if (!file || this.mismatchedRecordingStorages.has(file)) return;
      if (!findHolderByStorage(this.project, file)) {
        // It was changed before the action that made it had ended: it gets its own lines when it is there.
        this.mismatchedRecordingStorages.add(file);
        this.upToDate.delete(file);
        return;
      }
    }
    await this.recoverWithErrorHandling(action, isUndo, leavesData);
  }

  /**
   * Its file is missing, or the program ended while the recording was still being made, or before the data were written. Nothing can
   * undo the action, which would keep those before it from being undone.
   */
  private hasLostSubject(action: AnyUserAction): boolean {
    if (this.onLostData.has(action)) return true;
    if (isRenameAction(action) || isCreateRecordingAction(action)) {
      return action.isFlagSet(UserActionFlags.kFailedToExecuteOnRecovery);
    }
    if (!isRecordingUserAction(action)) return false;
    const file = (action.storage as RecordingStorage | undefined) ?? this.storages.get(action);
    return file ? !findHolderByStorage(this.project, file) : this.storages.has(action);
  }

  /**
   * Steps of the saved history that knew more blocks than their recording has, as when it was put back from a backup. They were not done
   * again just now, but the user could do so.
   */
  private listSavedOnLostData(): AnyUserAction[] {
    const recordings = new Map<string, ProjectRecording | undefined>();
    return this.actions.filter(action => {
      if (!isRecordingUserAction(action)) {
        // From here on the names may stand for other recordings.
        if (isAboutRecording(action)) recordings.clear();
        return false;
      }
      const { recordingId, recordedThen } = action;
      if (!recordedThen) return false;
      if (!recordings.has(recordingId)) {
        recordings.set(recordingId, findRecordingForAction(action, this, this.project));
      }
      const recording = recordings.get(recordingId);
      if (!recording || recordedThen.begun <= recording.dataset.recordedSoFar.begun) return false;
      action.setActionSubject(recording);
      return isOnLostData(action);
    });
  }

  /** For an action that was saved with the history. */
  private findStorageOf({ recordingId }: { recordingId: string }): RecordingStorage | undefined {
    const holder = this.project.recordings.getRecordingHolder(recordingId);
    return holder?.isOpen ? (holder.storage as RecordingStorage) : undefined;
  }

  /** A failure is reported and marks the action; what follows is done all the same. */
  private async recoverWithErrorHandling(action: AnyUserAction, isUndo: boolean, leavesData?: boolean): Promise<void> {
    if (isUndo && this.onLostData.has(action)) return;
    this.restored.set(action, leavesData);
    try {
      await this.setActionDependencies(action);
      if (!isUndo && isOnLostData(action)) {
        this.onLostData.add(action);
        return;
      }
      // A rename takes place on the disk too, where it was taken back.
      await runInAction(() => (isUndo ? action.performUndo() : action.performDo(!isRenameAction(action))));
      if (!isUndo) await super.postExecuteComplete(action);
    } catch (thrown) {
      this.numFailures++;
      action.setFlag(isUndo ? UserActionFlags.kFailedToUndoOnRecovery : UserActionFlags.kFailedToExecuteOnRecovery);
      reportActionFailure(action, getErrorObject(thrown), isUndo ? 'undoing' : 'executing');
    } finally {
      this.restored.delete(action);
    }
  }

  /** They can come back, and else their files go to the trash, as before the project was opened again. */
  private putAsideRecordings(actions: readonly Pick<AddsRecording, 'recordingId' | 'keepsFile'>[]): void {
    const { project } = this;
    for (const { recordingId, keepsFile } of actions) {
      if (!recordingId || project.mayHaveRecording(recordingId)) continue;
      project.putAsideRecording(project.recordings.makeRecordingHolder(recordingId), { keepsFile });
    }
  }
}

/** It would come onto what is recorded next. A block that outlives its page is still to come. */
function isOnLostData(action: AnyUserAction): boolean {
  const { changedPlace } = action;
  const dataset = isRecordingUserAction(action) ? action.recording?.dataset : undefined;
  if (!changedPlace || !dataset?.datasetSys) return false;
  const { begun, ended } = dataset.recordedSoFar;
  return begun === ended && changedPlace.blockIndex >= dataset.datasetSys.numberOfBlocksSys;
}

/** Whoever reads the log of a start that ended half-way sees how far it came. */
async function logAround(phase: string, work: () => Promise<void>): Promise<void> {
  log(`applyAnyIncrementalActions(): ${phase}`);
  await work();
  log(`applyAnyIncrementalActions(): ${phase} complete`);
}

const isSame = (a: StoredAction, b: StoredAction | undefined): boolean =>
  b !== undefined && describeRecord(a) === describeRecord(b);
