import { localise } from 'libs/localisation/localise';
import type { Service } from 'libs/service-api/service-api-interfaces';
import { isUpgradingProjects } from 'libs/varn-projects/upgrade-projects';
import { getAppModalAccess } from 'libs/varn-state/app-modal-access';
import { getUIStore } from 'libs/varn-state/ui-store-access';
import { AppStatus } from 'libs/varn-state/varn-state-interfaces';
import { observer } from 'mobx-react-lite';
import { ActiveAppModal } from './active-app-modal';
import { ActiveLightNotifications } from './active-light-notifications';
import { LoadErrorScreen } from './error-screens';
import { ProjectView } from './project-view';
import { AwaitingProject, FadeOut, NoProject } from './status-screens';
import { useProjectLayoutSize } from './use-project-layout-size';

/** The content of the main window: the open project, or what there is instead of one. */
export const App = observer(function App({ allServices }: { allServices: readonly Service[] }) {
  const modal = getAppModalAccess();
  const isReady = getUIStore()?.appReady ?? false;
  useProjectLayoutSize();
  return (
    <>
      {modal.active && <ActiveAppModal active={modal.active} onDismiss={() => modal.dismissActiveModal()} />}
      <ActiveLightNotifications allServices={allServices} />
      {isReady && <ProjectView allServices={allServices} />}
      <StatusScreen />
    </>
  );
});

const StatusScreen = observer(function StatusScreen() {
  const { appStatus, anyAppError, appReady = false } = getUIStore() ?? {};
  if (appStatus === AppStatus.NoProject) return <NoProject />;
  if (appStatus === AppStatus.SaveAndClose) {
    return (
      <AwaitingProject
        title={localise('app.App.saving-project', 'Saving project...')}
        message={localise('app.App.loading-project-message', 'This may take some time.')}
      />
    );
  }
  if (anyAppError) return <LoadErrorScreen error={anyAppError} />;
  if (isUpgradingProjects()) {
    return (
      <AwaitingProject
        title={localise('app.App.performing-project-upgrades', 'Configuring data on disk...')}
        message={localise(
          'app.App.performing-project-upgrades-message',
          'This one-off configuration may take some time — Varnel Tarvix should not be closed during this process.',
        )}
      />
    );
  }
  return (
    <FadeOut show={!appReady}>
      <AwaitingProject
        title={localise('app.App.loading-project', 'Loading project...')}
        message={localise(
          'app.App.loading-project-message',
          'This may take some time — please wait if you wish to close Varnel Tarvix.',
        )}
      />
    </FadeOut>
  );
});
