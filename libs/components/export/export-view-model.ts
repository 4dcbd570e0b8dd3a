/** What the panel shows that follows an export. */
export enum ExportTypes {
  kExportProject = 0,
  kExportSelection = 1,
  kExportAllRegions = 2,
}

/** The task that does the export, as the task list keeps it. */
export interface ExportTask {
  readonly state: 'running' | 'complete' | 'error' | 'cancelling' | 'cancelled' | 'failed cancel';
  /** 0 to 1. */
  readonly progress: number;
  readonly error?: string;
  /** Answers what a click on the finished task does, such as showing its file. */
  onClick(): (() => void) | undefined;
  /** False when it cannot be cancelled. */
  tryCancel(): boolean;
}

export class ExportViewModel {
  constructor(
    readonly exportTask: ExportTask,
    /** Of the project, or of the file. */
    readonly projectName: string,
    readonly exportToPath: string,
    readonly exportType = ExportTypes.kExportProject,
    /** Without the dot. */
    readonly exportExt = '',
    /** By name: their columns are empty. */
    readonly signalsWithoutData: readonly string[] = [],
  ) {}

  create(): void {}
}

let removeTask: (task: ExportTask) => void = () => undefined;

/** The window's task list gives itself here: a task that the user has seen the end of leaves the list a while later. */
export function setExportTaskRemover(removeTaskWithDelay: (task: ExportTask) => void): void {
  removeTask = removeTaskWithDelay;
}

export const removeExportTask = (task: ExportTask): void => removeTask(task);
