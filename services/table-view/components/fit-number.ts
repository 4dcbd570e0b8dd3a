/** In the middle the number, between what says that it is a difference and its unit. */
const kNumber = /^(Δ\s)?(-?\d+)(?:\.(\d+))?(\s.*)?$/;
/** In widths of a digit. */
const widthOf = (text: string): number => [...text].reduce((sum, sign) => sum + (/[-.\s]/.test(sign) ? 0.6 : 1), 0);

/**
 * The text with a number that has room for so many digits: with fewer decimals, or with an exponent where its whole part is too long.
 * Digits that are merely cut off would make another number of it. Other texts stay as they are.
 */
export function fitNumber(text: string, digits: number): string {
  const [, delta = '', whole = '', decimals = '', unit = ''] = kNumber.exec(text) ?? [];
  if (!whole || widthOf(text) <= digits) return text;
  const value = Number(decimals ? `${whole}.${decimals}` : whole);
  const shorten = (write: (places: number) => string, most: number): string | undefined => {
    for (let places = most; places >= 0; places--) {
      const number = delta + write(places) + unit;
      if (widthOf(number) <= digits) return number;
    }
    return undefined;
  };
  return (
    shorten(places => value.toFixed(places), decimals.length) ??
    shorten(places => value.toExponential(places), whole.length) ??
    delta + value.toExponential(0) + unit
  );
}
