import { localise } from 'libs/localisation/localise';
import { getErrorObject } from 'libs/varn-errors/handle-error';
import { log } from 'libs/varn-log/log';
import type { TaskSource } from 'libs/varn-tasks/varn-task-manager-interfaces';
import type { Path } from 'shell/host/host';
import { unpackProject } from './unpack-project';

/** Before the project file is ready, the work is not said to be done. */
const kMostProgressBeforeTheEnd = 0.99;

/** The import of one pack, which begins when this is made. */
export class ImportProjectTask implements TaskSource {
  isFinished = false;
  progress = 0;
  readonly progressIsIndeterminate = false;
  finishedCancelling: TaskSource['finishedCancelling'] = 'unknown';
  isCancelling = false;
  totalNumberOfEntries = -1;
  /** The one that is being read is counted. */
  numberOfReadEntries = -1;
  error: string | undefined;
  private cancel: (() => void) | undefined;

  constructor(
    readonly projectPackPath: Path,
    /** Of the project file. */
    readonly targetPath: Path,
  ) {
    unpackProject(projectPackPath, targetPath, this.complete, this.report, cancel => {
      this.cancel = cancel;
      if (this.isCancelling) cancel();
    }).catch(error => this.complete('fail', getErrorObject(error)));
  }

  get extraData(): { totalNumberOfEntries: number; numberOfReadEntries: number } {
    const { totalNumberOfEntries, numberOfReadEntries } = this;
    return { totalNumberOfEntries, numberOfReadEntries };
  }

  /** The list of tasks may not have seen yet that the work is over. */
  tryCancel(): boolean {
    if (this.isFinished) return false;
    this.cancel?.();
    this.isCancelling = true;
    return true;
  }

  private readonly report = (entryProgress: number, entries: number, entriesRead: number): void => {
    const done = entries > 0 ? (entriesRead - 1 + entryProgress) / entries : 0;
    this.progress = Math.min(kMostProgressBeforeTheEnd, Math.max(0, done));
    this.totalNumberOfEntries = entries;
    this.numberOfReadEntries = entriesRead;
  };

  private readonly complete = (result: 'success' | 'fail', error?: Error): void => {
    if (error) log(`Importing ${this.projectPackPath} failed: ${error.message}`);
    if (this.isCancelling) {
      this.finishedCancelling = result;
      this.error = error?.message;
      return;
    }
    this.isFinished = true;
    this.progress = 1;
    if (result === 'fail') {
      this.error = error?.message || localise('import-project-task.failed', 'Failed to import project.');
    }
  };
}
