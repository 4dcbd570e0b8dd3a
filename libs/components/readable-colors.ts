/** Where a named colour of the theme becomes text, or the fill under white text, it has to stay legible. */
import type { ColorKey, Theme } from 'app/theme/theme-interfaces';
import { colorChannels, readable } from 'libs/color/readable';

const kInks: readonly ColorKey[] = ['accent', 'accentHigh', 'accentLow', 'warning', 'danger', 'success'];

export const isSeeThrough = (color: string): boolean => color === 'transparent' || (colorChannels(color)[3] ?? 1) < 1;

/** The ground is that of the strongest panel unless the text is known to stand on something else. */
export function textInk(theme: Theme, color: string, ground?: string): string {
  if (!kInks.some(key => theme.otherColor(key) === color)) return color;
  return readable(color, ground && !isSeeThrough(ground) ? ground : theme.backgroundColor(6));
}

/** For named colours under white text. The dark theme's accent is too bright for it and has a darker relative. */
export function fillUnderWhite(theme: Theme, color: string): string {
  if (isSeeThrough(color)) return color;
  const isBrightAccent = !theme.isLight() && color === theme.otherColor('accent');
  return readable(isBrightAccent ? theme.otherColor('accentLow') : color, theme.otherColor('white'));
}
