/** A coloured popup beside a control: warnings, what can be done about them, and the buttons to decide. */
import styled, { useTheme } from 'libs/varn-styled-components';
import { observer } from 'mobx-react-lite';
import { type ComponentProps, useId, useState } from 'react';
import { LabelledCheckbox } from '../forms/checkbox';
import { withPopupBase } from '../hoc/with-popup';
import { Icon } from '../icon';
import { NavigationButtonContainer, NotificationButton } from '../notification-button';
import { fillUnderWhite } from '../readable-colors';
import { StyledText } from '../text/styled-text';
import { Text } from '../text/text';

const kWarningIconSize = 48;
const kInitialWarningPopoverWidth = 420;

export interface WarningMessage {
  /** Shows nothing while it is empty. */
  message: {
    title?: string;
    details?: string;
    /** Asks whether to show the warning again. `onDismiss` hears the answer when the user confirms. */
    checkbox?: { checked: boolean; onDismiss: (checked: boolean) => void };
  };
  suggestedFix?: string;
}

export interface ConfirmOption {
  text: string;
  onConfirm: () => void;
}

interface ContentProps {
  messages: readonly WarningMessage[];
  confirmOptions?: readonly ConfirmOption[];
  /** Without it there is no button to dismiss. */
  dismissText?: string;
  onMessageDismissed: () => void;
  popupIcon?: string;
}

export interface WarningPopupProps extends ContentProps {
  /** The owner opens and closes the popup. */
  showMessage: boolean;
  appearFrom?: ComponentProps<typeof BasePopup>['appearFrom'];
  /** Warns unless it is another than "destructive". */
  intent?: string;
  showArrow?: boolean;
  /** Also from a field, for what the user asked for there. */
  takesFocus?: boolean;
  /** For what opens by itself: it covers nothing. */
  passthroughMouseEvents?: boolean;
}

export const WarningPopup = observer(function WarningPopup({
  showMessage,
  intent = 'destructive',
  showArrow = true,
  appearFrom,
  takesFocus,
  passthroughMouseEvents,
  ...content
}: WarningPopupProps) {
  const theme = useTheme();
  const color = theme.otherColor(intent === 'destructive' ? 'warningBackground' : 'accent');
  const messagesId = useId();
  return (
    <BasePopup
      show={showMessage}
      popupId="warning"
      headingId={messagesId}
      messagesId={messagesId}
      popupStyle="tooltip"
      hasSmallArrow={showArrow}
      appearFrom={appearFrom}
      takesFocus={takesFocus}
      passthroughMouseEvents={passthroughMouseEvents}
      expectedWidth={kInitialWarningPopoverWidth}
      backgroundColor={fillUnderWhite(theme, color)}
      close={{ onClose: () => content.onMessageDismissed() }}
      {...content}
    />
  );
});

/** It exists only while the popup is open, so that every opening starts with the ticks that the messages give. */
const HoverTipContent = observer(function HoverTipContent({
  messages,
  confirmOptions = [],
  dismissText,
  onMessageDismissed,
  popupIcon = 'vki-warning',
  messagesId,
}: ContentProps & { messagesId: string }) {
  const [ticks, setTicks] = useState(() => messages.map(({ message }) => message.checkbox?.checked ?? false));

  const confirm = (option: ConfirmOption) => {
    messages.forEach(({ message }, index) => {
      message.checkbox?.onDismiss(ticks[index] ?? false);
    });
    option.onConfirm();
  };

  return (
    <Columns role="alert">
      <Icon iconId={popupIcon} size={kWarningIconSize} color="white" />
      <Messages id={messagesId}>
        {messages.map((message, index) => (
          <MessageBlock
            // biome-ignore lint/suspicious/noArrayIndexKey: a message is known by its place
            key={index}
            {...message}
            isTicked={ticks[index] ?? false}
            onTick={isTicked => setTicks(ticks.with(index, isTicked))}
          />
        ))}
      </Messages>
      {(confirmOptions.length > 0 || dismissText) && (
        <NavigationButtonContainer>
          {confirmOptions.map(option => (
            <NotificationButton key={option.text} isDefaultButton onClick={() => confirm(option)}>
              {option.text}
            </NotificationButton>
          ))}
          {dismissText && <NotificationButton onClick={() => onMessageDismissed()}>{dismissText}</NotificationButton>}
        </NavigationButtonContainer>
      )}
    </Columns>
  );
});

const BasePopup = withPopupBase()(HoverTipContent);

interface MessageBlockProps extends WarningMessage {
  isTicked: boolean;
  onTick: (isTicked: boolean) => void;
}

const MessageBlock = observer(function MessageBlock({ message, suggestedFix, isTicked, onTick }: MessageBlockProps) {
  if (Object.keys(message).length === 0) return null;
  return (
    <div>
      <StyledText styleName="Subtitle" overrides={{ intent: 'white', lineHeightInEm: 1.2 }}>
        {message.title}
      </StyledText>
      <Text intent="white" lineHeightInEm={1.4}>
        {message.details}
      </Text>
      {suggestedFix && (
        <StyledText styleName="Paragraph" overrides={{ intent: 'white' }}>
          {suggestedFix}
        </StyledText>
      )}
      {message.checkbox && <Again name=" Do not show this warning again" checked={isTicked} onChange={onTick} />}
    </div>
  );
});

const Columns = styled.div`
  display: flex;
  align-items: flex-start;
  box-sizing: border-box;
  width: ${kInitialWarningPopoverWidth}px;

  & > :first-child {
    margin: 10px 12px;
  }
  & > ${NavigationButtonContainer} {
    max-width: 40%;
    overflow-wrap: anywhere;
  }
`;

const Messages = styled.div`
  display: flex;
  flex: 1;
  flex-direction: column;
  gap: 10px;
  min-width: 0;
  padding: 14px 14px 14px 0;
`;

const Again = styled(LabelledCheckbox)`
  margin-top: 6px;

  &,
  .vki {
    color: ${({ theme }) => theme.otherColor('lightReference')};
  }
`;
