import type { SignalSet } from 'libs/chart-dataset/signal-set';
import type { LanesAccess } from '../channels-interfaces';
import { getChannelViewsForSignalSet } from '../lanes-of-signals';

/** In pixels from the top of the first lane. */
export interface AnnotationVertical {
  top: number;
  height: number;
}

/** Where the line of an annotation runs through the lanes of its signals: one piece for each run of lanes side by side. */
export function getAnnotationVerticals(signalSet: Pick<SignalSet, 'ids'>, channels: LanesAccess): AnnotationVertical[] {
  const verticals: AnnotationVertical[] = [];
  let previousIndex: number | undefined;
  for (const lane of getChannelViewsForSignalSet(signalSet, channels)) {
    const index = lane.index(channels);
    const vertical = verticals.at(-1);
    if (vertical && previousIndex === index - 1) {
      vertical.height += lane.internalDataHeight + lane.topPixel - (vertical.top + vertical.height);
    } else {
      verticals.push({ top: lane.internalTopPixel, height: lane.internalDataHeight });
    }
    previousIndex = index;
  }
  return verticals;
}
