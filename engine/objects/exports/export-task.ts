import { ZorbelError } from 'engine/protocol/error';
import { kCancelExport, kExportProgress } from 'engine/protocol/export-messages';
import type { Request } from 'engine/protocol/message';
import type { Cb, EngineTask } from 'engine/protocol/types';
import type { Connection } from '../connection';
import { getConnection } from '../current-connection';
import { turns } from '../turns';

enum TaskState {
  kComplete = 1,
  kCancelled = 3,
  kError = 5,
}

let lastId = 0;
const running = new Map<number, ExportTask>();
let listeningTo: Connection | undefined;

/** An export that the service carries out; whoever shows it looks at its members every now and then. */
export class ExportTask implements EngineTask {
  isFinished = false;
  progress = 0;
  progressIsIndeterminate = false;
  finishedCancelling: EngineTask['finishedCancelling'] = 'unknown';
  error?: string;
  zorbelTaskState?: EngineTask['zorbelTaskState'];
  private readonly id = ++lastId;

  /** One that cannot begin: it is over at once. */
  static failed(reason: string, callback: Cb): ExportTask {
    const task = new ExportTask();
    task.finish(TaskState.kError, reason);
    turns.add(() => callback(new ZorbelError(reason, 'EXPORT')));
    return task;
  }

  static start<Question extends { id: number }>(
    message: Request<Question, { isCancelled: boolean }>,
    question: Omit<Question, 'id'>,
    callback: Cb,
  ): ExportTask {
    listen();
    const task = new ExportTask();
    running.set(task.id, task);
    getConnection().request(message, { ...question, id: task.id } as Question, (error, answer) => {
      running.delete(task.id);
      if (error) {
        task.finish(TaskState.kError, error.message);
      } else if (answer?.isCancelled) {
        task.finishedCancelling = 'success';
        task.finish(TaskState.kCancelled);
      } else {
        task.progress = 1;
        task.finish(TaskState.kComplete);
      }
      callback(error);
    });
    return task;
  }

  tryCancel(): boolean {
    if (this.isFinished) return false;
    getConnection().post(kCancelExport, { id: this.id });
    return true;
  }

  private finish(state: TaskState, error?: string): void {
    this.isFinished = true;
    this.error = error;
    this.zorbelTaskState = state;
  }
}

function listen(): void {
  const connection = getConnection();
  if (connection === listeningTo) return;
  listeningTo = connection;
  connection.on(kExportProgress, ({ id, progress }) => {
    const task = running.get(id);
    if (task) task.progress = progress;
  });
}
