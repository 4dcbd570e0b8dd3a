/** Where a named colour of the theme becomes text, or the fill under white text, it has to stay legible. */
import type { ColorKey, Theme } from 'app/theme/theme-interfaces';
import { colorChannels, readable } from 'libs/color/readable';

const kInks: readonly ColorKey[] = ['accent', 'accentHigh', 'accentLow', 'warning', 'danger', 'success'];

export const isSeeThrough = (color: string): boolean => color === 'transparent' || (colorChannels(color)[3] ?? 1) < 1;

/** `ground` is what the text stands on; where it lets something through, that is the strongest panel. */
export function textInk(theme: Theme, color: string, ground = 'transparent'): string {
  if (!kInks.some(key => theme.otherColor(key) === color)) return color;
  return readable(color, layOver(ground, theme.backgroundColor(6)));
}

function layOver(color: string, below: string): string {
  if (color === 'transparent') return below;
  const [r, g, b, alpha = 1] = colorChannels(color);
  const mixed = colorChannels(below).map((value, i) => Math.round([r, g, b][i] * alpha + value * (1 - alpha)));
  return `rgb(${mixed.slice(0, 3).join(', ')})`;
}

/** For named colours under white text. The dark theme's accent is too bright for it and has a darker relative. */
export function fillUnderWhite(theme: Theme, color: string): string {
  if (isSeeThrough(color)) return color;
  const isBrightAccent = !theme.isLight() && color === theme.otherColor('accent');
  return readable(isBrightAccent ? theme.otherColor('accentLow') : color, theme.otherColor('white'));
}
