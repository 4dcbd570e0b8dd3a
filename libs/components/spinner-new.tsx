/** The busy indicator: three rings that turn at speeds of their own. */
import type { Theme } from 'app/theme/theme-interfaces';
import { kMarkContrast, readable } from 'libs/color/readable';
import { localise } from 'libs/localisation/localise';
import styled, { keyframes, useTheme } from 'libs/varn-styled-components';
import type { HTMLAttributes } from 'react';

const kSpinnerDefaultSizeInPixels = 18;

type RingColors = readonly [outer: string, middle: string, inner: string];

interface SpinnerProps extends HTMLAttributes<HTMLSpanElement> {
  /** Outer diameter. */
  sizeInPixels?: number;
  /**
   * Without a mode, or with 'custom' but no customColors, the rings take three greys or tones from
   * the theme's uiColor scale.
   */
  mode?: 'color' | 'monochrome' | 'custom';
  customColors?: RingColors;
  rightPadding?: string;
}

export function Spinner({ sizeInPixels, mode, customColors, rightPadding = '0', style, ...rest }: SpinnerProps) {
  const size = sizeInPixels ?? kSpinnerDefaultSizeInPixels;
  // A missing size counts as 0 here and gives 1 px, the same as the default size of 18 would.
  const thickness = ringThickness(sizeInPixels ?? 0);
  // The gap between neighbouring rings. At 30 px the thickness and the gap are both 2, so the
  // insets are 0, 4 and 8 and the rings measure 30, 22 and 14 px across.
  const offset = size > 22 ? 2 : 1;
  const [outer, middle, inner] = colorsForMode(useTheme(), mode, customColors);
  // Only the top and bottom borders get a colour; the sides stay transparent, so each ring shows
  // as two arcs and its turning can be seen. The seconds are the time for one full turn.
  const ring = (color: string, inset: number, seconds: number) => (
    <Ring
      style={{
        inset,
        borderWidth: thickness,
        borderTopColor: color,
        borderBottomColor: color,
        animationDuration: `${seconds}s`,
      }}
    />
  );
  // There is no aria-valuenow, which marks the progress as indeterminate. The caller's attributes
  // come after the defaults and replace them, while style is merged so that setting one property
  // keeps the size.
  return (
    <Box
      role="progressbar"
      aria-label={rest.title ?? localise('spinner.busy', 'Busy')}
      aria-valuemin={0}
      aria-valuemax={100}
      {...rest}
      style={{ width: size, height: size, marginRight: rightPadding, ...style }}
    >
      {ring(outer, 0, 2)}
      {ring(middle, thickness + offset, 3.5)}
      {ring(inner, 2 * (thickness + offset), 1.75)}
    </Box>
  );
}

/**
 * The bounds belong to the thinner ring: exactly 24 px gives 1, 48 gives 2 and 96 gives 3.
 */
const ringThickness = (size: number): number => (size > 96 ? 5 : size > 48 ? 3 : size > 24 ? 2 : 1);

function colorsForMode(theme: Theme, mode: SpinnerProps['mode'], customColors?: RingColors): RingColors {
  if (mode === 'color') {
    // In the light theme these colours are nearly white.
    const seen = (key: 'vktMagenta' | 'vktCyan' | 'vktGreen') =>
      readable(theme.otherColor(key), theme.backgroundColor(6), kMarkContrast);
    return [seen('vktMagenta'), seen('vktCyan'), seen('vktGreen')];
  }
  if (mode === 'monochrome') return [theme.uiColor(6), theme.uiColor(9), theme.textColor(1)];
  if (mode === 'custom' && customColors) return customColors;
  return [theme.uiColor(1), theme.uiColor(3), theme.uiColor(5)];
}

const turn = keyframes`
  to { transform: rotate(360deg); }
`;

/**
 * The relative position makes this box the frame from which the insets of the absolutely placed
 * rings are measured.
 */
const Box = styled.span`
  position: relative;
  display: inline-block;
  flex: none;
  vertical-align: middle;
`;

/**
 * Border-box sizing keeps the border inside the inset, so the rings stay concentric and do not
 * overlap.
 */
const Ring = styled.span`
  position: absolute;
  box-sizing: border-box;
  border: solid transparent;
  border-radius: 50%;
  animation: ${turn} linear infinite;
`;
