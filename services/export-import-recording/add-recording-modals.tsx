/** The dialogs that follow, or refuse, the copying of recordings into a project. */
import { CircularProgressView } from 'libs/components/circular-progress-view';
import type { ModalProps } from 'libs/components/hoc/modal';
import { Text } from 'libs/components/text/text';
import { getPath } from 'libs/file-utility/path';
import { kCommonTxtCancel, kCommonTxtContinue } from 'libs/localisation/common-text-constants';
import { localise } from 'libs/localisation/localise';
import type { FullProject } from 'libs/varn-project/project-interfaces';
import { getAppModalAccess } from 'libs/varn-state/app-modal-access';
import { observer } from 'mobx-react-lite';
import { asImportModal, ImportModalLayout } from 'services/project-access/import-modals/import-modal-layout';
import { CentredButton } from 'services/project-access/import-modals/import-modals-buttons';
import { kIconSize, ProgressContainer } from 'services/project-access/import-modals/presentation-components';
import type { Path } from 'shell/host/host';
import { AddRecordingsViewModel } from './add-recording-view-model';

const kModalOptions = { blockMouseEvents: true, isModal: true };

const dismiss = () => getAppModalAccess().dismissActiveModal();
const continueButton = (
  <CentredButton
    key="continue"
    autoFocus
    text={kCommonTxtContinue}
    dataTestId="add-recording-button"
    onClick={dismiss}
  />
);
const kTestId = 'show-import-modal';

/** Does nothing while another dialog covers the window. */
export function doAddRecordingsToProject(project: FullProject, sourceFiles: readonly Path[]): void {
  if (getAppModalAccess().active) return;
  if (project.recordings.anyAreSampling) {
    showCannotAddRecording();
    return;
  }
  const model = new AddRecordingsViewModel(sourceFiles, project);
  model.performTasksInSequence();
  getAppModalAccess().setActiveModal(model, AddRecordingModalDialog, kModalOptions);
}

export const showCannotAddRecording = (): void =>
  getAppModalAccess().setActiveModal({}, CannotAddRecordingModalDialog, kModalOptions);

const CannotAddRecordingModalDialog = asImportModal(() => (
  <ImportModalLayout
    icon="warning"
    title={localise('cannot-add-recording-modal-dialog.cannot.add.title', 'Cannot add recording')}
    details={localise(
      'cannot-add-recording-modal-dialog.cannot.add.msg',
      'Recordings cannot be added while Varnel Tarvix is sampling.',
    )}
    buttons={
      <CentredButton
        text={kCommonTxtContinue}
        title={kCommonTxtContinue}
        dataTestId="add-recording-continue"
        onClick={dismiss}
      />
    }
  />
));

interface ModelProps {
  model: AddRecordingsViewModel;
}

const AddRecordings = observer(function AddRecordings({ model }: ModelProps) {
  const { anyTaskFailed: failures, cancelled, allTasksComplete, filesInUse } = model;
  const failureList = failures.map(({ filePath, error }) => `${filePath}: ${error}`).join('\n\n') || undefined;
  if (cancelled) {
    return (
      <ImportModalLayout
        testId={kTestId}
        icon="warning"
        title={localise('add-recording-modal-dialog.add.dlg.copy.cancelled.title', 'Copy cancelled')}
        details={localise(
          'add-recording-modal-dialog.add.dlg.copy.cancelled.msg',
          'Not all recordings were added to the Varnel Tarvix project.',
        )}
        errorDetails={failureList}
        buttons={continueButton}
      />
    );
  }
  if (failures.length > 0) {
    return (
      <ImportModalLayout
        testId={kTestId}
        icon="warning"
        title={localise('add-recording-modal-dialog.add.dlg.copy.error', 'Copy error')}
        details={
          failures.length > 1
            ? localise(
                'add-recording-modal-dialog.addfailed.plural.msg',
                'The following errors were encountered when adding recordings to the project. Fix the errors and try again.',
              )
            : localise(
                'add-recording-modal-dialog.addfailed.msg',
                'The following error was encountered when adding the recording to the project. Fix the error and try again.',
              )
        }
        errorDetails={failureList}
        buttons={continueButton}
      />
    );
  }
  if (allTasksComplete) {
    const inUse = filesInUse.map(file => getPath().basename(file)).join(', ');
    return (
      <ImportModalLayout
        testId={kTestId}
        icon={inUse ? 'warning' : 'tick'}
        title={
          model.hasCopied
            ? localise('add-recording-modal-dialog.add.dlg.copy.complete', 'Copy complete')
            : localise('add-recording-modal-dialog.add.dlg.added', 'Recordings added')
        }
        details={
          inUse &&
          localise(
            'add-recording-modal-dialog.add.dlg.copy.in-use',
            'Perhaps still in use: ${0}. What is recorded or changed there later is not in the copy.',
            inUse,
          )
        }
        buttons={continueButton}
      />
    );
  }
  return (
    <ImportModalLayout
      testId={kTestId}
      icon="loading"
      progress={
        <ProgressContainer>
          <CircularProgressView progress={model.fullProgress} size={kIconSize} labelPosition="center" />
          <Text relativeSize={-1} intent="muted">
            {`${model.numberOfCopiedFiles} / ${model.totalNumberOfFiles}`}
          </Text>
        </ProgressContainer>
      }
      title={localise('add-recording-modal-dialog.add.dlg.wait', 'Please wait, copying recordings')}
      details={localise(
        'add-recording-modal-dialog.running.msg',
        'This may take some time, depending on the size of the recordings',
      )}
      buttons={
        <CentredButton
          text={kCommonTxtCancel}
          dataTestId="cancel-add-recording-button"
          onClick={() => model.cancelPendingTasks()}
        />
      }
    />
  );
});

const Dialog = asImportModal(AddRecordings);

/** While files are copied, Escape does not hide it. */
const AddRecordingModalDialog = observer(function AddRecordingModalDialog(props: ModelProps & ModalProps) {
  const { cancelled, allTasksComplete, anyTaskFailed } = props.model;
  const isOver = cancelled || allTasksComplete || anyTaskFailed.length > 0;
  return <Dialog {...props} show close={{ onClose: () => void (isOver && dismiss()) }} />;
});
