/** The one list of the window's long work: what runs, how far it is, and how it ended. */
import { type BusyActivity, type BusyDetails, IBusyActivity, IBusyChecker } from 'libs/busy';
import { generateUniqueName } from 'libs/chart-dataset/generate-unique-name';
import { setExportTaskRemover } from 'libs/components/export/export-view-model';
import { instances, is } from 'libs/factory';
import { action, computed, observableShallow } from 'mobx';
import type { Path } from 'shell/host/host';
import { ErrorTask } from './task-sources';
import { VarnTask } from './varn-task';
import type { TaskMetadata, TaskSource } from './varn-task-manager-interfaces';
import { kFinishWaitLengthMs } from './varn-task-manager-timing';

export { createIndeterminateTask, ErrorTask, IndeterminateTask } from './task-sources';
export { VarnTask } from './varn-task';
export { kFinishWaitLengthMs, kMinimumTaskLengthMs, kPollingFrequencyMs } from './varn-task-manager-timing';

/** While a task runs, closing the project or the program asks first; one that blocks holds it up. */
@is(IBusyActivity)
export class VarnTaskManager implements BusyActivity {
  @observableShallow accessor currentTasks: VarnTask[] = [];
  /** Of tasks that are still being started. */
  private readonly reservedFiles = new Set<Path>();

  /** In the order in which they were added. */
  get tasks(): readonly VarnTask[] {
    return this.currentTasks;
  }
  @computed get runningTasks(): readonly VarnTask[] {
    return this.currentTasks.filter(({ state }) => state === 'running' || state === 'cancelling');
  }
  /** While it is the only one. */
  @computed get singleTask(): VarnTask | undefined {
    return this.currentTasks.length === 1 ? this.currentTasks[0] : undefined;
  }

  /** The work is not begun while another task writes the same file: the task is there, with an error. */
  addTask(name: string, startTask: () => TaskSource, metadata: TaskMetadata = {}): VarnTask {
    const source = this.isBeingWritten(metadata.file) ? alreadyWriting() : startTask();
    const last = this.runningTasks.length === 0 ? this.singleTask : undefined;
    const task = this.list(name, source, metadata);
    // The new task is shown as one, not as one of two.
    if (last?.isFinished) this.removeTask(last);
    return task;
  }

  /** Lists nothing when there is nothing to do. */
  async addAsyncTask(
    name: string,
    startTask: () => Promise<TaskSource | undefined>,
    metadata: TaskMetadata = {},
  ): Promise<VarnTask | undefined> {
    const { file } = metadata;
    if (this.isBeingWritten(file)) return this.list(name, alreadyWriting(), metadata);
    if (file) this.reservedFiles.add(file);
    try {
      const source = await startTask();
      return source && this.list(name, source, metadata);
    } finally {
      if (file) this.reservedFiles.delete(file);
    }
  }

  @action removeTask(task: VarnTask): void {
    this.currentTasks = this.currentTasks.filter(other => other !== task);
  }

  isBusy(): BusyDetails | undefined {
    const running = this.runningTasks;
    if (running.length === 0) return undefined;
    const blocking = running.filter(({ isBlocking }) => isBlocking).length;
    return {
      blocks: blocking > 0,
      message: `You currently have ${count(running.length, 'task')} running.`,
      detail: blocking
        ? `Waiting for ${count(blocking, 'blocking task')} to complete.`
        : 'Would you like to keep working or close Varnel Tarvix anyway?',
      // Those that run when the user has answered.
      interrupt: () => this.runningTasks.every(task => task.tryCancel()),
    };
  }

  onDidShow(): void {}
  dispose(): void {}

  @action private list(name: string, source: TaskSource, metadata: TaskMetadata): VarnTask {
    const ids = this.currentTasks.map(({ id }) => id);
    const task = new VarnTask(generateUniqueName(name, ids), name, source, metadata, ended => this.removeTask(ended));
    this.currentTasks.push(task);
    return task;
  }

  private isBeingWritten(file: Path | undefined): boolean {
    if (!file) return false;
    return this.reservedFiles.has(file) || this.runningTasks.some(({ metadata }) => metadata.file === file);
  }
}

const alreadyWriting = (): ErrorTask => new ErrorTask('Already writing to file');

const count = (number: number, what: string): string => `${number} ${what}${number > 1 ? 's' : ''}`;

let taskManager: VarnTaskManager | undefined;

/** The window's. It lives as long as the window. */
export function getTaskManager(): VarnTaskManager {
  if (!taskManager) {
    taskManager = new VarnTaskManager();
    for (const checker of instances(IBusyChecker)) checker.registerActivity(taskManager);
  }
  return taskManager;
}

/** For a task whose end the user has seen. */
export function removeTaskWithDelay(task: VarnTask): void {
  setTimeout(() => getTaskManager().removeTask(task), kFinishWaitLengthMs);
}

setExportTaskRemover(task => removeTaskWithDelay(task as VarnTask));
