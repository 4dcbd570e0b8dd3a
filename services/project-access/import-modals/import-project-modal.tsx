import { CircularProgressView } from 'libs/components/circular-progress-view';
import type { ModalProps } from 'libs/components/hoc/modal';
import { Text } from 'libs/components/text/text';
import { getPath } from 'libs/file-utility/path';
import { localise } from 'libs/localisation/localise';
import { getProjectNameFromPath } from 'libs/varn-projects/projects-util';
import { observer } from 'mobx-react-lite';
import type { ImportProjectViewModel } from '../import-project-view-model';
import { asImportModal, ImportModalLayout } from './import-modal-layout';
import {
  CancelImportButton,
  CancelTaskButton,
  DismissFinishedTaskButton,
  StartImportButton,
} from './import-modals-buttons';
import { kIconSize, ProgressContainer } from './presentation-components';

interface ImportProps {
  model: ImportProjectViewModel;
}

/** Asks before the import, follows it, and leads to the new project. */
const ImportProject = observer(function ImportProject({ model }: ImportProps) {
  const { importTask: task, projectPackPath, projectPath } = model;
  const packName = getPath().basename(projectPackPath);
  const dismissButton = <DismissFinishedTaskButton model={model} />;
  if (!task) {
    return (
      <ImportModalLayout
        icon="info"
        title={localise('import-modal.start.title', 'Import ${0}?', packName)}
        details={localise(
          'import-modal.start.details',
          'It becomes the project “${0}” in your projects folder. The file itself stays as it is.',
          getProjectNameFromPath(projectPath),
        )}
        buttons={
          <>
            <StartImportButton model={model} />
            <CancelImportButton model={model} />
          </>
        }
      />
    );
  }
  switch (task.state) {
    case 'running':
    case 'cancelling':
      return <RunningImport model={model} />;
    case 'complete':
      return (
        <ImportModalLayout
          icon="tick"
          title={localise('import-modal.complete.title', 'The project was imported')}
          details={localise(
            'import-modal.complete.details',
            '“${0}” opens when you continue.',
            getProjectNameFromPath(projectPath),
          )}
          buttons={<DismissFinishedTaskButton model={model} afterDismiss={() => model.switchToImportedProject()} />}
        />
      );
    case 'cancelled':
      return (
        <ImportModalLayout
          icon="info"
          title={localise('import-modal.cancelled.title', 'The import was cancelled')}
          details={localise('import-modal.cancelled.details', 'Nothing of it was kept.')}
          buttons={dismissButton}
        />
      );
    default:
      return (
        <ImportModalLayout
          icon="warning"
          title={localise('import-modal.error.title', '${0} was not imported', packName)}
          errorDetails={task.error}
          buttons={dismissButton}
        />
      );
  }
});

const RunningImport = observer(function RunningImport({ model }: ImportProps) {
  const { importTask: task, projectPath, numberOfReadEntries, totalNumberOfEntries } = model;
  const isCancelling = task?.state === 'cancelling';
  return (
    <ImportModalLayout
      icon="loading"
      progress={
        <ProgressContainer>
          <CircularProgressView progress={100 * (task?.progress ?? 0)} size={kIconSize} labelPosition="center" />
          <Text relativeSize={-1} intent="muted">
            {totalNumberOfEntries >= 0 &&
              numberOfReadEntries >= 0 &&
              `${numberOfReadEntries} / ${totalNumberOfEntries}`}
          </Text>
        </ProgressContainer>
      }
      title={localise(
        'import-modal.running.title',
        'Please wait, importing ${0}',
        projectPath.replaceAll(' ', '\u00A0'),
      )}
      details={
        isCancelling
          ? localise('import-modal.running.cancelling', 'Cancelling…')
          : localise('import-modal.running.message', 'Large projects may take some minutes.')
      }
      buttons={!isCancelling && <CancelTaskButton model={model} />}
    />
  );
});

const Dialog = asImportModal(ImportProject);

/** Escape means what the button does that leads away; a running import has to be cancelled first. */
export const ImportProjectModal = observer(function ImportProjectModal(props: ImportProps & ModalProps) {
  const state = props.model.importTask?.state;
  const canLeave = state !== 'running' && state !== 'cancelling';
  return <Dialog {...props} show close={{ onClose: () => void (canLeave && props.model.dismiss()) }} />;
});
