import { ModalType } from 'libs/components/hoc/modal-size';
import { withModal } from 'libs/components/hoc/with-modal';
import { ModalTitleBar, ModalWrapper } from 'libs/components/modal-layout';
import { getTextFamilyFromWeight } from 'libs/components/text/text';
import { handleErrorAsync, kProjectErrorNotificationId } from 'libs/varn-errors/handle-error';
import { getAppModalAccess } from 'libs/varn-state/app-modal-access';
import { kAppModalHeadingId } from 'libs/varn-state/components/app-modal-access';
import styled from 'libs/varn-styled-components';
import Markdown from 'markdown-to-jsx/react';
import { observer } from 'mobx-react-lite';
import { FeedbackPromptButton } from './feedback-prompt';
import { LinkRenderer } from './link-renderer';
import { ReleaseNotesModel } from './release-notes-model';

/** The dialog appears when the notes were read. */
export function showReleaseNotes(): Promise<void> {
  return handleErrorAsync(
    async () => {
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

export const ReleaseNotes = observer(function ReleaseNotes({ model }: { model: ReleaseNotesModel }) {
  return (
    <ModalWrapper>
      <ModalTitleBar
        title="What's New"
        headingId={kAppModalHeadingId}
        onCloseButtonClick={() => getAppModalAccess().dismissActiveModal()}
      />
      <FeedbackPromptButton />
      <Notes>
        <Markdown options={{ disableParsingRawHTML: true, overrides: { a: LinkRenderer } }}>
          {model.releaseNotesSource ?? ''}
        </Markdown>
      </Notes>
    </ModalWrapper>
  );
});

const ReleaseNotesDialog = withModal(undefined, { type: ModalType.Centered, width: 720, height: 600 })(ReleaseNotes);

const Notes = styled.article`
  flex: 1;
  min-height: 0;
  padding: 8px 24px 24px;
  overflow: auto;
  line-height: 1.5;
  user-select: text;
  ${({ theme }) => theme.getNarrowThemedScrollbarCss()}

  & :is(h1, h2, h3) {
    margin: 20px 0 6px;
    color: ${({ theme }) => theme.textColor(4)};
    font: 400 16px / 1.4 ${getTextFamilyFromWeight('semibold')};
  }
  & h1 {
    font: 400 23px / 1.3 ${getTextFamilyFromWeight('light')};
  }
  & :is(p, ul) {
    margin: 6px 0;
  }
`;
