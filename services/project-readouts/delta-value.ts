import type { Signal } from 'libs/chart-dataset/signal';
import { DeltaStart } from 'libs/varn-delta/delta-start';
import { getAnchor } from 'libs/varn-delta/value-at';

export interface ValueForDelta {
  dataValue: number;
  /** Measured from the delta reference. */
  isDelta: boolean;
}

/**
 * A value that a signal has in a block, as a difference from the delta reference when that holds for it. Nothing while the
 * reference's own value is late: the bare value would be another quantity.
 */
export function resolveValueForDelta(signal: Signal, blockIndex: number, dataValue: number): ValueForDelta | undefined {
  const delta = signal.dataset.deltaStart;
  if (!(delta instanceof DeltaStart) || !delta.position) return { dataValue, isDelta: false };
  const isCovered = delta.channelId === undefined || delta.channel?.signalIds.some(id => id.equals(signal.id));
  const anchor = isCovered ? getAnchor(signal, delta.position, blockIndex) : undefined;
  if (anchor === 'late') return undefined;
  return anchor === undefined ? { dataValue, isDelta: false } : { dataValue: dataValue - anchor, isDelta: true };
}
