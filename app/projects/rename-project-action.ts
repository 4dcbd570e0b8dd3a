import { UntrackedUserAction } from 'libs/undohistory/untracked-user-action';
import type { ProjectManager } from './project-manager';

/** Not part of any history: files on the disk are not what undo takes back. */
export class RenameProjectAction extends UntrackedUserAction {
  constructor(
    private readonly projectManager: ProjectManager,
    private readonly name: string,
  ) {
    super();
  }

  do(): Promise<void> {
    return this.projectManager.renameCurrentProject(this.name);
  }
}
