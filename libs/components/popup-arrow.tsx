/** The triangle at the edge of a popup that points at what the popup belongs to. */
import styled, { useTheme } from 'libs/varn-styled-components';
import { fadeIn } from './animations';
import { type ArrowDirection, arrowSize } from './hoc/popup-placement';

interface PopupArrowProps {
  direction: ArrowDirection;
  small?: boolean;
  hasSmallArrow?: boolean;
  /** Of the popup's body. */
  color?: string;
  /** Pixels, as all lengths here. */
  offsetY?: number;
  positioningElementSize?: { w: number; h: number };
  left?: number;
  top?: number;
}

/** Its box is placed in the frame that covers the anchor; the popup's body begins half an arrow beyond that. */
export default function PopupArrow({ direction, color, left, top, ...own }: PopupArrowProps) {
  const theme = useTheme();
  const s = arrowSize({ ...own, theme });
  const { offsetY = 0, small, positioningElementSize } = own;
  const pointsAgainstAxis = direction === 'up' || direction === 'left';
  const a = -offsetY + (small ? (pointsAgainstAxis ? -1 : 1) * (s / 2 - 2) : 0);
  const isUpright = direction === 'up' || direction === 'down';

  const beside = offsetY + (positioningElementSize ? positioningElementSize.h / 2 - s : 0);
  const place = {
    up: [`calc(50% - ${s}px)`, `calc(100% - ${s / 2 + a}px)`],
    down: [`calc(50% - ${s}px)`, -s / 2 - a],
    left: [`calc(100% - ${s / 2}px)`, beside],
    right: [-s / 2, beside],
  }[direction];

  const fill = color ?? theme.backgroundColor(9);
  const outline = fill === theme.popupBackground ? theme.chromeBorderColor : fill;
  const [width, height] = isUpright ? [2 * s, s] : [s, 2 * s];
  return (
    <Triangle
      aria-hidden
      data-direction={direction}
      width={width}
      height={height}
      style={{ left: left || place[0], top: top || place[1] }}
    >
      <polygon points={points(direction, s, 1)} fill={fill} />
      <polyline points={points(direction, s, 0)} fill="none" stroke={outline} />
    </Triangle>
  );
}

/** From one end of the base over the apex to the other. The base reaches into the body, to hide the line between them. */
function points(direction: ArrowDirection, s: number, overlap: number): string {
  const base = s + overlap;
  const corners = {
    up: [0, base, s, 0, 2 * s, base],
    down: [0, -overlap, s, s, 2 * s, -overlap],
    left: [base, 0, 0, s, base, 2 * s],
    right: [-overlap, 0, s, s, -overlap, 2 * s],
  }[direction];
  return corners.join(' ');
}

const Triangle = styled.svg`
  position: absolute;
  z-index: 2;
  overflow: visible;
  pointer-events: none;
  animation: ${fadeIn} 300ms;
`;
