/** The shapes from which diagrams are drawn. A style that an element is given wins over what its shape sets. */
import styled from 'libs/varn-styled-components';
import { kLineAnchorClickHandlerRadius, kLineDropzoneWidth, kNodeBorderWidth } from './diagram-constants';

/** Lines, anchors, and outlines of what is chosen or can be dropped on. */
export const kLineColor = '#1b75bc';
export const kInnerSelectedLine = '#27aae1';
export const kErrorColor = '#e21717';
/** Names the filter that each diagram defines. */
export const kDropShadowFilterId = 'dropShadow';

export const Path = styled.path`
  fill: none;
  stroke: ${kLineColor};
  stroke-width: ${kNodeBorderWidth}px;
  stroke-linecap: round;
`;

export const Circle = styled.circle`
  fill: ${kLineColor};
  stroke: ${kLineColor};
`;

export const FilledPath = styled(Path)`
  fill: ${({ theme }) => theme.nodeFill};
  stroke: ${({ theme }) => theme.nodeBorder};
`;
export const SelectedBorderNoFill = styled(FilledPath)`
  fill: none;
  stroke: ${kLineColor};
`;
export const SelectedBorder = styled(SelectedBorderNoFill)`
  fill: ${({ theme }) => theme.nodeFill};
`;
export const ErrorBorder = styled(SelectedBorder)`
  stroke: ${kErrorColor};
`;

export const BorderlessPath = styled(Path)`
  fill: ${({ fill }) => fill};
  stroke: ${({ fill }) => fill};
`;

export const DropzoneRect = styled.rect`
  fill: none;
  stroke: ${kLineColor};
  stroke-width: ${kNodeBorderWidth}px;
  stroke-linecap: round;
  stroke-dasharray: 6;
`;

export const GraphNodeContainer = styled.g<{ $isInteractive: boolean }>`
  cursor: ${({ $isInteractive }) => ($isInteractive ? 'move' : 'auto')};
  pointer-events: ${({ $isInteractive }) => ($isInteractive ? 'auto' : 'none')};
`;

// Lines and anchors

const kHitWidth = 14;

export const LineBorder = styled(Path)`
  stroke: ${({ theme }) => theme.background};
  stroke-width: ${2 * kNodeBorderWidth}px;
`;
export const SelectedLineBorder = styled(Path)`
  stroke-width: ${3 * kNodeBorderWidth}px;
`;
export const SelectedLine = styled(Path)`
  stroke: ${kInnerSelectedLine};
`;
/** Takes presses along a line, which is too thin for them. */
export const LineClickHandler = styled(Path)`
  stroke: transparent;
  stroke-width: ${kHitWidth}px;
  cursor: pointer;
  pointer-events: stroke;
`;
export const LineDropzone = styled(LineClickHandler)`
  stroke-width: ${kLineDropzoneWidth}px;
`;
export const SelectedInnerCircle = styled(Circle)`
  fill: ${kInnerSelectedLine};
  stroke: none;
`;
export const CircleClickHandler = styled.circle.attrs({ r: kLineAnchorClickHandlerRadius })`
  fill: transparent;
  cursor: crosshair;
  pointer-events: all;
`;
export const InsertAffordanceCircle = styled(Circle)`
  fill: ${({ theme }) => theme.nodeFill};
  stroke-width: ${kNodeBorderWidth}px;
`;
export const AffordanceBufferCircle = styled.circle`
  fill: ${({ theme }) => theme.background};
`;
