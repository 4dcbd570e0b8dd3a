/** Whoever builds the application menu waits while a project opens, when what the menu shows changes all the time. */
import { observable, runInAction } from 'mobx';

const pauses = observable.box(0);

/** Observed: a menu that was left alone is built when the last pause ends. */
export const menuUpdatesAreSuspended = (): boolean => pauses.get() > 0;

/** Returns what ends the pause. */
export function suspendMenuUpdates(): () => void {
  const change = (by: number) => runInAction(() => pauses.set(pauses.get() + by));
  change(1);
  return () => change(-1);
}
