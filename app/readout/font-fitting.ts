/** Finds the largest font in which a text fills its part of the window. */
import { kDefaultOptions, kHeightToWidthRatio, kPadding } from './readout-constants';

/** Per cent of the window's width or height. */
export type ViewUnit = 'vw' | 'vh';

export interface FontSize {
  /** As style sheets take it. */
  string: string;
  viewUnitsSize: number;
  viewUnits: ViewUnit;
  /** Its height. */
  pixels: number;
}

interface Extent {
  width: number;
  height: number;
}

interface FontOptions {
  /** To whole pixels. */
  round?: boolean;
  scale?: number;
  /** In pixels. */
  minimum?: number;
}

const getAvailableSize = (fraction: number, windowSize: number): number =>
  Math.max(0, fraction * windowSize - 2 * kPadding);

const asPercentage = (pixels: number, windowSize: number): number => (windowSize > 0 ? (pixels / windowSize) * 100 : 0);

const makeFontSize = (viewUnitsSize: number, viewUnits: ViewUnit, windowSize: number): FontSize => ({
  string: `${viewUnitsSize}${viewUnits}`,
  viewUnitsSize,
  viewUnits,
  pixels: (viewUnitsSize * windowSize) / 100,
});

export function getFontSize(
  /** The part of the window, from 0 to 1. */
  { width, height }: Extent,
  { width: windowWidth, height: windowHeight }: Extent,
  /** In characters. */
  contentLength: number,
  options: FontOptions = {},
): FontSize {
  const { round, scale, minimum } = { ...kDefaultOptions, ...options };
  const trim = round ? Math.floor : (pixels: number) => pixels;
  const limit = (desired: number, largest: number, windowSize: number) =>
    Math.max(Math.min(desired, largest), asPercentage(minimum, windowSize));

  const room = getAvailableSize(width, windowWidth);
  const byWidth = makeFontSize(
    limit(
      asPercentage(trim((room / Math.max(1, contentLength) / kHeightToWidthRatio) * scale), windowWidth),
      asPercentage(trim(room), windowWidth),
      windowWidth,
    ),
    'vw',
    windowWidth,
  );
  const byHeight = makeFontSize(
    limit(asPercentage(trim(getAvailableSize(height, windowHeight) * scale), windowHeight), height * 100, windowHeight),
    'vh',
    windowHeight,
  );
  return byWidth.pixels < byHeight.pixels ? byWidth : byHeight;
}

/** In pixels, and rather too wide. */
export function getFontWidth(
  viewUnitValue: number,
  viewUnit: ViewUnit,
  windowSize: Extent,
  content: string,
  isNumericString = false,
): number {
  const pixelHeight = (viewUnitValue * (viewUnit === 'vw' ? windowSize.width : windowSize.height)) / 100;
  return pixelHeight * kHeightToWidthRatio * (isNumericString ? 1 : 2) * content.length;
}
