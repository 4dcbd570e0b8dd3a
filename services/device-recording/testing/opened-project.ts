import type { MainWindow } from 'app/projects/testing/main-window';
import { WorkspaceProject } from 'app/projects/workspace-project';
import { requireExists } from 'libs/utility/assert';
import { makeProjectFilePath } from 'libs/varn-projects/projects-util';
import type { Recording } from 'libs/varn-recordings/recording';
import { getHost } from 'shell/host/current-host';
import { expect } from 'vitest';
import type { Recordings } from '../recordings';

/** A project that a test has opened. A test that asks more of it derives a class. */
export class OpenedProject {
  constructor(readonly workspace: WorkspaceProject) {}

  /** The project "Study" in this folder. Fails when anything was reported. */
  static async open<Project>(
    this: new (
      workspace: WorkspaceProject,
    ) => Project,
    { uiStore, getReports }: MainWindow,
    folder: string,
    isNew = false,
  ): Promise<Project> {
    if (isNew) getHost().makeFolder(folder, 'make');
    const workspace = new WorkspaceProject(makeProjectFilePath(folder, 'Study'), isNew);
    expect([await workspace.init(), uiStore.anyAppError, getReports()]).toEqual([true, undefined, []]);
    return new this(workspace);
  }

  /** The page dies: nothing of it writes any more, as its timers would in a test. */
  die(): void {
    const nothing = async () => {};
    Object.assign(this.history, { store: () => {}, saveSnapshots: nothing });
    Object.assign(this.history.commits, { commitAll: nothing, whileSaving: nothing });
    Object.assign(this.workspace, { saveDuringSession: nothing });
  }

  get project() {
    return requireExists(this.workspace.projectModel);
  }
  get history() {
    return requireExists(this.workspace.actionsHistory);
  }
  get recordings() {
    return this.project.recordings as Recordings;
  }
  get opened() {
    return this.recordings.openedRecordings as readonly Recording[];
  }
}
