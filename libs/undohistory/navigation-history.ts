/**
 * Scrolling, zooming and moving between recordings: steps that run like user actions but are neither stored nor offered
 * for undo.
 */
import { observableRef, runInAction } from 'mobx';

export abstract class NavigationUserAction {
  abstract do(restoring?: boolean): unknown;
  abstract undo(): unknown;
}

/** Does the steps. It keeps none: a step holds on to the view that it moved, and nothing goes back through them. */
export class NavigationUndoHistory {
  execute(action: NavigationUserAction): void {
    action.do();
  }
}

class ActiveNavigationUndoHistory {
  @observableRef accessor undoHistory: NavigationUndoHistory | undefined = new NavigationUndoHistory();
}

const active = new ActiveNavigationUndoHistory();

export const getNavigationUndoHistory = (): NavigationUndoHistory | undefined => active.undoHistory;

export function setNavigationUndoHistory(history: NavigationUndoHistory | undefined): void {
  runInAction(() => {
    active.undoHistory = history;
  });
}

/** Marks a method that makes a navigation action: calling it does the action. */
export const navigationUserAction =
  () =>
  <This, Args extends unknown[], Action extends NavigationUserAction>(
    makeAction: (this: This, ...args: Args) => Action,
    _context: ClassMethodDecoratorContext<This>,
  ) =>
    function (this: This, ...args: Args): Action {
      const history = getNavigationUndoHistory();
      if (history) history.execute(makeAction.apply(this, args));
      else console.warn('@navigationUserAction failed because navigationUndoHistory was undefined!');
      return undefined as unknown as Action;
    };

/** A step described by plain functions, which are called on the object whose method was marked. */
export interface NavigationStep<Target, Args extends unknown[], UndoData> {
  do(this: Target, ...args: Args): UndoData;
  /** Takes the place of `do` when a view is restored. */
  restore?(this: Target, ...args: Args): UndoData;
  undo(this: Target, undoData: UndoData): void;
}

export class NavigationActionHolder<Target, Args extends unknown[], UndoData> extends NavigationUserAction {
  private undoData: UndoData | undefined;

  constructor(
    readonly target: Target,
    readonly action: NavigationStep<Target, Args, UndoData>,
    readonly args: Args,
  ) {
    super();
  }

  do(restoring?: boolean): void {
    const { do: doStep, restore } = this.action;
    this.undoData = (restoring && restore ? restore : doStep).apply(this.target, this.args);
  }

  undo(): void {
    this.action.undo.call(this.target, this.undoData as UndoData);
  }
}

/** Marks a method whose calls run the step; its own body is not used. */
export const navigationAction =
  <Target, Args extends unknown[], UndoData>(action: NavigationStep<Target, Args, UndoData>) =>
  (_method: (this: Target, ...args: Args) => void, _context: ClassMethodDecoratorContext<Target>) =>
    function (this: Target, ...args: Args): void {
      getNavigationUndoHistory()?.execute(new NavigationActionHolder(this, action, args));
    };
