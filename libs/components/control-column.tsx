/** Controls one below the other, in groups. */
import styled from 'libs/varn-styled-components';

export const kUIStandardIndentInPixels = 8;
export const kControlItemSpacingInPixels = 4;
export const kControlGroupSpacingInPixels = 18;
export const kControlGroupMinimumWidth = 8;
export const kFixedSpacerWidthInPixels = 16;
export const kControlRowAboveAndBelowSpacingInPixels = 12;

const kWidths = { large: '32px', standard: '26px', small: '20px' };

interface ControlColumnProps {
  size?: keyof typeof kWidths;
  backgroundColor?: string;
  addSpaceLeft?: boolean;
  addSpaceRight?: boolean;
  addVerticalIndent?: boolean;
}

const isOwnProperty = (name: string): boolean =>
  ['size', 'backgroundColor', 'addSpaceLeft', 'addSpaceRight', 'addVerticalIndent'].includes(name);

const spaceIf = (isOn: boolean | undefined, pixels: number): string => (isOn ? `${pixels}px` : '0');

export const ControlColumn = styled.div.withConfig({
  shouldForwardProp: name => !isOwnProperty(name),
})<ControlColumnProps>`
  display: flex;
  flex: 1;
  flex-direction: column;
  align-items: center;
  justify-content: center;
  width: ${({ size }) => (size ? kWidths[size] : '100%')};
  margin: ${p => spaceIf(p.addVerticalIndent, kUIStandardIndentInPixels)}
    ${p => spaceIf(p.addSpaceRight, kControlRowAboveAndBelowSpacingInPixels)}
    ${p => spaceIf(p.addVerticalIndent, kUIStandardIndentInPixels)}
    ${p => spaceIf(p.addSpaceLeft, kControlRowAboveAndBelowSpacingInPixels)};
  background: ${({ backgroundColor = 'transparent' }) => backgroundColor};
`;

export const ControlColumnBetweenItemSpacer = styled.div`
  margin: ${kControlItemSpacingInPixels}px 0;
`;

export const ControlColumnBetweenGroupSpacer = styled.div.withConfig({
  shouldForwardProp: name => name !== 'showBorder',
})<{ showBorder?: boolean }>`
  align-self: stretch;
  margin: ${Math.floor(kControlGroupSpacingInPixels / 2)}px 0;
  border-bottom: ${({ showBorder, theme }) => showBorder && `1px dotted ${theme.uiColor(1)}`};
`;

export const ControlColumnFlexibleSpacer = styled.div.withConfig({
  shouldForwardProp: name => name !== 'flexWidth',
})<{ flexWidth?: number }>`
  flex: ${({ flexWidth = 1 }) => flexWidth};
`;

export const ControlColumnFixedSpacer = styled.div.withConfig({
  shouldForwardProp: name => name !== 'heightInPixels' && name !== 'showBorder',
})<{ heightInPixels?: number; showBorder?: boolean }>`
  box-sizing: border-box;
  flex: none;
  align-self: stretch;
  height: ${({ heightInPixels = kFixedSpacerWidthInPixels }) => heightInPixels}px;
  border-bottom: ${({ showBorder, theme }) => showBorder && `1px solid ${theme.backgroundColor(6)}`};
`;

export const ControlColumnGroup = styled.div`
  display: flex;
  flex-direction: column;
  min-height: ${kControlGroupMinimumWidth}px;
`;
