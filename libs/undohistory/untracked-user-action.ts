/** Changes that are made directly: no history, no undo, nothing stored. For previews, scrolling and settings of a display. */
export abstract class UntrackedUserAction {
  abstract do(): unknown;
}

/** Marks a method that makes such an action: calling it does the action and gives what that gives. */
export function untrackedUserAction<This, Args extends unknown[], Action extends UntrackedUserAction>(
  makeAction: (this: This, ...args: Args) => Action,
  _context: ClassMethodDecoratorContext<This>,
): (this: This, ...args: Args) => Action {
  return function (this: This, ...args: Args) {
    return makeAction.apply(this, args).do() as Action;
  };
}

export function runUntrackedUserAction(action: UntrackedUserAction): void {
  action.do();
}
