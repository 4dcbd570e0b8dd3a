import { QelDataFlags } from 'engine/protocol/enums';
import type { Dataset } from 'libs/chart-dataset/dataset';
import type { Signal } from 'libs/chart-dataset/signal';
import type { TickPositionRecord } from 'libs/chart-dataset/types';
import { DeltaStart } from 'libs/varn-delta/delta-start';

export interface ValueForDelta {
  dataValue: number;
  /** Measured from the delta reference. */
  isDelta: boolean;
}

const kFlags =
  QelDataFlags.kQelDataScaleToPrefixedUnits | QelDataFlags.kQelDataAtTickRate | QelDataFlags.kQelDataEnumLinear;

/** Nothing where the signal has no value, or none yet. */
export function getValueAt(signal: Signal, { blockIndex, offsetInBlock }: TickPositionRecord): number | undefined {
  const { zorbelId } = signal.id;
  if (zorbelId === undefined) return undefined;
  try {
    const value = signal.dataset.datasetSys.getSignalValue(kFlags, zorbelId, blockIndex, Math.floor(offsetInBlock));
    return Number.isNaN(value) ? undefined : value;
  } catch {
    return undefined; // its calculation is still being taken up
  }
}

/** The value as a difference from the delta reference, when that holds for the signal. */
export function resolveValueForDelta(dataset: Dataset, signal: Signal, dataValue: number): ValueForDelta {
  const delta = dataset.deltaStart;
  if (!(delta instanceof DeltaStart) || !delta.position) return { dataValue, isDelta: false };
  const isCovered = delta.channelId === undefined || delta.channel?.signalIds.some(id => id.equals(signal.id));
  const reference = isCovered ? getValueAt(signal, delta.position) : undefined;
  return reference === undefined ? { dataValue, isDelta: false } : { dataValue: dataValue - reference, isDelta: true };
}
