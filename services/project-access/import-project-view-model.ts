import { localise } from 'libs/localisation/localise';
import { handleErrorAsync, kProjectErrorNotificationId } from 'libs/varn-errors/handle-error';
import { getAppModalAccess } from 'libs/varn-state/app-modal-access';
import { getUIStore } from 'libs/varn-state/ui-store-access';
import { getTaskManager, type VarnTask } from 'libs/varn-tasks/varn-task-manager';
import { computed, observableRef, runInAction } from 'mobx';
import type { Path } from 'shell/host/host';
import { ImportProjectTask } from './import-project-task';
import { getFullProjectManager } from './project-manager';

/** One pack that the user is asked about, and its import once that has begun. */
export class ImportProjectViewModel {
  @observableRef accessor importTask: VarnTask | undefined;

  constructor(
    readonly projectPackPath: Path,
    /** Of the project file that there will be. */
    readonly projectPath: Path,
  ) {}

  /** -1 until it is known; so is the next. */
  @computed get totalNumberOfEntries(): number {
    return this.extraData?.totalNumberOfEntries ?? -1;
  }
  @computed get numberOfReadEntries(): number {
    return this.extraData?.numberOfReadEntries ?? -1;
  }

  startImport(): void {
    if (!getFullProjectManager() || this.importTask) return;
    const makeTask = () => new ImportProjectTask(this.projectPackPath, this.projectPath);
    const task = getTaskManager().addTask('Import project', makeTask);
    runInAction(() => {
      this.importTask = task;
    });
  }

  async switchToImportedProject(): Promise<void> {
    await getFullProjectManager()?.loadProject(this.projectPath);
  }

  /** The task has ended, or never begun. When there is no project in the end, the user is asked for one. */
  async dismiss(afterDismiss?: () => Promise<unknown>): Promise<void> {
    if (this.importTask) getTaskManager().removeTask(this.importTask);
    getAppModalAccess().dismissActiveModal();
    await handleErrorAsync(async () => afterDismiss?.(), {
      type: 'notify and log',
      id: kProjectErrorNotificationId,
      title: localise('import-project.not-opened', 'The imported project was not opened'),
    });
    getUIStore()?.checkProjectManagement?.();
  }

  private get extraData(): ImportProjectTask['extraData'] | undefined {
    return this.importTask?.extraData as ImportProjectTask['extraData'] | undefined;
  }
}
