import { assert } from 'libs/utility/assert';
import { isPromise } from 'libs/utility/promise-util';
import { queueMaybePromises } from 'libs/utility/queue-maybe-promises';
import { computed, observable, observableShallow, runInAction, when } from 'mobx';
import { forgetRename } from './other-names';
import { hasSameRecordingId, isRecordingUserAction, isRenameAction } from './persistent-action-queries';
import { reportActionFailure } from './report-action-failure';
import type { AnyUserAction } from './user-action';

export { resolveActionStack } from './resolve-action-stack';

type MaybePromise = Promise<void> | undefined;

/**
 * The actions that were done, and how far they are undone. They stand in the order in which they were begun: what was done
 * while a slow action was under way may build on it, as a name does that the user gives to a recording still being made.
 *
 * What the history is asked to do is finished when the call returns, unless an action is asynchronous: then there is a
 * promise. Failures are shown to the user and passed on; a caller that does not wait need not handle them.
 *
 * Writes nothing: a derived class does, in the hooks that are called around each step.
 */
export class UndoHistory {
  @observableShallow accessor actions: AnyUserAction[] = [];
  /** Of the last action that is done; -1 when none is. */
  @observable accessor currentPositionIndex = -1;
  protected readonly inProgress = observable.set<AnyUserAction>([], { deep: false });
  /** Those of whose change the list does not tell yet, also repeatable ones. */
  private readonly unlisted = observable.set<AnyUserAction>([], { deep: false });

  /** A walk of `doTo` is under way. */
  @observable accessor performingDoTo = false;
  /** An action is changing things in this very turn. */
  isChanging = false;
  /** The newest of those that may have been merged into an earlier one. */
  private lastRepeatable: AnyUserAction | undefined;
  /** Of the newest undo, which may be under way. */
  private undoneAction: AnyUserAction | undefined;
  /** When each action was last begun, counted in actions. Those of an earlier session, which came before, have none. */
  private readonly beginnings = new WeakMap<AnyUserAction, number>();
  private numBegun = 0;

  /** Given the action that is about to be done; when actions merge, the earlier one. */
  preDoNotify?(action: AnyUserAction): void;
  /** Not called when the action merges into the one before. */
  preExecute?(action: AnyUserAction): void;
  /** When the action has merged into an earlier one, this is given too. */
  postExecute?(action: AnyUserAction, mergedInto?: AnyUserAction): void;
  /** Called when the action stands in the list. This and the next hooks are awaited. */
  postExecuteComplete?(action: AnyUserAction): unknown;
  preUndo?(action: AnyUserAction): void;
  postUndo?(action: AnyUserAction): unknown;
  preRedo?(action: AnyUserAction): void;
  postRedo?(action: AnyUserAction): unknown;

  @computed get undoDescription(): string {
    return this.nextUndo?.shortDescription ?? '';
  }
  @computed get redoDescription(): string {
    return this.nextRedo?.shortDescription ?? '';
  }
  @computed get canUndo(): boolean {
    return this.nextUndo !== undefined;
  }
  @computed get canRedo(): boolean {
    return this.nextRedo !== undefined;
  }
  @computed get isNextUndoBlocking(): boolean {
    return this.nextUndoCandidate?.canBeUndone === false;
  }
  @computed get isNextRedoBlocking(): boolean {
    return this.nextRedoCandidate?.canBeRedone === false;
  }

  get nextUndoCandidate(): AnyUserAction | undefined {
    return this.actions[this.currentPositionIndex];
  }
  get nextRedoCandidate(): AnyUserAction | undefined {
    return this.actions[this.currentPositionIndex + 1];
  }
  get nextUndo(): AnyUserAction | undefined {
    const action = this.nextUndoCandidate;
    return action?.canBeUndone ? action : undefined;
  }
  get nextRedo(): AnyUserAction | undefined {
    const action = this.nextRedoCandidate;
    return action?.canBeRedone ? action : undefined;
  }

  /**
   * Keeps undo and redo from starting. Repeatable actions that end at once do not count, since menus would be built anew at
   * each of their many steps.
   */
  get actionInProgress(): boolean {
    return this.inProgress.size > 0;
  }

  /** The list fits what was changed: whoever saves both would else lose one of them. */
  get isListed(): boolean {
    return ![...this.unlisted].some(action => this.mayHaveChanged(action));
  }
  async whenListed(): Promise<void> {
    await when(() => this.isListed);
  }

  undo = (): MaybePromise => {
    const action = this.nextUndo;
    if (!action || this.actionInProgress) return undefined;
    this.preUndo?.(action);
    this.undoneAction = action;
    return this.withErrorHandling(action, () =>
      this.whileInProgress(action, isListed =>
        queueMaybePromises(
          () => this.change(() => action.performUndo()),
          () => {
            this.leaveUndone(action);
            const after = this.postUndo?.(action); // writes it in this turn
            isListed();
            return after;
          },
        ),
      ),
    );
  };

  redo = (): MaybePromise => {
    const action = this.nextRedo;
    if (!action || this.actionInProgress) return undefined;
    this.preRedo?.(action);
    this.noteBeginning(action);
    return this.withErrorHandling(action, () =>
      this.whileInProgress(action, isListed =>
        queueMaybePromises(
          () => this.change(() => action.performRedo()),
          () => {
            this.leaveRedone(action);
            const after = this.postRedo?.(action);
            isListed();
            return after;
          },
        ),
      ),
    );
  };

  /** Runs the work for an action, and tells the user when it fails, also later. */
  withErrorHandling<T>(action: AnyUserAction | undefined, work: () => T): T {
    const fail = (error: unknown): never => {
      reportActionFailure(action, error);
      throw error;
    };
    let result: T;
    try {
      result = work();
    } catch (error) {
      return fail(error);
    }
    if (!isPromise(result)) return result;
    const reported = result.then(undefined, fail);
    reported.then(undefined, () => {});
    return reported as T;
  }

  getActionState(index: number): { position: 'past' | 'future' } {
    return { position: index <= this.currentPositionIndex ? 'past' : 'future' };
  }

  /** The last done action, when the new one is of its kind and may become part of it; it has the new state then. */
  getPreviousCollapsibleAction(action: AnyUserAction): AnyUserAction | undefined {
    const previous = this.nextUndoCandidate;
    if (!action.collapseRepeatedActions || previous?.constructor !== action.constructor) return undefined;
    if (this.actionInProgress && previous === this.undoneAction) return undefined;
    if (action.isPassing !== previous.isPassing) return undefined;
    if (isRecordingUserAction(action) && !hasSameRecordingId(action, previous)) return undefined;
    const { collapseRepeatedActions } = previous;
    if (!collapseRepeatedActions?.actionCanBeCollapsed(action)) return undefined;
    assert(
      !(isRenameAction(previous) && previous.prospective),
      'An action is merged into a rename that is not done yet',
    );
    collapseRepeatedActions.updateToLatestState(action);
    previous.date = action.date;
    return previous;
  }

  /**
   * Does an action and keeps it, or merges it into the last one. What was undone can be redone no more, unless the action leaves it.
   * `restoring` tells the action that it is done again from its record.
   */
  execute(action: AnyUserAction | PromiseLike<AnyUserAction>, restoring = false): MaybePromise {
    if (isPromise(action)) return this.executeWhenMade(action, restoring);
    const run = (isListed: () => void) =>
      this.isStep(action)
        ? this.doAndKeep(action, restoring, isListed)
        : queueMaybePromises(() => runInAction(() => action.performDo()));
    return this.withErrorHandling(action, () => this.whileInProgress(action, run, !action.collapseRepeatedActions));
  }

  /** Undoes or redoes one action after the other until the one at the index is the last one done. Never fails. */
  async doTo(index: number): Promise<void> {
    if (this.performingDoTo) return;
    this.performingDoTo = true;
    try {
      const target = Math.min(Math.max(index, 0), this.actions.length - 1);
      const step = target < this.currentPositionIndex ? this.undo : this.redo;
      while (this.currentPositionIndex !== target) {
        const before = this.currentPositionIndex;
        await step();
        if (this.currentPositionIndex === before) return;
      }
    } catch {
      // The step has reported its failure.
    } finally {
      this.performingDoTo = false;
    }
  }

  /** They can be undone no more; what was done since stays. */
  forget(steps: readonly object[]): void {
    const gone = new Set(steps);
    const numGone = this.actions.slice(0, this.currentPositionIndex + 1).filter(action => gone.has(action)).length;
    runInAction(() => {
      this.actions = this.actions.filter(action => !gone.has(action));
      this.currentPositionIndex -= numGone;
    });
  }

  /** Others are done, and that is all. */
  protected isStep(_action: AnyUserAction): boolean {
    return true;
  }

  /** Of an action that is under way: whether things are no longer as the list has them. */
  protected mayHaveChanged(_action: AnyUserAction): boolean {
    return true;
  }

  private async executeWhenMade(pending: PromiseLike<AnyUserAction>, restoring: boolean): Promise<void> {
    const action = await this.withErrorHandling(undefined, () => pending);
    await this.execute(action, restoring);
  }

  private doAndKeep(action: AnyUserAction, restoring: boolean, isListed: () => void): MaybePromise {
    let target: AnyUserAction | undefined;
    action.isPassing = action.isOnMonitoredData;
    this.noteBeginning(action);
    const doOrMerge = () => {
      target = this.getPreviousCollapsibleAction(action);
      this.preDoNotify?.(target ?? action);
      if (!target) this.preExecute?.(action);
      return (target ?? action).performDo(restoring);
    };
    return queueMaybePromises(
      () => this.change(() => (action.collapseRepeatedActions ? this.protectPrevious(action, doOrMerge) : doOrMerge())),
      () => {
        try {
          this.postExecute?.(action, target);
        } finally {
          // Also when it could not be written: the change is made, and must not be without its undo.
          runInAction(() => this.keep(action, target));
        }
        isListed();
      },
      () => this.postExecuteComplete?.(action),
    );
  }

  private change(work: () => unknown): unknown {
    const before = this.isChanging;
    this.isChanging = true;
    try {
      return runInAction(work);
    } finally {
      this.isChanging = before;
    }
  }

  /** Done actions that were begun after this one and ended before it. They stand behind it. Those that pass do not count. */
  protected listDoneSince(action: AnyUserAction): AnyUserAction[] {
    const index = this.actions.lastIndexOf(action);
    const since = this.actions.slice(index < 0 ? this.findPlace(action) : index + 1, this.currentPositionIndex + 1);
    return since.filter(({ isPassing }) => !isPassing);
  }

  protected noteBeginning(action: AnyUserAction): void {
    this.beginnings.set(action, ++this.numBegun);
  }

  /** Behind the done actions that were begun earlier. */
  private findPlace(action: AnyUserAction): number {
    const beginningOf = (one: AnyUserAction) => this.beginnings.get(one) ?? 0;
    const done = this.actions.slice(0, this.currentPositionIndex + 1);
    return done.findLastIndex(other => beginningOf(other) < beginningOf(action)) + 1;
  }

  /** When a merge fails, the earlier action again stands for what was done. */
  private protectPrevious(action: AnyUserAction, work: () => unknown): unknown {
    const putBack = rememberMembers(this.nextUndoCandidate);
    this.lastRepeatable = action;
    const fail = (error: unknown): never => {
      if (this.lastRepeatable === action) putBack();
      throw error;
    };
    try {
      const result = work();
      return isPromise(result) ? result.then(undefined, fail) : result;
    } catch (error) {
      return fail(error);
    }
  }

  private keep(action: AnyUserAction, target: AnyUserAction | undefined): void {
    const undone = this.actions.splice(this.currentPositionIndex + 1);
    if (target) target.updateDescriptions();
    else this.actions.splice(this.findPlace(action), 0, action);
    this.currentPositionIndex = this.actions.length - 1;
    // What passes leaves no trace either.
    if (action.isPassing || action.leavesUndone) this.actions.push(...undone.filter(({ isPassing }) => !isPassing));
  }

  /** An action that was done while this one was being undone stays done: this one leaves the list then. */
  private leaveUndone(action: AnyUserAction): void {
    runInAction(() => {
      if (this.nextUndoCandidate !== action) {
        forgetRename(action, this.listDoneSince(action));
        this.actions = this.actions.filter(other => other !== action);
      }
      this.currentPositionIndex--;
    });
  }

  /** An action that was done meanwhile has cut this one off the list. */
  private leaveRedone(action: AnyUserAction): void {
    runInAction(() => {
      if (this.nextRedoCandidate !== action) this.actions.splice(this.findPlace(action), 0, action);
      this.currentPositionIndex++;
    });
  }

  /** The work calls `isListed` when the list tells of its change; what it does after that is a part of it too. */
  private whileInProgress(
    action: AnyUserAction,
    work: (isListed: () => void) => MaybePromise,
    keepsOthersBack = true,
  ): MaybePromise {
    const isListed = () => runInAction(() => void this.unlisted.delete(action));
    const end = () =>
      runInAction(() => {
        this.unlisted.delete(action);
        this.inProgress.delete(action);
      });
    runInAction(() => {
      if (keepsOthersBack) this.inProgress.add(action);
      this.unlisted.add(action);
    });
    let result: MaybePromise;
    try {
      result = work(isListed);
    } finally {
      if (!result) end();
    }
    if (result) runInAction(() => void this.inProgress.add(action));
    return result?.finally(end);
  }
}

/** Returns what puts all members back, those of fields and of accessors. */
function rememberMembers(object: object = {}): () => void {
  const names = new Set(Object.keys(object));
  for (
    let level = Object.getPrototypeOf(object);
    level && level !== Object.prototype;
    level = Object.getPrototypeOf(level)
  ) {
    for (const [name, { get, set }] of Object.entries(Object.getOwnPropertyDescriptors(level))) {
      if (get && set) names.add(name);
    }
  }
  const members = [...names].map(name => [name, Reflect.get(object, name)] as const);
  return () => {
    for (const [name, value] of members) Reflect.set(object, name, value);
  };
}
