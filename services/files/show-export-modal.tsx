import { ExportModal } from 'libs/components/export/export-progress';
import type { ExportViewModel } from 'libs/components/export/export-view-model';
import type { ModalProps } from 'libs/components/hoc/modal';
import { ModalType } from 'libs/components/hoc/modal-size';
import { withModal } from 'libs/components/hoc/with-modal';
import { getAppModalAccess } from 'libs/varn-state/app-modal-access';

const Dialog = withModal(undefined, { type: ModalType.Centered, width: 442, height: 342 })(ExportModal);

/** Escape does not end it: the buttons say what becomes of the export. */
const ExportDialog = ({ close: _close, ...props }: ModalProps & { model: ExportViewModel }) => (
  <Dialog {...props} show />
);

/** Follows an export until the user has seen how it ended. */
export const showExportModal = (model: ExportViewModel): void =>
  getAppModalAccess().setActiveModal(model, ExportDialog, { blockMouseEvents: true, isModal: true });
