/** Finds the largest font in which a text fills its part of the window. */
import { kDefaultOptions, kHeightToWidthRatio, kPadding } from './readout-constants';

/** Per cent of the window's width or height. */
export type ViewUnit = 'vw' | 'vh';

export interface FontSize {
  /** As style sheets take it. */
  text: string;
  units: number;
  unit: ViewUnit;
  pixelHeight: number;
}

interface FontRequest {
  /** The part of the window, from 0 to 1. */
  width: number;
  height: number;
  windowWidth: number;
  windowHeight: number;
  /** In characters. */
  contentLength: number;
  /** To whole pixels. */
  round?: boolean;
  scale?: number;
  /** In pixels. */
  minimum?: number;
}

const getAvailableSize = (fraction: number, windowSize: number): number =>
  Math.max(0, fraction * windowSize - 2 * kPadding);

const asPercentage = (pixels: number, windowSize: number): number => (windowSize > 0 ? (pixels / windowSize) * 100 : 0);

const makeFontSize = (units: number, unit: ViewUnit, windowSize: number): FontSize => ({
  text: `${units}${unit}`,
  units,
  unit,
  pixelHeight: (units * windowSize) / 100,
});

export function getFontSize(request: FontRequest): FontSize {
  const { width, height, windowWidth, windowHeight, contentLength, round, scale, minimum } = {
    ...kDefaultOptions,
    ...request,
  };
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
  return byWidth.pixelHeight < byHeight.pixelHeight ? byWidth : byHeight;
}

/** In pixels, and rather too wide. */
export function getFontWidth(
  { units, unit }: Pick<FontSize, 'units' | 'unit'>,
  windowWidth: number,
  windowHeight: number,
  text: string,
  isNumeric = false,
): number {
  const pixelHeight = (units * (unit === 'vw' ? windowWidth : windowHeight)) / 100;
  return pixelHeight * kHeightToWidthRatio * (isNumeric ? 1 : 2) * text.length;
}
