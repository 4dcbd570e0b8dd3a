/** Colours as records of red, green and blue, their texts and their stored form. */
import { createSimpleSchema } from 'libs/serialiser/model-schema';
import { settingPrimitive } from 'libs/serialiser/primitive';

/** 0 to 255 each; tints may leave fractions. */
export interface RGB {
  r: number;
  g: number;
  b: number;
}

export const RGBSchema = createSimpleSchema({ r: settingPrimitive(), g: settingPrimitive(), b: settingPrimitive() });

/** Takes "#rgb" and "#rrggbb" and nothing else. */
export function hexToRgb(hex: string): RGB {
  const full = /^#[\da-f]{3}$/i.test(hex) ? hex.replace(/[\da-f]/gi, '$&$&') : hex;
  if (!/^#[\da-f]{6}$/i.test(full)) throw new Error(`${hex} is an invalid hex input`);
  const value = Number.parseInt(full.slice(1), 16);
  return { r: value >> 16, g: (value >> 8) & 255, b: value & 255 };
}

const kRgbForm = /rgba?\((\d{1,3}), ?(\d{1,3}), ?(\d{1,3})(?:, ?\d{1,3}(?:.?\d)?)?\)/;

/** The colour of a style sheet's rgb or rgba text, without its opacity; NaN in every part when the text holds none. */
export function rgbStringToRgb(text: string): RGB {
  const [, r, g, b] = kRgbForm.exec(text) ?? [];
  return { r: Number.parseInt(r, 10), g: Number.parseInt(g, 10), b: Number.parseInt(b, 10) };
}

export const rgbToString = ({ r, g, b }: RGB): string => `rgb(${r},${g},${b})`;

/** For whole numbers from 0 to 255. */
export const rgbToHex = ({ r, g, b }: RGB): string =>
  `#${[r, g, b].map(value => value.toString(16).padStart(2, '0')).join('')}`;

export const rgbToCss = ({ r, g, b }: RGB, opacity = 1): string => `rgba(${r}, ${g}, ${b}, ${opacity})`;

export const validRGBComponentValue = (value: number): number => Math.min(255, Math.max(0, value));

/** Lighter for a factor above 1, darker below. */
export const getColorTint = ({ r, g, b }: RGB, factor: number): RGB => ({
  r: validRGBComponentValue(r * factor),
  g: validRGBComponentValue(g * factor),
  b: validRGBComponentValue(b * factor),
});

export const linearInterpolate = (a: number, b: number, fractionOfA: number): number =>
  fractionOfA * a + (1 - fractionOfA) * b;
