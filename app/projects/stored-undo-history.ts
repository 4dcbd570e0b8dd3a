import { getCAFEventMap } from 'libs/caf-impl/event-map';
import { HistoryActionType } from 'libs/legacy-serialiser/action-subject';
import { localise } from 'libs/localisation/localise';
import { PersistenceContextImpl } from 'libs/persistence/persistence-context';
import { inOrder, RedoMetaAction, UndoMetaAction } from 'libs/undohistory/meta-actions';
import { isUndoMetaAction } from 'libs/undohistory/meta-actions-queries';
import { giveOtherName } from 'libs/undohistory/other-names';
import {
  isAboutRecording,
  isCreateRecordingAction,
  isDeleteRecordingAction,
  isProjectOrRecordingUserAction,
  isProjectUserAction,
  isRecordingUserAction,
  isRenameAction,
} from 'libs/undohistory/persistent-action-queries';
import { readUserAction, type StoredAction } from 'libs/undohistory/stored-actions';
import { UndoHistory } from 'libs/undohistory/undo-history';
import { UndoHistoryCAFEventIds as EventIds } from 'libs/undohistory/undohistory-interfaces';
import type { AnyUserAction } from 'libs/undohistory/user-action';
import { writeUserAction } from 'libs/undohistory/user-action-read';
import { isPromise } from 'libs/utility/promise-util';
import { queueMaybePromises } from 'libs/utility/queue-maybe-promises';
import { handleError } from 'libs/varn-errors/handle-error';
import type { FullProject } from 'libs/varn-project/project-interfaces';
import type { ProjectSessionUndoHistory } from 'libs/varn-project/project-state';
import type { ProjectStorage } from 'libs/varn-project/project-storage';
import type { ProjectRecording, RecordedSoFar, RecordingHolder } from 'libs/varn-project/recording-interfaces';
import { withLivingEngine } from 'libs/zorbel/settle';
import { runInAction, when } from 'mobx';
import { ActionTimer } from './action-timer';
import { LineCommits } from './line-commits';
import { findHolderByStorage, findLastDoneAction, getRecordingForAction } from './recording-of-action';
import type { RecordingStorage } from './recording-storage';
import { changedAction } from './same-record';

export interface StoredUndoHistoryInput {
  projectAccess(): FullProject;
  readonly storage: ProjectStorage;
  /** Opens the file that lies under this very id; fails when it cannot. */
  getRecordingStorage(recordingId: string): RecordingStorage;
  /** All that are open, also of recordings that have left the project. */
  listRecordingStorages(): readonly RecordingStorage[];
  /** For actions that a recording's file brought along: they are no part of the history, only of the project's record. */
  archive(actions: readonly AnyUserAction[]): void;
  /**
   * Brings the files of the project and its recordings up to date, and keeps the history. Who does nothing after it `mayJoin` the save
   * with which the project closes.
   */
  saveSnapshots(options?: { mayJoin: boolean }): Promise<void>;
}

/** The files that get the line of an action. */
export enum IncrementStreamsToWrite {
  kProject = 1,
  kRecording = 2,
  kAllAppropriate = 3,
}

const kNoBlocks: RecordedSoFar = { begun: 0, ended: 0 };

const isSameState = (a: RecordedSoFar, b: RecordedSoFar): boolean => a.begun === b.begun && a.ended === b.ended;

/**
 * The undo history of an open project. Each action, undo and redo is on its way to the disk when the call that did it returns: one
 * line in the project file and, for a change to a recording, the same line in the recording's file. A run of actions that
 * merge is written when it has come to rest or something else follows. When it goes on after that, it is written anew, after
 * a line that undoes what was written before.
 */
export class StoredUndoHistory extends UndoHistory {
  /**
   * Being done again or undone from their lines, which stay the only ones. Whatever else is done meanwhile gets its own. With each, what its
   * line says of data that it must leave.
   */
  protected readonly restored = new Map<AnyUserAction, boolean | undefined>();
  /** Of the newest undo, when it has asked. */
  private leavesData = false;
  readonly lastActionTimer = new ActionTimer();
  /** It may still merge with the next one. */
  private unwritten: AnyUserAction | undefined;
  readonly commits: LineCommits;
  /** Of an action that has merged with others since it was written: what it was then. */
  private readonly written = new WeakMap<StoredAction, AnyUserAction>();

  constructor(protected readonly input: StoredUndoHistoryInput) {
    super();
    const listHolders = () => this.project.recordings.recordingHolders;
    this.commits = new LineCommits({
      project: input.storage.rootStorage,
      listRecordings: () => input.listRecordingStorages().map(({ rootStorage }) => rootStorage),
      isInProject: file => listHolders().some(one => one.hasOpenedStorage && one.storage?.rootStorage === file),
      save: () => input.saveSnapshots({ mayJoin: true }),
    });
  }

  get project(): FullProject {
    return this.input.projectAccess();
  }
  isRestoring(action: AnyUserAction): boolean {
    return this.restored.has(action);
  }
  whenMade(holder: RecordingHolder): Promise<void> | undefined {
    const isMade = () =>
      ![...this.inProgress].some(action => isCreateRecordingAction(action) && action.recordingHolder === holder);
    return isMade() ? undefined : when(isMade);
  }
  /** Called by actions after which the project file must name the recordings as their files are called. */
  saveSnapshots(): Promise<void> {
    return this.input.saveSnapshots();
  }
  /** For what goes on without it. */
  saveBeside(): Promise<void> {
    return this.input.saveSnapshots({ mayJoin: true });
  }

  /**
   * After a crash the steps since the last save are done again. So that they never meet data that came after them, each block
   * begins with a save. The data do not wait for it.
   */
  onDataBegin(recordingId: string): void {
    this.commitAnyUnfinishedAction(true);
    const holder = this.project.recordings.getRecordingHolder(recordingId);
    if (!holder?.isOpen) return;
    // The step that made the recording stands in the project's lines alone.
    const isSaved = this.input.storage.incrementalStorage.getStreamSizeBytes() === 0;
    if (isSaved && !(holder.storage as RecordingStorage).isChanged) return;
    void this.commits.whileSaving(() => this.saveBeside());
  }

  /** What stood on them has left the recording and the history. Its lines would bring it back after a kill, onto the next data. */
  onDataLost(recordingId: string): void {
    this.project.recordings.getRecordingHolder(recordingId)?.storage?.noteChange();
    void this.commits.whileSaving(() => this.saveBeside());
  }

  get recordingIds(): readonly string[] {
    return this.actions.flatMap(action =>
      isRenameAction(action)
        ? [action.originalId, action.recordingId]
        : (isAboutRecording(action) && action.recordingId) || [],
    );
  }
  beginsNow(action: object): void {
    this.noteBeginning(action as AnyUserAction);
  }

  /** Those that are stored. */
  getActions(): ProjectSessionUndoHistory {
    const isStored = ({ isPassing }: AnyUserAction) => !isPassing;
    const done = this.actions.slice(0, this.currentPositionIndex + 1).filter(isStored);
    return { actions: this.actions.filter(isStored), indexToDoTo: done.length - 1 };
  }
  setActions({ actions, indexToDoTo }: ProjectSessionUndoHistory): void {
    runInAction(() => {
      this.actions = [...actions] as AnyUserAction[];
      this.currentPositionIndex = indexToDoTo;
    });
  }
  setCurrentPosition(index: number): void {
    runInAction(() => {
      this.currentPositionIndex = index;
    });
  }

  /** What keeps them from being undone and redone depends on their recording. */
  override get nextUndoCandidate(): AnyUserAction | undefined {
    return this.withSubject(super.nextUndoCandidate);
  }
  override get nextRedoCandidate(): AnyUserAction | undefined {
    return this.withSubject(super.nextRedoCandidate);
  }

  /**
   * However long ago the earlier action was done, also in another session, but not when a block has begun or ended since: an undo
   * would go back to before what was recorded with it.
   */
  override getPreviousCollapsibleAction(action: AnyUserAction): AnyUserAction | undefined {
    const previous = this.nextUndoCandidate;
    if (previous && !isSameState(this.countBlocks(previous), this.countWhenDone(previous))) return undefined;
    const mayMerge = action.collapseRepeatedActions && previous?.constructor === action.constructor;
    if (!mayMerge || previous === this.unwritten || !isProjectOrRecordingUserAction(previous)) {
      return super.getPreviousCollapsibleAction(action);
    }
    const before = handleError(() => {
      void this.setActionDependencies(previous); // one that was read has none yet
      return copyOf(previous);
    });
    const target = before && super.getPreviousCollapsibleAction(action);
    if (!target) return undefined;
    if (!this.written.has(target)) this.written.set(target, before);
    this.unwritten = target;
    return target;
  }

  /**
   * A rename that is undone, or done again, finds the name taken, since somebody has put a file there. The steps that
   * know the renamed one by that name learn the other one, so that they are not carried out on the wrong recording.
   */
  useOtherName(rename: object, takenId: string, otherId: string): void {
    const place = this.actions.indexOf(rename as AnyUserAction);
    const isDone = place <= this.currentPositionIndex;
    const steps = isDone ? this.actions.slice(0, Math.max(place, 0)).toReversed() : this.actions.slice(place + 1);
    giveOtherName(steps, takenId, otherId, isDone);
  }

  // Around each step

  /** Before anything is changed. */
  override preDoNotify(action: AnyUserAction): void {
    this.requireChangeable(action);
    this.notifyCAF(EventIds.kActionPreDo, action);
    this.notifyCAF(EventIds.kActionPreDoUndoRedo, action);
  }

  override preExecute(): void {
    this.commitAnyUnfinishedAction(true); // which the action did not merge into
  }

  override postExecute(action: AnyUserAction, mergedInto?: AnyUserAction): void {
    this.noteRecorded(action);
    const step = mergedInto ?? action;
    if (!action.collapseRepeatedActions) {
      this.tellAndStore(EventIds.kActionPostDo, action, action);
      return;
    }
    if (step !== this.unwritten) {
      // Others were done while the engine was busy with it, and have had it written as it was then.
      if (mergedInto) this.written.set(step, copyOf(step));
      this.commitAnyUnfinishedAction(true);
      this.unwritten = step;
    }
    this.commitAnyUnfinishedAction();
  }

  /** The action is done by now, whatever becomes of this. */
  override postExecuteComplete(action: AnyUserAction): unknown {
    const { postExecuteComplete } = action;
    const complete = async () => postExecuteComplete?.call(action, this.isRestoring(action));
    const isBeforeUndone = action.leavesUndone && this.nextUndoCandidate === action && this.nextRedoCandidate;
    return queueMaybePromises(
      () => postExecuteComplete && this.commits.whileSaving(() => withLivingEngine(complete)),
      // Its line alone would cut off what was undone.
      () => isBeforeUndone && this.commits.whileSaving(() => this.saveSnapshots()),
    );
  }

  override preUndo(action: AnyUserAction): void {
    this.withErrorHandling(action, () => this.requireChangeable(action));
    // Its line must stand before that of its undoing.
    this.commitAnyUnfinishedAction(true);
    this.leavesData = false;
    void this.setActionDependencies(action);
    this.notifyCAF(EventIds.kActionPreUndo, action);
    this.notifyCAF(EventIds.kActionPreDoUndoRedo, action);
  }

  override postUndo(action: AnyUserAction): unknown {
    this.tellAndStore(EventIds.kActionPostUndo, action, new UndoMetaAction(action, this.leavesData));
    return this.postExecuteComplete(action);
  }

  override preRedo(action: AnyUserAction): void {
    this.withErrorHandling(action, () => this.requireChangeable(action));
    void this.setActionDependencies(action);
    this.notifyCAF(EventIds.kActionPreRedo, action);
    this.notifyCAF(EventIds.kActionPreDoUndoRedo, action);
  }

  override postRedo(action: AnyUserAction): unknown {
    this.tellAndStore(EventIds.kActionPostRedo, action, new RedoMetaAction(action));
    return this.postExecuteComplete(action);
  }

  notifyCAF(eventId: EventIds, data?: unknown): void {
    getCAFEventMap().notifyCAF(this, eventId, data);
  }

  /** A dialog's own step that comes when the dialog has gone belongs to nothing that is stored. */
  protected override isStep(action: AnyUserAction): boolean {
    return super.isStep(action) && isProjectOrRecordingUserAction(action);
  }

  /** A recording may take long to be made or imported. Nobody has to wait until it enters the project. */
  protected override mayHaveChanged(action: AnyUserAction): boolean {
    if (isRenameAction(action) && action.isLeft) return false;
    if (!isCreateRecordingAction(action)) return true;
    const { recordingHolder } = action;
    const isInProject = this.project.recordings.recordingHolders.some(holder => holder === recordingHolder);
    return isInProject !== this.actions.slice(0, this.currentPositionIndex + 1).includes(action);
  }

  // Merging

  /** Writes a merged action that is still to be written. Without `force` it waits once more. */
  commitAnyUnfinishedAction(force = false): void {
    const action = this.unwritten;
    if (!action) return;
    if (!force) {
      this.lastActionTimer.setTimer(() => this.commitAnyUnfinishedAction(true));
      return;
    }
    this.unwritten = undefined;
    this.lastActionTimer.clearTimer();
    this.tellAndStore(EventIds.kActionPostDo, action, action);
  }

  /** What is done to a recording that can only be read would be gone with the program. */
  private requireChangeable(action: AnyUserAction): void {
    if (!isRecordingUserAction(action) || action.isPassing) return;
    const holder = this.project.recordings.getRecordingHolder(this.project.getCurrentRecordingId(action.recordingId));
    if (!holder?.isOpen || !holder.storage?.rootStorage.isReadOnly) return;
    throw new Error(
      localise(
        'project-undo-history.read-only',
        '${0} can only be read, so this recording cannot be changed. Make the file writable, or copy the recording, and open the project again.',
        holder.recordingId,
      ),
    );
  }

  // Writing

  whenWritten(): Promise<void> {
    this.commitAnyUnfinishedAction(true);
    return withLivingEngine(() => this.input.storage.commit());
  }

  /**
   * For a line without which the work must not go on: resolves when it is in the project's file. Fails before anything is written
   * when the action's recording is not open, else with the engine's error.
   */
  async writeActionToStorage(action: StoredAction, streams = IncrementStreamsToWrite.kAllAppropriate): Promise<void> {
    this.writeLines([action], streams);
    await this.whenWritten();
    this.commits.commit();
  }

  /** They get to the disk with the next commit. */
  private writeLines(actions: readonly StoredAction[], streams = IncrementStreamsToWrite.kAllAppropriate): void {
    const targets = actions.map(action => {
      const found = this.getIncrementalsForActionOnWrite(action);
      const projectStorage = streams & IncrementStreamsToWrite.kProject ? found.projectStorage : undefined;
      const recordingStorage = streams & IncrementStreamsToWrite.kRecording ? found.recordingStorage : undefined;
      const recording = recordingStorage && this.requireOpenRecording(recordingStorage);
      return { action, projectStorage, recordingStorage, recording };
    });
    for (const { action, projectStorage, recordingStorage, recording } of targets) {
      const before = this.written.get(action);
      // One commit for both: what was written before must not be undone without the new state, which is another object to
      // whoever reads the lines.
      for (const line of before ? [new UndoMetaAction(before), copyOf(action as AnyUserAction)] : [action]) {
        projectStorage?.writeActionToIncremental(line, false);
        recordingStorage?.writeActionToIncremental(line, false);
      }
      this.written.delete(action);
      if (recordingStorage && recording) {
        if (isRecordingUserAction(action)) action.storage = recordingStorage;
        this.noteLastAction(recording, action);
      }
    }
  }

  clearProjectIncrementalStream(): void {
    this.input.storage.incrementalStorage.clearIncrementalStream();
  }

  /** Gives an action what it works on; a read one has nothing yet. Resolves later when the recording must be made first. */
  setActionDependencies(action: AnyUserAction): void | Promise<void> {
    if (isProjectUserAction(action)) return action.setActionSubject(this.project);
    if (!isRecordingUserAction(action)) return;
    const { recordingId } = action;
    const set = (recording: ProjectRecording | undefined) => {
      if (!recording) {
        throw new Error(`Unable to find recording ${recordingId} for action ${action._typeId_} in history`);
      }
      action.setActionSubject(recording);
    };
    const recording = getRecordingForAction(action, this, this.project);
    return isPromise(recording) ? recording.then(set) : set(recording);
  }

  /** One that was read may have none yet, or none any more. */
  private withSubject(action: AnyUserAction | undefined): AnyUserAction | undefined {
    if (!action) return undefined;
    try {
      void this.setActionDependencies(action);
    } catch {
      // Whoever undoes it is told.
    }
    return action;
  }

  private getIncrementalsForActionOnWrite(action: StoredAction): {
    projectStorage?: ProjectStorage;
    recordingStorage?: RecordingStorage;
  } {
    const changed = changedAction(action);
    const { storage: projectStorage } = this.input;
    if (isProjectUserAction(changed)) return { projectStorage };
    if (!isRecordingUserAction(changed)) return {};
    const own = changed.storage as RecordingStorage | undefined;
    return { projectStorage, recordingStorage: own ?? this.getRecordingStorageForWrite(changed.recordingId) };
  }

  private getRecordingStorageForWrite(recordingId: string): RecordingStorage {
    const currentId = this.project.getCurrentRecordingId(recordingId);
    const holder = this.project.recordings.getRecordingHolder(currentId);
    if (!holder) throw new Error(`cannot write to recording incremental without RecordingHolder ${currentId}`);
    if (!holder.storage) throw new Error(`cannot write to recording incremental without RecordingStorage ${currentId}`);
    return holder.storage as RecordingStorage;
  }

  private requireOpenRecording(storage: RecordingStorage): ProjectRecording {
    const recording = findHolderByStorage(this.project, storage)?.recording;
    if (!recording) throw new Error('The recording of an action is not open');
    return recording;
  }

  protected noteLastAction(recording: ProjectRecording, action: StoredAction): void {
    const type = 'getHistoryActionType' in action ? action.getHistoryActionType() : HistoryActionType.do;
    recording.lastActionType = type;
    recording.lastAction =
      type === HistoryActionType.undo ? findLastDoneAction(this, recording.id) : changedAction(action);
  }

  hasDataSince(action: AnyUserAction): boolean {
    return this.countBlocks(action).begun > this.countWhenDone(action).ended;
  }
  mustLeaveData(action: AnyUserAction, getsData = false): boolean {
    this.leavesData = this.restored.get(action) ?? (getsData || this.hasDataSince(action));
    return this.leavesData;
  }
  noteRecorded(action: AnyUserAction): void {
    action.recordedThen ??= this.findRecordingOf(action)?.dataset.recordedSoFar;
  }
  /** Of a step that was stored without it, only what it brought is known: all other blocks are new to it. */
  private countWhenDone(action: AnyUserAction): RecordedSoFar {
    const { numBlocksBrought: brought = 0 } = isCreateRecordingAction(action) ? action : {};
    return action.recordedThen ?? { begun: brought, ended: brought };
  }
  private countBlocks(action: AnyUserAction): RecordedSoFar {
    return this.findRecordingOf(action)?.dataset.recordedSoFar ?? kNoBlocks;
  }
  private findRecordingOf(action: AnyUserAction): ProjectRecording | undefined {
    if (isRecordingUserAction(action)) return action.recording;
    if (!isCreateRecordingAction(action) && !isDeleteRecordingAction(action)) return undefined;
    const { recordingHolder, recordingId = '' } = action;
    return (recordingHolder ?? this.project.recordings.getRecordingHolder(recordingId))?.recording;
  }

  /** The line is written also when an observer fails. */
  private tellAndStore(eventId: EventIds, action: AnyUserAction, line: StoredAction): void {
    try {
      this.notifyCAF(eventId, action);
      this.notifyCAF(EventIds.kActionPostDoUndoRedo, action);
    } finally {
      this.store(line);
    }
  }

  /** The change is made: a failure to write it is told by itself. The line goes to the disk with the next one. */
  private store(line: StoredAction): void {
    this.commitAnyUnfinishedAction(true); // done while this one was under way
    if (changedAction(line).isPassing) return;
    const doneSince = isUndoMetaAction(line) ? [] : this.listDoneSince(changedAction(line));
    const lines = inOrder(line, doneSince);
    try {
      this.writeLines(lines);
      // A rename was announced, and is saved now.
      if (!isRenameAction(changedAction(line))) this.commits.commit(lines.flatMap(madeFileOf));
    } catch (error) {
      this.commits.failed(error);
    }
  }
}

/** That of the recording which the project has since this line. */
const madeFileOf = (line: StoredAction) =>
  (isCreateRecordingAction(line) && line.recordingHolder?.storage?.rootStorage) || [];

/** As a stream would give it back, with what it takes to write it again. */
function copyOf(action: AnyUserAction): AnyUserAction {
  const record = JSON.parse(JSON.stringify(writeUserAction(action, new PersistenceContextImpl())));
  const copy = readUserAction(record) as AnyUserAction;
  if (isRecordingUserAction(copy) && isRecordingUserAction(action)) copy.storage = action.storage;
  return copy;
}
