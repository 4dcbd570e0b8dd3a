/** What takes the place of the window's content when the program cannot go on. */
import {
  type ErrorAction,
  exportLogAction,
  openProjectsDialog,
  openSupportAction,
} from 'app/error-screen/error-actions';
import { ErrorScreen } from 'app/error-screen/error-screen';
import { OtherRunsNotice } from 'app/projects/other-runs-notice';
import type { ProjectManager } from 'app/projects/project-manager';
import { localise } from 'libs/localisation/localise';
import { getProjectManager } from 'libs/varn-projects/project-manager-access';
import type { AppError } from 'libs/varn-state/ui-store';
import { observer } from 'mobx-react-lite';

/** Another project may still open, and one that only could not be saved is still there. */
export const LoadErrorScreen = observer(function LoadErrorScreen({ error }: { error: AppError }) {
  const manager = getProjectManager() as ProjectManager | undefined;
  const wayBack = manager?.workspaceProject?.isWholeButUnsaved ? [goBackToProject(manager)] : [];
  return (
    <ErrorScreen {...error} actions={[...wayBack, openProjectsDialog(), openSupportAction(), exportLogAction()]}>
      <RunsNotice />
    </ErrorScreen>
  );
});

const goBackToProject = (manager: ProjectManager): ErrorAction => ({
  text: localise('load-error-screen.goBackToProject.text', 'Back to the project'),
  icon: 'vki-project-icon',
  onClick: () => manager.goBackToProject(),
});

/** For an error that no view has caught. */
export const AppErrorScreen = ({ error, projectPath }: { error: Error; projectPath?: string }) => (
  <ErrorScreen
    title={localise('error-screen.VarnErrorComponent.title', 'An unexpected error occurred')}
    details={getErrorDetails(error)}
    projectPaths={projectPath}
  >
    <RunsNotice />
  </ErrorScreen>
);

/** Also what the open project records: it is not shown any more. */
const RunsNotice = observer(function RunsNotice() {
  const manager = getProjectManager() as ProjectManager | undefined;
  return manager ? (
    <OtherRunsNotice projects={{ openProjectInfo: undefined, recentProjects: manager.recentProjects }} />
  ) : null;
});

function getErrorDetails({ message, stack }: Error): string[] {
  return [
    localise('app-index.getErrorDetails.context', 'An unexpected error was encountered.'),
    ...(message ? ['', localise('app-index.getErrorDetails.error-message', "Error message: '${0}'", message)] : []),
    ...(stack ? ['', ...stack.split('\n')] : []),
  ];
}
