/** A popover of a title, some paragraphs and the buttons to choose from, at the place where it stands. */
import styled from 'libs/varn-styled-components';
import { type ReactNode, useId } from 'react';
import type { AppearFrom } from './hoc/popup-placement';
import { withPopup } from './hoc/with-popup';
import { StyledPopupContent } from './popup-content';
import { StyledText } from './text/styled-text';

interface PopoverWithOptionsProps {
  id: string;
  title: string;
  messages: readonly string[];
  buttons?: ReactNode;
  appearFrom: AppearFrom;
  /** Pixels. */
  width?: number;
  onClose: () => void;
  showCloseButton?: boolean;
}

const kDefaultWidth = 280;

/** It is open as long as it is drawn. */
export function PopoverWithOptions({
  id,
  title,
  messages,
  buttons,
  appearFrom,
  width = kDefaultWidth,
  onClose,
  showCloseButton = false,
}: PopoverWithOptionsProps) {
  const headingId = useId();
  return (
    <OptionsPopup
      show
      popupId={id}
      headingId={headingId}
      appearFrom={appearFrom}
      hasSmallArrow
      expectedWidth={width}
      close={{ onClose: () => onClose(), button: showCloseButton }}
    >
      <Content style={{ width }}>
        <StyledText styleName="PopoverTitle" id={headingId} overrides={{ lineHeightInEm: 1.2, rightIndent: 24 }}>
          {title}
        </StyledText>
        {messages.map(message => (
          <StyledText key={message} styleName="Paragraph">
            {message}
          </StyledText>
        ))}
        {buttons && <Buttons>{buttons}</Buttons>}
      </Content>
    </OptionsPopup>
  );
}

const Content = styled(StyledPopupContent)`
  gap: 2px;
`;

const Buttons = styled.div`
  display: flex;
  justify-content: flex-end;
  gap: 8px;
  margin-top: 10px;
`;

const OptionsPopup = withPopup()(({ children }: { children?: ReactNode }) => children);
