import { AppThemeProvider } from 'app/theme/app-theme-provider';
import { App } from 'app/window/app';
import { AppErrorScreen } from 'app/window/error-screens';
import { ErrorBoundary } from 'libs/components/error-boundary';
import { getServices } from 'libs/service-api/service-api';
import { log } from 'libs/varn-log/log';
import { getProjectManager } from 'libs/varn-projects/project-manager-access';
import { createRoot } from 'react-dom/client';

/** An error that no view below has caught takes the place of the whole window's content, but for the menu. */
export function renderApp(): void {
  const place = document.getElementById('reactMain');
  if (!place) {
    console.error('Failed to render the app - missing reactMain element in DOM');
    return;
  }
  createRoot(place).render(
    <AppThemeProvider>
      <ErrorBoundary
        logFunc={log}
        errorComponent={error => <AppErrorScreen error={error} projectPath={openProjectPath()} />}
      >
        <App allServices={getServices()} />
      </ErrorBoundary>
    </AppThemeProvider>,
  );
}

const openProjectPath = (): string | undefined =>
  (getProjectManager()?.workspaceProject as { path?: string } | undefined)?.path;
