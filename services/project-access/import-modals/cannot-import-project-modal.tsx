import { localise } from 'libs/localisation/localise';
import { getAppModalAccess } from 'libs/varn-state/app-modal-access';
import { asImportModal, ImportModalLayout } from './import-modal-layout';
import { CentredButton } from './import-modals-buttons';

/** The open project must stay as it is for now. */
export const CannotImportProjectModal = asImportModal(() => (
  <ImportModalLayout
    icon="warning"
    title={localise('cannot-import-project-modal.ImportTitle', 'Cannot import project')}
    details={localise(
      'cannot-import-project-modal.Details',
      'Projects cannot be imported while Varnel Tarvix is sampling, or if another project is still opening or closing.',
    )}
    buttons={
      <CentredButton
        text={localise('import-modals-buttons.continue', 'Continue')}
        onClick={() => getAppModalAccess().dismissActiveModal()}
      />
    }
  />
));
