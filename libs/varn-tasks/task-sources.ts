import { getErrorObject } from 'libs/varn-errors/handle-error';
import { log } from 'libs/varn-log/log';
import type { TaskSource } from './varn-task-manager-interfaces';

/** Runs a job to its end in the next turn. It tells no progress and cannot be stopped. */
export class IndeterminateTask implements TaskSource {
  isFinished = false;
  progress = 0;
  readonly progressIsIndeterminate = true;
  readonly finishedCancelling = 'unknown';
  error: string | undefined;

  constructor(job: () => void) {
    setTimeout(() => {
      try {
        job();
        this.progress = 1;
      } catch (error) {
        this.error = getErrorObject(error).message;
        log(`A task failed: ${this.error}`);
      }
      this.isFinished = true;
    }, 0);
  }

  tryCancel(): boolean {
    return false;
  }
}

export const createIndeterminateTask = (job: () => void): IndeterminateTask => new IndeterminateTask(job);

/** Stands for work that was not begun. */
export class ErrorTask implements TaskSource {
  readonly isFinished = true;
  readonly progress = 0;
  readonly progressIsIndeterminate = true;
  readonly finishedCancelling = 'unknown';

  constructor(readonly error: string) {}

  tryCancel(): boolean {
    return false;
  }
}
