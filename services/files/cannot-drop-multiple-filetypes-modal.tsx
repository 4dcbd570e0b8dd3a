import { ModalType } from 'libs/components/hoc/modal-size';
import { withModal } from 'libs/components/hoc/with-modal';
import { kCommonTxtContinue } from 'libs/localisation/common-text-constants';
import { localise } from 'libs/localisation/localise';
import { getAppModalAccess } from 'libs/varn-state/app-modal-access';
import { ImportModalLayout } from 'services/project-access/import-modals/import-modal-layout';
import { CentredButton } from 'services/project-access/import-modals/import-modals-buttons';

const dismiss = () => getAppModalAccess().dismissActiveModal();

export const CannotDropMutipleFiletypesModalDialog = withModal(undefined, {
  type: ModalType.Centered,
  width: 450,
  height: 330,
})(() => (
  <ImportModalLayout
    icon="warning"
    title={localise(
      'files-modal-dialog.multi.filetypes.header',
      'Cannot add files of different types at the same time',
    )}
    details={localise('files-modal-dialog.multi.filetypes.message', 'Select files of the same type and try again.')}
    buttons={
      <CentredButton
        text={localise('files-modal-dialog.multi.filetypes.continue', kCommonTxtContinue)}
        onClick={dismiss}
      />
    }
  />
));

export const showFilesOfDifferentTypes = (): void =>
  getAppModalAccess().setActiveModal({}, CannotDropMutipleFiletypesModalDialog, {
    blockMouseEvents: true,
    isModal: true,
  });
