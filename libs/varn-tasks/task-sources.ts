import { getErrorObject } from 'libs/varn-errors/handle-error';
import { log } from 'libs/varn-log/log';
import type { TaskSource } from './varn-task-manager-interfaces';

/** Runs a job from the next turn to its end, also an asynchronous one, and when it was cancelled. It tells no progress. */
export class IndeterminateTask implements TaskSource {
  isFinished = false;
  progress = 0;
  readonly progressIsIndeterminate = true;
  readonly finishedCancelling = 'unknown';
  error: string | undefined;

  constructor(job: () => unknown) {
    setTimeout(() => {
      try {
        const work = job();
        if (work instanceof Promise) work.then(() => this.succeed(), this.fail);
        else this.succeed();
      } catch (error) {
        this.fail(error);
      }
    }, 0);
  }

  private succeed(): void {
    this.progress = 1;
    this.isFinished = true;
  }
  private readonly fail = (error: unknown): void => {
    this.error = getErrorObject(error).message;
    log(`A task failed: ${this.error}`);
    this.isFinished = true;
  };

  tryCancel(): boolean {
    return true;
  }
}

export const createIndeterminateTask = (job: () => unknown): IndeterminateTask => new IndeterminateTask(job);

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
