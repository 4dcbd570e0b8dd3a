import type { UndoHistory } from 'libs/undohistory/undo-history';
import type { AuditHistory } from 'libs/varn-project/audit-history';
import { getProjectManager } from 'libs/varn-projects/project-manager-access';

interface WorkspaceProject {
  readonly projectModel?: object;
  /** Absent until the project has loaded. */
  readonly actionsHistory?: UndoHistory;
  readonly auditHistory?: AuditHistory;
}

/** The open project with its histories, also while a dialog has one of its own. */
export const getWorkspaceProject = (): WorkspaceProject | undefined => getProjectManager()?.workspaceProject;
