import type { Dataset } from 'libs/chart-dataset/dataset';
import type { Signal } from 'libs/chart-dataset/signal';
import { DeltaStart } from 'libs/varn-delta/delta-start';
import { getValueAt } from 'libs/varn-delta/value-at';

export interface ValueForDelta {
  dataValue: number;
  /** Measured from the delta reference. */
  isDelta: boolean;
}

/**
 * The value as a difference from the delta reference, when that holds for the signal. Nothing while the reference's own value is
 * late: the bare value would be another quantity.
 */
export function resolveValueForDelta(dataset: Dataset, signal: Signal, dataValue: number): ValueForDelta | undefined {
  const delta = dataset.deltaStart;
  if (!(delta instanceof DeltaStart) || !delta.position) return { dataValue, isDelta: false };
  const isCovered = delta.channelId === undefined || delta.channel?.signalIds.some(id => id.equals(signal.id));
  const reference = isCovered ? getValueAt(signal, delta.position) : undefined;
  if (reference === 'late') return undefined;
  return reference === undefined ? { dataValue, isDelta: false } : { dataValue: dataValue - reference, isDelta: true };
}
