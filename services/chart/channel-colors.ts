/** Colours of traces, from the theme of the window. */
import { hexToRgb, type RGB } from 'libs/color/utility';
import { getUIStore } from 'libs/varn-state/ui-store-access';

interface Themed {
  readonly theme?: { readonly channelColors: readonly string[]; readonly emptyLaneColor: string };
}

const kColorWithoutTheme = '#FF0000';

/** The colours repeat when there are more channels. */
export function getDefaultChannelIndexTraceColorRGB(
  index: number,
  uiStoreAccessor: () => Themed | undefined = getUIStore,
): RGB {
  const colors = uiStoreAccessor()?.theme?.channelColors ?? [];
  return hexToRgb(colors[index % colors.length] ?? kColorWithoutTheme);
}

/** Of a lane without a signal, or with several. */
export const getEmptyChannelColor = (uiStoreAccessor: () => Themed | undefined = getUIStore): RGB =>
  hexToRgb(uiStoreAccessor()?.theme?.emptyLaneColor ?? kColorWithoutTheme);
