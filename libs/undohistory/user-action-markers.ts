import { getUndoHistory } from './undo-history-access';
import type { AnyUserAction } from './user-action';

type Made = AnyUserAction | PromiseLike<AnyUserAction>;

/**
 * Marks a method, named with the prefix `ua`, that makes an action: calling it runs the action in the active history. The
 * caller gets nothing when the action is done at once, else a promise, whatever the method's type says.
 */
export function userAction<This, Args extends unknown[], Result extends Made>(
  makeAction: (this: This, ...args: Args) => Result,
  _context: ClassMethodDecoratorContext<This>,
): (this: This, ...args: Args) => Result {
  return function (this: This, ...args: Args) {
    return runUserAction(() => makeAction.apply(this, args)) as unknown as Result;
  };
}

/** The same without a marked method. */
export function runUserAction(makeAction: () => Made): Promise<void> | undefined {
  getUndoHistory(); // without a history the action must not even be made
  const action = makeAction();
  return getUndoHistory().execute(action);
}
