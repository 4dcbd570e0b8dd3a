/*
 * Presents the import of one calculation file as a task. Constructing it starts the import, and
 * success and failure both end in one method that sets the observable state.
 */
import { getErrorObject } from 'libs/varn-errors/handle-error';
import type { TaskSource } from 'libs/varn-tasks/varn-task-manager-interfaces';
import { observable, runInAction } from 'mobx';
import type { Path } from 'shell/host/host';

interface ImportsCalculations {
  doReadAndImport(filePath: Path): Promise<void>;
}

/** Starts at once, and cannot be cancelled. */
export class ImportCalculationTask implements TaskSource {
  @observable accessor isFinished = false;
  @observable accessor progress = 0;
  @observable accessor error: string | undefined;
  readonly progressIsIndeterminate = true;
  readonly finishedCancelling = 'unknown';

  constructor(filePath: Path, model: ImportsCalculations) {
    // The rejection ends here as error text, so a failed import leaves no unhandled promise.
    model.doReadAndImport(filePath).then(
      () => this.onImportComplete(),
      error => this.onImportComplete(getErrorObject(error).message || 'Failed to import calculation'),
    );
  }

  tryCancel(): boolean {
    return false;
  }

  private onImportComplete(error?: string): void {
    // One action sets all three fields, so no observer sees a finished task before its error.
    runInAction(() => {
      this.error = error;
      this.progress = 1;
      this.isFinished = true;
    });
  }
}
