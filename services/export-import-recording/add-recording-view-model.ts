import { localise } from 'libs/localisation/localise';
import type { FullProject } from 'libs/varn-project/project-interfaces';
import { getTaskManager, type VarnTask } from 'libs/varn-tasks/varn-task-manager';
import { action, computed, observable, observableShallow } from 'mobx';
import type { Path } from 'shell/host/host';
import { mayBeInUse } from './copy-database';
import { CopyFileTask } from './copy-file-task';
import { isUnknownInFolder } from './parent-project';

export interface FailedCopy {
  filePath: Path;
  error: string;
}

/** One run that brings files into a project, one after the other. */
export class AddRecordingsViewModel {
  /** Those that have begun. They stay here when they have left the list of tasks. */
  @observableShallow accessor activeTasks: readonly VarnTask[] = [];
  @observable accessor cancelled = false;
  /** Copied as they were at that moment, perhaps in the midst of a recording. */
  @observableShallow accessor filesInUse: readonly Path[] = [];
  /** Else all files become recordings where they lie. */
  @observable accessor hasCopied = false;

  constructor(
    readonly sourceFiles: readonly Path[],
    /** May close before the run is over: the rest fails then. */
    private readonly project: FullProject,
  ) {}

  create(): void {}

  get totalNumberOfFiles(): number {
    return this.sourceFiles.length;
  }
  /** With those that failed. */
  @computed get numberOfCopiedFiles(): number {
    return this.activeTasks.filter(({ state }) => state !== 'running').length;
  }
  /** 0 to 100. */
  @computed get fullProgress(): number {
    return (100 * this.activeTasks.reduce((sum, { progress }) => sum + progress, 0)) / this.totalNumberOfFiles;
  }
  @computed get allTasksComplete(): boolean {
    return this.activeTasks.filter(({ state }) => state === 'complete').length === this.totalNumberOfFiles;
  }
  @computed get anyTaskFailed(): readonly FailedCopy[] {
    return this.activeTasks.flatMap(({ state, error = '' }, index) =>
      state === 'error' || state === 'failed cancel' ? { filePath: this.sourceFiles[index] ?? '', error } : [],
    );
  }

  performTasksInSequence(): void {
    this.begin(0);
  }

  /** The file that is being copied is finished. When no other waits, there is nothing left to cancel. */
  @action cancelPendingTasks(): void {
    this.cancelled = this.activeTasks.length < this.totalNumberOfFiles;
  }

  @action private begin(index: number): void {
    const sourceFile = this.sourceFiles[index];
    if (sourceFile === undefined || this.cancelled) return;
    if (!isUnknownInFolder(sourceFile, this.project)) {
      this.hasCopied = true;
      if (mayBeInUse(sourceFile)) this.filesInUse = [...this.filesInUse, sourceFile];
    }
    const task = getTaskManager().addTask(
      localise('add-recording-view-model.copy.task.msg', 'Copy recording files into project folder'),
      () => new CopyFileTask(sourceFile, this.project),
      {
        onFinish: (_error, ended) => {
          getTaskManager().removeTask(ended);
          this.begin(index + 1);
        },
      },
    );
    this.activeTasks = [...this.activeTasks, task];
  }
}
