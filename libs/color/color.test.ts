/*
 * Checks how colour texts become records and back, and how palette lookups and tints treat values
 * out of range. Palette expectations are taken from the active theme, so they hold for a palette
 * of another length.
 */
import { getActiveTheme } from 'app/theme/active-theme';
import { deserialize } from 'libs/serialiser/deserialize';
import { serialize } from 'libs/serialiser/serialize';
import { expect, test } from 'vitest';
import { getColorSelectorColorFromIndex, getDefaultColorSelectorColor } from './colors';
import { getColorTint, hexToRgb, RGBSchema, rgbStringToRgb, rgbToCss, rgbToHex, rgbToString } from './utility';

test('hexadecimal texts', () => {
  expect(hexToRgb('#FFF')).toEqual({ r: 255, g: 255, b: 255 });
  // Each short digit is doubled, and upper and lower case count alike.
  expect(hexToRgb('#fA3')).toEqual(hexToRgb('#ffAA33'));
  expect(rgbToHex({ r: 255, g: 0, b: 10 })).toBe('#ff000a');
  // The whole text must match, so a missing `#`, four or seven digits, or a leading space all
  // throw.
  for (const text of ['fff', '#ffff', '#fffffff', ' #fff', 'white'])
    expect(() => hexToRgb(text)).toThrow(`${text} is an invalid hex input`);
});

test('style sheet texts', () => {
  expect(rgbStringToRgb('rgba(250, 250, 250, 0.5)')).toEqual({ r: 250, g: 250, b: 250 });
  // The colour may stand anywhere in the text, with or without spaces after the commas.
  expect(rgbStringToRgb('1px solid rgb(1,2,3)')).toEqual({ r: 1, g: 2, b: 3 });
  expect(rgbStringToRgb('rgba(250,250,250,0.85)').r).toBeNaN();
  expect(rgbToString({ r: 255, g: 0, b: 10 })).toBe('rgb(255,0,10)');
  expect(rgbToCss({ r: 255, g: 0, b: 10 })).toBe('rgba(255, 0, 10, 1)');
});

test('tints stay within the range', () => {
  // Green would be 200 × 1.5 = 300 and is held at 255.
  expect(getColorTint({ r: 100, g: 200, b: 50 }, 1.5)).toEqual({ r: 150, g: 255, b: 75 });
});

test('an index outside the palette gives the default colour', () => {
  const { length } = getActiveTheme().colorSelectorColors;
  for (const index of [-1, length, length + 9])
    expect(getColorSelectorColorFromIndex(index)).toBe(getDefaultColorSelectorColor());
  expect(getColorSelectorColorFromIndex(0)).not.toBe(getDefaultColorSelectorColor());
});

test('a stored colour is read as a fresh record', () => {
  const color = hexToRgb('#3089c6');
  const read = deserialize(RGBSchema, serialize(RGBSchema, color));
  expect(read).toEqual(color);
  expect(read).not.toBe(color);
});
