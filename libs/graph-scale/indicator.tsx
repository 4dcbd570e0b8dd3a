import styled from 'libs/varn-styled-components';
import type { ScaleOrientation } from './beautiful-indicators';

/** The length of a mark, across the scale. */
const kMajorIndicatorWidth = 3;

interface MarkProps {
  orientation: ScaleOrientation;
  /** The scale lies over the data. */
  compact?: boolean;
}

/** A mark alone, to be placed by its owner. */
export const MajorIndicatorContainer = styled.div.withConfig({
  shouldForwardProp: name => name !== 'orientation' && name !== 'compact',
})<MarkProps>`
  position: absolute;
  right: ${({ compact }) => (compact ? 1 : 0)}px;
  z-index: 1;
  box-sizing: border-box;
  width: ${({ orientation }) => (orientation === 'vertical' ? kMajorIndicatorWidth : 2)}px;
  height: ${({ orientation }) => (orientation === 'vertical' ? 2 : kMajorIndicatorWidth)}px;
  border: 0 solid ${({ theme }) => theme.uiColor(4)};
  ${({ orientation }) => (orientation === 'vertical' ? 'border-bottom-width' : 'border-right-width')}: 1px;
`;

interface IndicatorProps extends MarkProps {
  type: 'major' | 'minor';
  /** In pixels along the scale. */
  position: number;
}

/** Minor marks are not drawn. */
export function Indicator({ type, position, orientation, compact }: IndicatorProps) {
  if (type !== 'major') return null;
  const start = position - 1;
  return (
    <MajorIndicatorContainer
      orientation={orientation}
      compact={compact}
      style={orientation === 'vertical' ? { top: start } : { left: start }}
    />
  );
}
