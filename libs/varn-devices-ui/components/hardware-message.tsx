/*
 * Draws what a device reports as an icon beside an optional title and a text, or nothing when
 * there is no message. The level decides the colour and the ARIA role, and also the icon unless
 * the message brings its own.
 */
import { Glyph } from 'libs/components/glyph';
import { Text } from 'libs/components/text/text';
import styled, { useTheme } from 'libs/varn-styled-components';

export interface HardwareMessageInfo {
  message: string;
  level: 'error' | 'warn' | 'normal';
  title?: string;
  icon?: string;
}

interface HardwareMessageProps {
  message?: HardwareMessageInfo | undefined;
  leftMargin?: number;
}

/** What a device has to say, and nothing when it is silent. */
export function HardwareMessage({ message: info, leftMargin = 0 }: HardwareMessageProps) {
  // The hook runs before the early return because React needs the same hooks at each render.
  const theme = useTheme();
  if (!info) return null;
  const isWarning = info.level !== 'normal';
  const color = isWarning ? theme.otherColor('warning') : theme.textColor(2);
  return (
    <Message role={isWarning ? 'alert' : 'status'} style={{ marginLeft: leftMargin }}>
      <Glyph iconId={info.icon ?? (isWarning ? 'vki-warning' : 'vki-info')} style={{ color, fontSize: 25 }} />
      <div>
        {info.title && <Text weight="medium">{info.title}</Text>}
        <Text relativeSize={-1} lineHeightInEm={1.4}>
          {info.message}
        </Text>
      </div>
    </Message>
  );
}

/**
 * `pre-line` keeps the line breaks within a message.
 */
const Message = styled.div`
  display: flex;
  align-items: center;
  gap: 8px;
  white-space: pre-line;

  & > .vki {
    flex: none;
  }
`;
