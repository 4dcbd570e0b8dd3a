import { IBusyChecker } from 'libs/busy';
import { instances } from 'libs/factory';

const kLookAgainAfterMs = 1000;

export const isAnythingBusy = (): boolean => instances(IBusyChecker).some(checker => checker.anyBusy() !== undefined);

/** At once, or when the last activity has ended. */
export function whenIdle(work: () => void): void {
  if (isAnythingBusy()) setTimeout(() => whenIdle(work), kLookAgainAfterMs);
  else work();
}
