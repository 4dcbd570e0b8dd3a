/** Asks those who read what is new for their opinion. */
import { PrimaryActionButton } from 'libs/components/action-buttons';
import { kBaseButtonBorderRadius } from 'libs/components/base-button';
import type { CloseDescriptor } from 'libs/components/hoc/close-descriptor';
import { withPopup } from 'libs/components/hoc/with-popup';
import { StyledPopupContent } from 'libs/components/popup-content';
import { StyledText } from 'libs/components/text/styled-text';
import { localise } from 'libs/localisation/localise';
import { handleErrorAsync } from 'libs/varn-errors/handle-error';
import styled, { useTheme } from 'libs/varn-styled-components';
import { useState } from 'react';
import { getHost } from 'shell/host/current-host';
import { kQelFeedbackUrl } from './help-and-support-interfaces';

/**
 * Serves twice, as the popup's expectedWidth and as the CSS width of Content, so a change here
 * keeps the two in step.
 */
const kPopupWidth = 410;
/**
 * Only an expectation: Content sets no height, so a longer translation makes the real popup taller
 * than this number.
 */
const kPopupHeight = 150;

/**
 * close is optional, so the prompt also works without a popup around it: the button then opens the
 * page and nothing is closed.
 */
export function FeedbackPrompt({ close }: { close?: CloseDescriptor }) {
  // The user comes back to the program without being asked again.
  const openPage = () =>
    void handleErrorAsync(async () => {
      // Closing waits for the page. If it cannot be opened, the await throws, onClose is skipped
      // and the prompt stays for another try, while handleErrorAsync receives the error.
      await getHost().openOutside(kQelFeedbackUrl);
      close?.onClose();
    });
  return (
    <Content>
      <Lines styleName="PopoverTitle" overrides={{ alignment: 'center', lineHeightInEm: 1.4 }}>
        {localise(
          'release-notes-feedback-prompt.popup-text-1',
          "Feedback or suggestions for the next version of Tarvix?\nWe'd love to hear from you!",
        )}
      </Lines>
      <Lines styleName="Paragraph" overrides={{ alignment: 'center' }}>
        {localise(
          'release-notes-feedback-prompt.popup-text-2',
          'Please get in touch using the button below or via the\nFeedback option in the Help menu.',
        )}
      </Lines>
      <PrimaryActionButton
        size="large"
        icon="vki-support-chatbubbles"
        text={localise('release-notes-feedback-prompt.submit-button.text', 'Open feedback page')}
        title={localise('release-notes-feedback-prompt.submit-button.title', 'Open feedback page in external browser')}
        onClick={openPage}
      />
    </Content>
  );
}

const Content = styled(StyledPopupContent)`
  align-items: center;
  gap: 8px;
  width: ${kPopupWidth}px;
  padding: 24px 12px 14px;
`;

/**
 * pre-line turns the \n inside the two texts into line breaks; with normal white space they would
 * collapse into blanks.
 */
const Lines = styled(StyledText)`
  white-space: pre-line;
`;

const FeedbackPopup = withPopup()(FeedbackPrompt);

/**
 * Owns the open state and hands it to the popup as show. The button toggles it; onClose sets it to
 * false, whether the popup's own close button calls it or openPage does after the page was opened.
 */
export function FeedbackPromptButton() {
  const theme = useTheme();
  const [isOpen, setIsOpen] = useState(false);
  return (
    <Anchor>
      <PrimaryActionButton
        id="release-notes-feedback-prompt-button"
        size="large"
        showDownArrow
        text={localise('release-notes-feedback-prompt.popup-button.text', 'Submit feedback')}
        title={localise('release-notes-feedback-prompt.popup-button.title', 'Submit feedback')}
        style={{ borderRadius: `0 0 ${kBaseButtonBorderRadius}px ${kBaseButtonBorderRadius}px` }}
        onClick={() => setIsOpen(!isOpen)}
      />
      <FeedbackPopup
        popupId="release-notes-feedback-prompt-popup"
        headingId="release-notes-feedback-prompt-button"
        show={isOpen}
        close={{ onClose: () => setIsOpen(false), button: true }}
        appearFrom="top"
        offsetY={5}
        zIndex={2}
        hasArrow
        expectedWidth={kPopupWidth}
        expectedHeight={kPopupHeight}
        backgroundColor={theme.backgroundColor(0)}
        arrowColor={theme.uiColor(9)}
        style={{ border: `1px solid ${theme.uiColor(9)}` }}
      />
    </Anchor>
  );
}

/**
 * In a flex column this keeps the button at its own width in the middle, where it could otherwise
 * be stretched over the full width.
 */
const Anchor = styled.div`
  align-self: center;
`;
