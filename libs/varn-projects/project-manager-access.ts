/** The window's project manager, which stands above the libraries and services that use it. */
import { observableRef, runInAction } from 'mobx';

/** What is asked of it here and there; its own module knows the rest. */
export interface ProjectManagerAccess {
  /** The open project's entry in the workspace. */
  readonly workspaceProject?: { readonly projectModel?: object };
  readonly activeProject?: object;
  /** A project is being opened, saved or closed. */
  readonly projectBusy?: boolean;
  showProjectDialog(): unknown;
}

export class ProjectManagerHolder {
  @observableRef accessor projectManager: ProjectManagerAccess | undefined;
}

const holder = new ProjectManagerHolder();

export function setProjectManager(projectManager: ProjectManagerAccess | undefined): void {
  runInAction(() => {
    holder.projectManager = projectManager;
  });
}

/** Nothing before the project manager has started. */
export const getProjectManager = (): ProjectManagerAccess | undefined => holder.projectManager;
