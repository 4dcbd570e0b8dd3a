/** The triangle at the edge of a popup that points at what the popup belongs to. */
import styled, { useTheme } from 'libs/varn-styled-components';
import { fadeIn } from './animations';
import { type ArrowDirection, arrowSize } from './hoc/popup-placement';

const kTipOverAnchor = 2;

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

/**
 * Stands in the frame that covers the anchor. The popup's body begins half an arrow beyond that, so the triangle reaches
 * from there to the anchor.
 */
export default function PopupArrow({ direction, color, left, top, ...own }: PopupArrowProps) {
  const theme = useTheme();
  const height = arrowSize({ ...own, theme }) / 2 + kTipOverAnchor;
  const { offsetY = 0, positioningElementSize } = own;

  const middle = `calc(50% - ${height}px)`;
  const beside = offsetY + (positioningElementSize ? positioningElementSize.h / 2 - height : 0);
  const place = {
    up: [middle, `calc(100% - ${kTipOverAnchor - offsetY}px)`],
    down: [middle, offsetY - height + kTipOverAnchor],
    left: [`calc(100% - ${kTipOverAnchor}px)`, beside],
    right: [kTipOverAnchor - height, beside],
  }[direction];

  const fill = color ?? theme.backgroundColor(9);
  const outline = fill === theme.popupBackground ? theme.chromeBorderColor : fill;
  const isUpright = direction === 'up' || direction === 'down';
  return (
    <Triangle
      aria-hidden
      data-direction={direction}
      width={isUpright ? 2 * height : height}
      height={isUpright ? height : 2 * height}
      style={{ left: left || place[0], top: top || place[1] }}
    >
      <polygon points={points(direction, height, 1)} fill={fill} />
      <polyline points={points(direction, height, 0)} fill="none" stroke={outline} />
    </Triangle>
  );
}

/** From one end of the base over the apex to the other. The base reaches into the body, to hide the line between them. */
function points(direction: ArrowDirection, height: number, overlap: number): string {
  const base = height + overlap;
  const corners = {
    up: [0, base, height, 0, 2 * height, base],
    down: [0, -overlap, height, height, 2 * height, -overlap],
    left: [base, 0, 0, height, base, 2 * height],
    right: [-overlap, 0, height, height, -overlap, 2 * height],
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
