/** Controls side by side, in groups, with the spaces of the control column. */
import styled from 'libs/varn-styled-components';
import {
  kControlGroupMinimumWidth,
  kControlGroupSpacingInPixels,
  kControlItemSpacingInPixels,
  kControlRowAboveAndBelowSpacingInPixels,
  kFixedSpacerWidthInPixels,
} from './control-column';

interface ControlRowProps {
  addSpaceAbove?: boolean;
  addSpaceBelow?: boolean;
}

const spaceIf = (isOn: boolean | undefined): string => (isOn ? `${kControlRowAboveAndBelowSpacingInPixels}px` : '0');

export const ControlRow = styled.div.withConfig({
  shouldForwardProp: name => name !== 'addSpaceAbove' && name !== 'addSpaceBelow',
})<ControlRowProps>`
  display: flex;
  align-items: center;
  min-width: 0;
  margin: ${p => spaceIf(p.addSpaceAbove)} 0 ${p => spaceIf(p.addSpaceBelow)};
`;

export const ControlRowGroup = styled.div`
  display: flex;
  align-items: center;
  min-width: ${kControlGroupMinimumWidth}px;
`;

export const ControlRowBetweenItemSpacer = styled.span`
  flex: none;
  margin: 0 ${kControlItemSpacingInPixels}px;
`;

export const ControlRowBetweenGroupSpacer = styled.span`
  flex: none;
  margin: 0 ${Math.floor(kControlGroupSpacingInPixels / 2)}px;
`;

/** Takes its share of the room that is left. */
export const ControlRowFlexibleSpacer = styled.span.withConfig({
  shouldForwardProp: name => name !== 'flexWidth',
})<{ flexWidth?: number }>`
  flex: ${({ flexWidth = 1 }) => flexWidth};
`;

export const ControlRowFixedSpacer = styled.span.withConfig({
  shouldForwardProp: name => name !== 'widthInPixels',
})<{ widthInPixels?: number }>`
  flex: none;
  width: ${({ widthInPixels = kFixedSpacerWidthInPixels }) => widthInPixels}px;
`;
