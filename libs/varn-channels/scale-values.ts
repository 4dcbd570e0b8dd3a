/** What the scale of a lane shows in a block. */
import type { ValueRange } from 'libs/chart-dataset/linear-scaling';
import { getNumberDistance, getScaleExponent } from 'libs/graph-scale/beautiful-indicators';
import { withMinusSign } from 'libs/utility/format';
import type { ChannelScale } from './channel-scale';
import { kLaneBorderSizePix } from './channels-constants';
import { kMixedUnits } from './with-channel-view-y-transform';
import { rangeFromDefaultRange } from './y-range';

type Scale = Pick<ChannelScale, 'getDefaultRange' | 'getUnitName' | 'height' | 'transform'>;

/** In pixels. */
export const getScaleLength = ({ height }: Scale): number => height - kLaneBorderSizePix;

/** Nothing for signals that have no unit in common, and without data. */
export function getShownRange(scale: Scale, blockIndex: number): ValueRange | undefined {
  const defaultRange = scale.getDefaultRange(blockIndex).unwrapOrUndefined();
  if (!defaultRange || scale.getUnitName(blockIndex) === kMixedUnits) return undefined;
  return rangeFromDefaultRange(scale.transform, defaultRange);
}

/** With the power of ten that the numbers leave out, as "x e−4 V". */
export function getUnitOfNumbers(scale: Scale, blockIndex: number, closerIndicators = false): string {
  const shown = getShownRange(scale, blockIndex);
  const room = getNumberDistance(closerIndicators);
  const factor = shown && getScaleExponent(shown.max, shown.min, getScaleLength(scale), room);
  return [factor && withMinusSign(factor), scale.getUnitName(blockIndex)].filter(Boolean).join(' ');
}
