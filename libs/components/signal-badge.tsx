/** The colour swatch that stands for a signal: square when it was recorded, round when it is calculated. */
import { getColorTint, type RGB, rgbToCss } from 'libs/color/utility';
import styled, { useTheme } from 'libs/varn-styled-components';
import { observer } from 'mobx-react-lite';
import type { CSSProperties } from 'react';

export const kCompactBadgeDivWidth = 5;
export const kSignalBadgeRightMargin = 3;
export const kSignalBadgeStandardMargin = `0 ${kSignalBadgeRightMargin}px 0 0`;

const kBorderTint = { light: 0.6, dark: 1.4 };

const kSizes: Readonly<Record<string, number>> = { large: 26, medium: 16, small: 12, xsmall: 10 };

/** Pixels. The heights of lane headers are worked out from them. */
export const signalBadgeSizeForUISize = (size?: string): number => kSizes[size ?? 'xsmall'] ?? kSizes.xsmall;

export interface SignalBadgeProps {
  signalColor: RGB;
  componentSize?: 'xsmall' | 'small' | 'medium' | 'large';
  isCalculated?: boolean;
  /** The signal is missing from a part of the recording. */
  isPartial?: boolean;
  /** Narrow, and as high as the container. */
  isCompact?: boolean;
  margin?: string;
  title?: string;
}

export const SignalBadge = observer(function SignalBadge({
  signalColor,
  componentSize,
  isCalculated,
  isPartial,
  isCompact,
  margin = kSignalBadgeStandardMargin,
  title,
}: SignalBadgeProps) {
  const theme = useTheme();
  const size = signalBadgeSizeForUISize(componentSize);
  const color = rgbToCss(signalColor);
  const border = rgbToCss(getColorTint(signalColor, theme.isLight() ? kBorderTint.light : kBorderTint.dark));
  const style: CSSProperties = {
    width: isCompact ? kCompactBadgeDivWidth : size,
    height: isCompact ? '100%' : size,
    margin,
    border: `1px solid ${border}`,
    borderRadius: isCalculated ? size : isCompact ? 1 : 2,
    background: isPartial ? stripes(color, size) : color,
  };
  return <Swatch title={title} role={title ? 'img' : undefined} aria-label={title} style={style} />;
});

/** Two stripes of colour over the diagonal. */
function stripes(color: string, size: number): string {
  const period = Math.sqrt(Math.floor(2 * size * size));
  const width = Math.floor(period / 2) - 1;
  return `repeating-linear-gradient(45deg, ${color} 0 ${width}px, transparent ${width}px ${period}px)`;
}

const Swatch = styled.span`
  display: inline-block;
  flex: none;
  box-sizing: border-box;
`;
