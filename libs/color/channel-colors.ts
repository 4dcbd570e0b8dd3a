/** Colours of traces, from the theme of the window. */
import { getActiveTheme } from 'app/theme/active-theme';
import { hexToRgb, type RGB } from './utility';

interface Themed {
  readonly theme?: { readonly channelColors: readonly string[]; readonly emptyLaneColor: string };
}

const kColorWithoutTheme = '#FF0000';

const getThemed = (): Themed => ({ theme: getActiveTheme() });

/** The colours repeat when there are more channels. */
export function getDefaultChannelIndexTraceColorRGB(
  index: number,
  uiStoreAccessor: () => Themed | undefined = getThemed,
): RGB {
  const colors = uiStoreAccessor()?.theme?.channelColors ?? [];
  const count = colors.length;
  return hexToRgb(colors[((index % count) + count) % count] ?? kColorWithoutTheme);
}

/** Of a lane without a signal, or with several. */
export const getEmptyChannelColor = (uiStoreAccessor: () => Themed | undefined = getThemed): RGB =>
  hexToRgb(uiStoreAccessor()?.theme?.emptyLaneColor ?? kColorWithoutTheme);
