/** Keeps coloured text legible: contrast after WCAG 2, and the nearest colour that reaches it. */

/** Least contrast of text, and of marks and controls (WCAG AA). */
export const kTextContrast = 4.5;
export const kMarkContrast = 3;

type Channels = readonly number[];

/** Red, green, blue and opacity of any hexadecimal, rgb or rgba text. */
export function colorChannels(color: string): Channels {
  if (!color.startsWith('#')) return (color.match(/[\d.]+/g) ?? []).map(Number);
  const digits = color.length === 4 ? color.replace(/[\da-f]/gi, '$&$&') : color;
  return [1, 3, 5].map(at => Number.parseInt(digits.slice(at, at + 2), 16));
}

const linear = (value: number): number => {
  const part = value / 255;
  return part <= 0.04045 ? part / 12.92 : ((part + 0.055) / 1.055) ** 2.4;
};

const luminance = ([r, g, b]: Channels): number => 0.2126 * linear(r) + 0.7152 * linear(g) + 0.0722 * linear(b);

const contrastOf = (a: number, b: number): number => (Math.max(a, b) + 0.05) / (Math.min(a, b) + 0.05);

/** From 1 (the same) to 21 (black on white). A colour that lets the ground through is laid over it first. */
export function contrast(color: string, ground: string): number {
  const below = colorChannels(ground);
  const top = colorChannels(color);
  const alpha = top[3] ?? 1;
  const seen = below.slice(0, 3).map((value, i) => top[i] * alpha + value * (1 - alpha));
  return contrastOf(luminance(seen), luminance(below));
}

const found = new Map<string, string>();

/**
 * The nearest colour to `color` that reads on `ground`: moved towards white or black in steps of one per cent until the
 * contrast is reached. For named colours that become text, and for fills under white text (their ground is the white).
 * A colour that reads already comes back unchanged. Both are opaque.
 */
export function readable(color: string, ground: string, wanted = kTextContrast): string {
  const key = `${color}|${ground}|${wanted}`;
  let result = found.get(key);
  if (result === undefined) {
    result = findReadable(color, ground, wanted);
    found.set(key, result);
  }
  return result;
}

function findReadable(color: string, ground: string, wanted: number): string {
  const below = luminance(colorChannels(ground));
  const from = colorChannels(color).slice(0, 3);
  if (contrastOf(luminance(from), below) >= wanted) return color;

  const end = below > 0.18 ? 0 : 255;
  for (let percent = 1; percent < 100; percent++) {
    const moved = from.map(value => Math.round(value + (end - value) * (percent / 100)));
    if (contrastOf(luminance(moved), below) >= wanted) return `rgb(${moved.join(', ')})`;
  }
  return `rgb(${end}, ${end}, ${end})`;
}
