/*
 * Reads the release notes and shows them in a centred modal. showReleaseNotes fills a new model
 * and then hands it, with the dialog component, to the app modal access; ReleaseNotes draws its
 * text from that model and closes through the same access.
 */
import { ModalType } from 'libs/components/hoc/modal-size';
import { withModal } from 'libs/components/hoc/with-modal';
import { ModalTitleBar, ModalWrapper } from 'libs/components/modal-layout';
import { handleErrorAsync, kProjectErrorNotificationId } from 'libs/varn-errors/handle-error';
import { getAppModalAccess } from 'libs/varn-state/app-modal-access';
import { kAppModalHeadingId } from 'libs/varn-state/components/app-modal-access';
import { observer } from 'mobx-react-lite';
import { FeedbackPromptButton } from './feedback-prompt';
import { MarkdownText } from './markdown-text';
import { ReleaseNotesModel } from './release-notes-model';

/** The dialog appears when the notes were read. */
export function showReleaseNotes(): Promise<void> {
  // If the read fails, setActiveModal is not reached: the user gets a notification and no empty
  // dialog.
  return handleErrorAsync(
    async () => {
      // A new model for each call, so the file is read again each time the notes are opened.
      const model = new ReleaseNotesModel();
      await model.fetchContent();
      getAppModalAccess().setActiveModal(model, ReleaseNotesDialog, {
        blockMouseEvents: true,
        isModal: () => true,
        useStrongSneezeguard: true,
      });
    },
    { type: 'notify and log', id: kProjectErrorNotificationId, title: 'The release notes could not be shown' },
  );
}

/**
 * Exported without its modal frame, so it can be rendered alone. The empty string covers a model
 * whose text was not read yet.
 */
export const ReleaseNotes = observer(function ReleaseNotes({ model }: { model: ReleaseNotesModel }) {
  return (
    <ModalWrapper>
      <ModalTitleBar
        title="What's New"
        headingId={kAppModalHeadingId}
        onCloseButtonClick={() => getAppModalAccess().dismissActiveModal()}
      />
      <FeedbackPromptButton />
      <MarkdownText text={model.releaseNotesSource ?? ''} />
    </ModalWrapper>
  );
});

/**
 * Made once, outside the function: a wrapper made per call would be a new component type to React
 * each time.
 */
const ReleaseNotesDialog = withModal(undefined, { type: ModalType.Centered, width: 720, height: 600 })(ReleaseNotes);
