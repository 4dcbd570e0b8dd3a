/** A window-wide pause for reactions that take part: what they missed runs once, in order, when the pause ends. */
export interface ManagedReaction {
  /** Reactions of one name count as one. */
  name: string;
  func: () => void;
  /** Lower numbers run first. */
  priority: number;
}

let paused = false;
let pending: ManagedReaction[] = [];

export const areReactionsPaused = (): boolean => paused;

/** Runs the reaction now, or once after the pause. */
export function manageReaction(reaction: ManagedReaction): void {
  if (!paused) reaction.func();
  else if (!pending.some(({ name }) => name === reaction.name)) pending.push(reaction);
}

/** Pauses are not counted: one `unpauseReactions` ends any number of them. */
export function pauseReactions(): void {
  paused = true;
}

/** A reaction that fails does not keep the others from running; the first failure reaches the caller. */
export function unpauseReactions(): void {
  paused = false;
  const due = pending.sort((a, b) => a.priority - b.priority);
  pending = [];

  const failures: unknown[] = [];
  for (const { func } of due) {
    try {
      func();
    } catch (error) {
      failures.push(error);
    }
  }
  if (failures.length) throw failures[0];
}
