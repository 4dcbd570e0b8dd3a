/**
 * Actions made from a plain description of a method's do and undo, the older way to declare them; see `declared-actions`.
 * What such a method calls of its kind while it is done or undone becomes part of it, and its own undo has to undo that.
 */
import { persistableClass } from 'libs/persistence/persistable-class';
import { auto } from 'libs/serialiser/auto';
import { serializable } from 'libs/serialiser/serializable';
import type { CollapseRepeatedActions } from './action-members';
import { assign, assignTarget, fetch, fetchTarget } from './held-values';
import { isSameAction } from './owned-actions';
import { hasSameRecordingId } from './persistent-action-queries';
import { getUndoHistory } from './undo-history-access';
import { type ActionDescriptions, type ActionType, UserActionKind } from './undohistory-interfaces';
import { UserAction } from './user-action';

/** The functions are called on the object whose method was called; `source` is its recording or project. */
export interface DynamicActionDescription<
  Model = unknown,
  Source = unknown,
  Args extends unknown[] = unknown[],
  UndoData = unknown,
> {
  actionType: ActionType;
  do(this: Model, source: Source, ...args: Args): UndoData;
  /** Takes the place of `do` while a lost session is restored. */
  restore?(this: Model, source: Source, ...args: Args): UndoData;
  undo(this: Model, source: Source, undoData: UndoData, args: Args): void;
  getDescriptions(this: Model, source: Source, undoData: UndoData, args: Args): ActionDescriptions;
  /** Whether a call may become part of the one before. */
  canBeCollapsed?(this: Model, source: Source, newerSource: Source): boolean;
}

interface Call {
  target: object;
  source: unknown;
  args: unknown[];
}

/** Holds its target, arguments and undo data as references, and looks the objects up whenever it runs. */
export abstract class DynamicActionBase extends UserAction {
  /** One for the window: some dynamic action is being done or undone. */
  static runningAction = false;

  @serializable accessor actionKey: string;
  @serializable({ ...auto }) accessor targetRecovery: unknown;
  @serializable({ ...auto }) accessor argsRecovery: unknown;
  @serializable({ ...auto }) accessor undoData: unknown;
  source: unknown;
  /** A newer call is being merged into this one: undo goes on restoring what the first call changed. */
  willBeCollapsed = false;

  /** Without a call, the action is about to be read. */
  constructor(
    actionKey: string,
    readonly action: DynamicActionDescription,
    call?: Call,
  ) {
    super();
    this.actionKey = actionKey;
    this.actionType = action.actionType;
    if (!call) return;
    this.source = call.source;
    this.targetRecovery = assignTarget(call.target);
    this.argsRecovery = assign(call.args);
  }

  override do(restoring?: boolean): void {
    const { action, source } = this;
    this.run((target, args) => {
      const step = restoring && action.restore ? action.restore : action.do;
      const result = step.call(target, source, ...args);
      if (!this.willBeCollapsed) this.undoData = assign(result);
      this.willBeCollapsed = false;
      try {
        const { short, long } = action.getDescriptions.call(target, source, result, args);
        this._shortDescription = short;
        this._longDescription = long;
      } catch (error) {
        action.undo.call(target, source, result, args);
        throw error;
      }
    });
  }

  override undo(): void {
    const { action, source } = this;
    this.run((target, args) => action.undo.call(target, source, fetch(this.undoData, source), args));
  }

  override get collapseRepeatedActions(): CollapseRepeatedActions | undefined {
    const { canBeCollapsed } = this.action;
    if (!canBeCollapsed) return undefined;
    return {
      actionCanBeCollapsed: (newer: DynamicActionBase) => {
        const target = fetchTarget(this.targetRecovery, this.source);
        const isSame = target === fetchTarget(newer.targetRecovery, newer.source);
        this.willBeCollapsed = isSame && canBeCollapsed.call(target, this.source, newer.source);
        return this.willBeCollapsed;
      },
      updateToLatestState: (newer: DynamicActionBase) => {
        this.argsRecovery = newer.argsRecovery;
      },
    };
  }

  override getDescriptions(): ActionDescriptions {
    return { short: this._shortDescription ?? '', long: this._longDescription ?? '' };
  }
  /** Each do has made them. */
  override updateDescriptions(): void {}

  setActionSubject(source: unknown): void {
    this.source = source;
  }

  isAMatch(other: unknown): boolean {
    return isSameAction(this, other);
  }

  private run(step: (target: unknown, args: unknown[]) => void): void {
    const target = fetchTarget(this.targetRecovery, this.source);
    const args = fetch(this.argsRecovery, this.source) as unknown[];
    DynamicActionBase.runningAction = true;
    try {
      step(target, args);
    } finally {
      DynamicActionBase.runningAction = false;
    }
  }
}

export class RecordingActionHolder extends DynamicActionBase {
  @serializable accessor recordingId = '';

  constructor(actionKey: string, action: DynamicActionDescription, call?: Call) {
    super(actionKey, action, call);
    this.userActionKind = UserActionKind.recording;
    if (call) this.recordingId = (call.source as { id: string }).id;
  }

  override isAMatch(other: unknown): boolean {
    return super.isAMatch(other) && hasSameRecordingId(this, other as object);
  }
}

export class ProjectActionHolder extends DynamicActionBase {
  constructor(actionKey: string, action: DynamicActionDescription, call?: Call) {
    super(actionKey, action, call);
    this.userActionKind = UserActionKind.project;
  }
}

type HolderClass = new (actionKey: string, action: DynamicActionDescription, call?: Call) => DynamicActionBase;

/** Makes the method that runs such an action. Both names are stored: never change them. */
export function makeActionExecutor<Model extends object, Source, Args extends unknown[], UndoData>(
  className: string,
  methodName: string,
  description: DynamicActionDescription<Model, Source, Args, UndoData>,
  Holder: HolderClass,
): (this: Model, source: Source, ...args: Args) => void {
  const actionKey = `${className}::${methodName}`;
  class DynamicAction extends Holder {
    constructor(call?: Call) {
      super(actionKey, description as unknown as DynamicActionDescription, call);
    }
  }
  persistableClass(actionKey)(DynamicAction);

  return function (source, ...args) {
    if (DynamicActionBase.runningAction) description.do.call(this, source, ...args);
    else getUndoHistory().execute(new DynamicAction({ target: this, source, args }));
  };
}

type Method<Model, Source, Args extends unknown[]> = (this: Model, source: Source, ...args: Args) => void;

const markerFor =
  (Holder: HolderClass) =>
  <Model extends object, Source, Args extends unknown[], UndoData>(
    className: string,
    description: DynamicActionDescription<Model, Source, Args, UndoData>,
  ) =>
  (_method: Method<Model, Source, Args>, { name }: ClassMethodDecoratorContext<Model>): Method<Model, Source, Args> =>
    makeActionExecutor(className, String(name), description, Holder);

/** Marks a method whose first argument is its recording; the description takes the place of its body. */
export const dynamicRecordingAction = markerFor(RecordingActionHolder);
/** The same for methods whose first argument is the project. */
export const dynamicProjectAction = markerFor(ProjectActionHolder);
