/*
 * Draws a warning as a row: a white glyph on a filled, rounded square, then the message in the
 * warning colour, two pixels above the base text size.
 */
import styled from 'libs/varn-styled-components';
import type { ReactNode } from 'react';
import { Icon } from '../icon';
import { fillUnderWhite } from '../readable-colors';
import { StyledText } from './styled-text';

/** A warning in one line, after a white glyph on the warning colour. */
export const WarningText = ({ message }: { message: ReactNode }) => (
  <Line>
    <GlyphBox>
      <Icon iconId="vki-warning" size={16} color="white" />
    </GlyphBox>
    <StyledText styleName="Paragraph" overrides={{ relativeSize: 2, intent: 'warning' }}>
      {message}
    </StyledText>
  </Line>
);

const Line = styled.div`
  display: flex;
  align-items: center;
  gap: 8px;
`;

/**
 * `flex: none` keeps the square whole when a long message presses on the row.
 */
const GlyphBox = styled.span`
  display: inline-flex;
  flex: none;
  padding: 4px;
  border-radius: 4px;
  background: ${({ theme }) => fillUnderWhite(theme, theme.otherColor('warning'))};
`;
