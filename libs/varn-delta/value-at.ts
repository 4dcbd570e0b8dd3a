import { QelDataFlags } from 'engine/protocol/enums';
import type { Signal } from 'libs/chart-dataset/signal';
import type { TickPositionRecord } from 'libs/chart-dataset/types';

const kFlags =
  QelDataFlags.kQelDataScaleToPrefixedUnits | QelDataFlags.kQelDataAtTickRate | QelDataFlags.kQelDataEnumLinear;

/**
 * What a signal has at a place. Nothing where it has no value; "late" while the drive is busy, or the signal is being calculated:
 * the dataset tells of new data of the signal when the value is there.
 */
export function getValueAt(
  { id, dataset }: Signal,
  { blockIndex, offsetInBlock }: TickPositionRecord,
): number | 'late' | undefined {
  if (id.zorbelId === undefined) return undefined;
  const { datasetSys } = dataset;
  try {
    const value = datasetSys.getSignalValue(kFlags, id.zorbelId, blockIndex, Math.floor(offsetInBlock));
    if (!Number.isNaN(value)) return value;
    return datasetSys.isValueLate(id.zorbelId, blockIndex) ? 'late' : undefined;
  } catch {
    return 'late';
  }
}
