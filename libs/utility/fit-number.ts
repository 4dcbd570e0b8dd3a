/** In the middle the number, between what says that it is a difference and its unit. */
const kNumber = /^(Δ\s)?(-?\d+)(?:\.(\d+))?(?:e([+-]\d+))?(\s.*)?$/;
/** In widths of a digit. */
const widthOf = (text: string): number => [...text].reduce((sum, sign) => sum + (/[-.\s]/.test(sign) ? 0.6 : 1), 0);

/**
 * The text with a number that has room for so many digits: with fewer decimals, or with an exponent where its whole part is too long.
 * Digits that are merely cut off would make another number of it. Other texts stay as they are.
 */
export function fitNumber(text: string, digits: number): string {
  const [, delta = '', whole = '', decimals = '', exponent = '0', unit = ''] = kNumber.exec(text) ?? [];
  if (!whole || widthOf(text) <= digits) return text;
  const value = Number(`${whole}.${decimals}e${exponent}`);
  const power = Number(exponent);
  const shorten = (write: (places: number) => string, most: number): string | undefined => {
    for (let places = most; places >= 0; places--) {
      const number = write(places);
      if (Number(number) === 0 && value !== 0) return undefined; // nothing of it would be left
      if (widthOf(delta + number + unit) <= digits) return delta + number + unit;
    }
    return undefined;
  };
  return (
    // Without its exponent a small number would lose all its digits.
    (power < 0 ? undefined : shorten(places => value.toFixed(places), Math.max(0, decimals.length - power))) ??
    shorten(places => value.toExponential(places), power ? decimals.length : whole.length) ??
    delta + value.toExponential(0) + unit
  );
}
