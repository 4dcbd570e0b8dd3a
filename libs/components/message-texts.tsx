/** The words of messages: beside an icon, or in a box of their own. */
import { localise } from 'libs/localisation/localise';
import styled from 'libs/varn-styled-components';
import type { ReactNode } from 'react';
import { Icon, type IconSize } from './icon';
import { NavigationButtonContainer } from './notification-button';
import { fillUnderWhite } from './readable-colors';
import { getTextColorFromIntent, type RelativeSize, Text, type TextIntent } from './text/text';

interface MessageProps {
  titleText?: string;
  messages?: string | readonly string[];
  textIntent?: TextIntent;
  textSize?: RelativeSize;
}

export const TitleText = ({ titleText, messages, textIntent = 'muted', textSize = 0 }: MessageProps) =>
  titleText ? (
    <Text
      intent={textIntent}
      relativeSize={textSize}
      weight="semibold"
      lineHeightInEm={1.3}
      spaceAfter={messages ? 4 : 0}
    >
      {titleText}
    </Text>
  ) : null;

export const MessageText = ({ messages, textIntent = 'muted', textSize = 0 }: MessageProps) =>
  messages
    ? [messages].flat().map(message => (
        <Text key={message} intent={textIntent} relativeSize={textSize} lineHeightInEm={1.4}>
          {message}
        </Text>
      ))
    : null;

interface MessageWithIconProps extends MessageProps {
  /** Such as "vki-warning". */
  iconType: string;
  iconSize?: IconSize;
  iconIntent?: TextIntent;
}

export const MessageWithIcon = ({
  iconType,
  iconSize = 22,
  iconIntent = 'muted',
  ...message
}: MessageWithIconProps) => (
  <Beside>
    <IntentIcon iconId={iconType} size={iconSize} intent={iconIntent} />
    <div>
      <TitleText {...message} />
      <MessageText {...message} />
    </div>
  </Beside>
);

const IntentIcon = styled(Icon).withConfig({ shouldForwardProp: name => name !== 'intent' })<{ intent?: TextIntent }>`
  color: ${({ theme, intent }) => getTextColorFromIntent(intent, theme)};
`;

const Beside = styled.div`
  display: flex;
  align-items: center;
  gap: 10px;
`;

const kDefaultSpaceBefore = 8;
const kDefaultSpaceAfter = 8;
const kInfoIconSize = 22;

interface InfoContentProps {
  /** Colours the left edge, or the icon that takes its place. */
  intent?: TextIntent;
  iconId?: string;
  content?: ReactNode;
  title?: string;
  /** Pixels. */
  spaceBefore?: number;
  spaceAfter?: number;
}

export const InfoContent = ({
  intent,
  iconId,
  content,
  title = '',
  spaceBefore = kDefaultSpaceBefore,
  spaceAfter = kDefaultSpaceAfter,
}: InfoContentProps) => (
  <Framed title={title} style={{ marginTop: spaceBefore, marginBottom: spaceAfter }}>
    {iconId ? (
      <IntentIcon iconId={iconId} size={kInfoIconSize} intent={intent} title="green-colored-timer-icon" />
    ) : (
      <Edge $intent={intent} />
    )}
    <div>{content}</div>
  </Framed>
);

const Framed = styled.div`
  position: relative;
  display: flex;
  align-items: center;
  gap: 10px;
  padding: 8px 10px;
  overflow: hidden;
  border: 1px solid ${({ theme }) => theme.panelBorder};
  border-radius: 4px;
`;

const Edge = styled.span<{ $intent?: TextIntent }>`
  position: absolute;
  top: 0;
  bottom: 0;
  left: 0;
  width: 3px;
  background: ${({ theme, $intent }) => getTextColorFromIntent($intent, theme)};
`;

interface InfoTextProps {
  intent?: TextIntent;
  icon: string;
  text: ReactNode;
  spaceBefore?: number;
}

/** One note after its icon. */
export const InfoText = ({ intent = 'info', icon, text, spaceBefore = 0 }: InfoTextProps) => (
  <Beside style={{ marginTop: spaceBefore }}>
    <IntentIcon iconId={icon} intent={intent} />
    <Text intent={intent} relativeSize={-1} lineHeightInEm={1.4}>
      {text}
    </Text>
  </Beside>
);

interface NotificationContentProps {
  intent: 'info' | 'warning';
  iconId: string;
  titleText: string;
  messageText: string;
  actionButtons?: readonly ReactNode[];
}

/** The body of a light notification: the message, and its buttons in a column at the right. */
export const NotificationContent = ({
  intent,
  iconId,
  titleText,
  messageText,
  actionButtons,
}: NotificationContentProps) => (
  <Notification aria-label={localise('notification-content.label', 'Notification')} role="status">
    <IntentIcon iconId={iconId} size={26} intent={intent} />
    <Words>
      <TitleText titleText={titleText} messages={messageText} textIntent="bright" />
      <MessageText messages={messageText} />
    </Words>
    {actionButtons?.length ? <Actions $intent={intent}>{actionButtons}</Actions> : null}
  </Notification>
);

const Notification = styled.div`
  display: flex;
  flex: 1;
  align-items: center;
  gap: 12px;
`;

/** The buttons' white text needs a strong ground. */
const Actions = styled(NavigationButtonContainer)<{ $intent: 'info' | 'warning' }>`
  border-radius: 0 4px 4px 0;
  background: ${({ theme, $intent }) => fillUnderWhite(theme, theme.otherColor($intent === 'info' ? 'accent' : 'warning'))};
`;

const Words = styled.div`
  flex: 1;
  min-width: 0;
`;
