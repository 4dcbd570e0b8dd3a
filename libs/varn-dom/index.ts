/** Sizes of text on the page. */
import { type Maybe, maybe, None, Some } from 'libs/utility/maybe';

const kDefaultCharWidthPixels = 6;
const widths = new Map<string | undefined, number>();

type FontSize = string | undefined;

/**
 * The width of the digit 0 at a font size such as "10px". It is laid out once and then remembered; 6 when there is nothing
 * to measure, as in a page that is not shown yet or still lacks its font.
 */
export function lookupOrMeasureCharWithPixels(
  fontSize?: string,
  lookup: (fontSize: FontSize) => Maybe<number> = lookupWidth,
  measure: (fontSize: FontSize) => Maybe<number> = measureWidth,
  store: (fontSize: FontSize, width: number) => void = (size, width) => widths.set(size, width),
): number {
  const measureAndStore = () =>
    measure(fontSize).map(width => {
      store(fontSize, width);
      return width;
    });
  return lookup(fontSize).orElseLazy(measureAndStore).unwrapOr(kDefaultCharWidthPixels);
}

function lookupWidth(fontSize: FontSize): Maybe<number> {
  return maybe(widths.get(fontSize));
}

function measureWidth(fontSize: FontSize): Maybe<number> {
  if (typeof document === 'undefined') return None();
  const span = document.createElement('span');
  span.style.visibility = 'hidden';
  if (fontSize) span.style.fontSize = fontSize;
  span.textContent = '0';
  document.documentElement?.append(span);
  const { width } = span.getBoundingClientRect();
  const { fontFamily } = getComputedStyle(span);
  span.remove();
  // Asking loads the font. Until it is there, another one is measured in its place.
  const isFontLoaded = document.fonts?.check(`10px ${fontFamily}`, '0') !== false;
  return width > 0 && isFontLoaded ? Some(width) : None();
}
