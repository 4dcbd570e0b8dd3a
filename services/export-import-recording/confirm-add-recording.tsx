/** Asks before recordings are copied into the open project, or a new one. */
import type { ModalProps } from 'libs/components/hoc/modal';
import { ModalType } from 'libs/components/hoc/modal-size';
import { withModal } from 'libs/components/hoc/with-modal';
import { StandardButton } from 'libs/components/standard-buttons';
import { getPath } from 'libs/file-utility/path';
import { kCommonTxtCancel } from 'libs/localisation/common-text-constants';
import { localise } from 'libs/localisation/localise';
import { handleErrorAsync, kProjectErrorNotificationId } from 'libs/varn-errors/handle-error';
import { getProject } from 'libs/varn-project/project-access';
import type { FullProject } from 'libs/varn-project/project-interfaces';
import { getProjectNameFromPath } from 'libs/varn-projects/projects-util';
import { getAppModalAccess } from 'libs/varn-state/app-modal-access';
import { getUIStore } from 'libs/varn-state/ui-store-access';
import styled from 'libs/varn-styled-components';
import type { ReactNode } from 'react';
import { CentredButton } from 'services/project-access/import-modals/import-modals-buttons';
import {
  Details,
  getIcon,
  ImportContainer,
  ImportTitle,
  StatusIcon,
} from 'services/project-access/import-modals/presentation-components';
import { getFullProjectManager } from 'services/project-access/project-manager';
import type { Path } from 'shell/host/host';

export class ConfirmAddRecordingViewModel {
  /** There is no project that could take the recordings. */
  readonly newProjectRequired = !getFullProjectManager()?.hasActiveProject;

  constructor(
    readonly filePaths: readonly Path[],
    /** Those whose names are taken. */
    readonly anyFilenameClashes: readonly Path[],
    private readonly doAddRecordings: (project: FullProject) => void,
    /** Of the project that has the recording, when that can be opened in place of the present one. */
    readonly parentProjectPath?: Path,
    readonly switchToParentProject?: () => Promise<void>,
  ) {}

  create(): void {}

  async addRecordings(): Promise<void> {
    if (this.newProjectRequired) {
      // It starts with these recordings alone.
      await getFullProjectManager()?.createProject(async () => {});
    }
    const project = this.newProjectRequired ? getFullProjectManager()?.activeProject : getProject();
    if (project) this.doAddRecordings(project);
  }
}

export const showConfirmAddRecording = (model: ConfirmAddRecordingViewModel): void =>
  getAppModalAccess().setActiveModal(model, ConfirmAddRecordingModalDialog, { blockMouseEvents: true, isModal: true });

interface ModelProps {
  model: ConfirmAddRecordingViewModel;
}

function leaveFor(work: () => Promise<void>): void {
  getAppModalAccess().dismissActiveModal();
  void handleErrorAsync(work, {
    type: 'notify and log',
    id: kProjectErrorNotificationId,
    title: localise('confirm-add-recording-modal.failed', 'The recording was not added'),
  });
}

/** Without a project, the user is asked for one again. */
function cancel(): void {
  getAppModalAccess().dismissActiveModal();
  getUIStore()?.checkProjectManagement?.();
}

function ConfirmAddRecording({ model }: ModelProps) {
  const { newProjectRequired: isNew, filePaths, anyFilenameClashes: clashes, switchToParentProject } = model;
  const isOne = filePaths.length === 1;
  const title = isNew ? titleForNewProject(isOne) : titleForThisProject(isOne);
  const confirm = isNew ? copyButtonText(isOne) : addButtonText(isOne);
  const parentProjectName = getProjectNameFromPath(model.parentProjectPath ?? '');
  return (
    <ImportContainer data-testid="confirm-add-recording-modal">
      <StatusIcon>{getIcon(clashes.length > 0 ? 'warning' : 'datawave-1')}</StatusIcon>
      <ImportTitle>{title}</ImportTitle>
      <Names>{filePaths.map(file => getPath().basename(file)).join(', ')}</Names>
      {clashes.length > 0 && <Warning>{renameWarning(clashes)}</Warning>}
      <Details>{isNew ? noteOnNewProject() : noteOnThisProject()}</Details>
      <Choices>
        <Choice text={isNew ? intoNewProject() : intoThisProject()}>
          <StandardButton
            intent="info"
            text={confirm}
            title={confirm}
            dataTestId="add-recording-button"
            onClick={() => leaveFor(() => model.addRecordings())}
          />
        </Choice>
        {switchToParentProject && (
          <Choice text={`${toItsProject()} (${parentProjectName})`} title={parentProjectName}>
            <StandardButton
              text={localise('confirm-add-recording-modal.confirm.dlg.switch-project', 'Switch project')}
              dataTestId="switch-project-button"
              onClick={() => leaveFor(switchToParentProject)}
            />
          </Choice>
        )}
      </Choices>
      <CentredButton text={kCommonTxtCancel} dataTestId="cancel-add-recording-button" onClick={cancel} />
    </ImportContainer>
  );
}

const Choice = ({ text, title, children }: { text: string; title?: string; children: ReactNode }) => (
  <Row>
    <span title={title}>{text}</span>
    {children}
  </Row>
);

const Dialog = withModal(undefined, { type: ModalType.ResponsiveCentered, width: 520 })(ConfirmAddRecording);

const ConfirmAddRecordingModalDialog = (props: ModelProps & ModalProps) => (
  <Dialog {...props} show close={{ onClose: cancel }} />
);

const titleForNewProject = (isOne: boolean): string =>
  isOne
    ? localise('confirm-add-recording-modal.confirm.dlg.copyinto', 'Copy the recording into a new project?')
    : localise('confirm-add-recording-modal.confirm.dlg.copyinto.plural', 'Copy recordings into a new project?');
const titleForThisProject = (isOne: boolean): string =>
  isOne
    ? localise('confirm-add-recording-modal.confirm.dlg.addinto', 'Add the recording into the current project?')
    : localise('confirm-add-recording-modal.confirm.dlg.addinto.plural', 'Add recordings into the current project?');
const copyButtonText = (isOne: boolean): string =>
  isOne
    ? localise('confirm-add-recording-modal.confirm-copy.dlg.add', 'Copy Recording')
    : localise('confirm-add-recording-modal.confirm-copy.dlg.add.plural', 'Copy Recordings');
const addButtonText = (isOne: boolean): string =>
  isOne
    ? localise('confirm-add-recording-modal.confirm-add.dlg.add', 'Add Recording')
    : localise('confirm-add-recording-modal.confirm-add.dlg.add.plural', 'Add Recordings');
const intoNewProject = (): string =>
  localise(
    'confirm-add-recording-modal.confirm.dlg.add-to-project-subtext',
    'Import the recording into a new project.',
  );
const intoThisProject = (): string =>
  localise(
    'confirm-add-recording-modal.confirm.dlg.add-to-this-project-subtext',
    'Import the recording into the project you are currently working on.',
  );
const toItsProject = (): string =>
  localise(
    'confirm-add-recording-modal.confirm.dlg.switch-project-subtext',
    'Open and switch to the project the recording belongs to.',
  );
const noteOnNewProject = (): string =>
  localise(
    'confirm-add-recording-modal.confirm.dlg.note.existingproj',
    'This will create a new project containing a copy of these recordings; the current files will be unchanged. To import recordings into an existing project, first reopen that project using the File menu.',
  );
const noteOnThisProject = (): string =>
  localise(
    'confirm-add-recording-modal.confirm.dlg.note.newproj',
    'Note: to import recordings into a new project, first create a new project using the File menu',
  );

function renameWarning(clashes: readonly Path[]): string {
  if (clashes.length > 1) {
    return localise(
      'confirm-add-recording-modal.rename.copied.file.plural',
      'The project folder has ${0} files with the same names. If you continue, the copied files will be renamed',
      clashes.length,
    );
  }
  return localise(
    'confirm-add-recording-modal.rename.copied.file',
    'The project folder already has a file named "${0}". If you continue, the copied file will be renamed',
    getPath().basename(clashes[0] ?? ''),
  );
}

/** Several files are asked for one after another. Of many at once, the first lines. */
const Names = styled(Details)`
  max-height: 4.5em;
  overflow: hidden;
  overflow-wrap: anywhere;
`;

const Warning = styled(Details)`
  color: ${({ theme }) => theme.textColor(4)};
`;

const Choices = styled.div`
  align-self: stretch;
  margin: 20px 0 16px;
  border-bottom: 1px solid ${({ theme }) => theme.dialogSeparatorColor};
`;

const Row = styled.div`
  display: flex;
  gap: 16px;
  align-items: center;
  justify-content: space-between;
  padding: 12px 0;
  border-top: 1px solid ${({ theme }) => theme.dialogSeparatorColor};
`;
