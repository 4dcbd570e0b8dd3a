/** What runs as a task, and what is told of it. */
import type { Path } from 'shell/host/host';
import type { VarnTask } from './varn-task';

/** The properties view that lists all tasks. */
export const kTaskManagerPopupId = 'Task Manager Popup';

/** As the engine reports it. */
export enum TaskState {
  kRunning = 0,
  kComplete = 1,
  kCancelling = 2,
  kCancelled = 3,
  kFailed_cancel = 4,
  kError = 5,
}

export type TaskStateText = 'running' | 'complete' | 'cancelling' | 'cancelled' | 'failed cancel' | 'error';

export const kTaskStateMap: Readonly<Record<TaskState, TaskStateText>> = {
  [TaskState.kRunning]: 'running',
  [TaskState.kComplete]: 'complete',
  [TaskState.kCancelling]: 'cancelling',
  [TaskState.kCancelled]: 'cancelled',
  [TaskState.kFailed_cancel]: 'failed cancel',
  [TaskState.kError]: 'error',
};

/** Does the work, and changes these fields whenever it likes. They are looked at again and again. */
export interface TaskSource {
  /** With success or with an error. */
  isFinished: boolean;
  /** 0 to 1. */
  progress: number;
  progressIsIndeterminate: boolean;
  /** Of an accepted request to cancel. */
  finishedCancelling: 'unknown' | 'success' | 'fail';
  error?: string;
  extraData?: unknown;
  /** The work cannot be cancelled, and closing waits for it. */
  isBlocking?: boolean;
  /** Decides the task's state where it is there. */
  zorbelTaskState?: TaskState;
  /** False when it cannot stop. */
  tryCancel(): boolean;
}

export interface TaskMetadata {
  /** The file that the task writes: one task at a time. */
  file?: Path;
  /** Once, when the task has ended, with its error if it has one. */
  onFinish?(error: string | undefined, task: VarnTask): void;
  [ofTheCaller: string]: unknown;
}
