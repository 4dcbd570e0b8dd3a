import { QelDataFlags } from 'engine/protocol/enums';
import type { Signal } from 'libs/chart-dataset/signal';
import type { TickPositionRecord } from 'libs/chart-dataset/types';
import { scaleUnitsToPrefixedUnits } from 'libs/range-calc/units-text';

/**
 * What a signal has at a place, in the unit shown there: its last sample until then. Nothing where it has no value; "late" while the
 * drive is busy, or the signal is being calculated: the dataset tells of new data of the signal when the value is there.
 * What is drawn there would not do: zoomed out, these are extremes.
 */
export function getValueAt(
  { id, dataset }: Signal,
  { blockIndex, offsetInBlock }: TickPositionRecord,
): number | 'late' | undefined {
  if (id.zorbelId === undefined) return undefined;
  const { datasetSys } = dataset;
  try {
    const flags = QelDataFlags.kQelDataScaleToPrefixedUnits;
    const value = datasetSys.getSignalValue(flags, id.zorbelId, blockIndex, offsetInBlock);
    if (!Number.isNaN(value)) return value;
    return datasetSys.isValueLate(id.zorbelId, blockIndex) ? 'late' : undefined;
  } catch {
    return 'late';
  }
}

/**
 * What is subtracted from a signal's values in a block to have them count from the delta reference, in the unit that this block shows.
 * Nothing where they stay as they are: the signal has no value at the reference, or one in another unit. "late" as above.
 */
export function getAnchor(
  signal: Signal,
  reference: TickPositionRecord,
  blockIndex: number,
): number | 'late' | undefined {
  const unitThere = signal.getUnit(reference.blockIndex).unwrapOrUndefined();
  const unitHere = signal.getUnit(blockIndex).unwrapOrUndefined();
  if (!unitThere || unitThere.unprefixedUnitName !== unitHere?.unprefixedUnitName) return undefined;
  const value = getValueAt(signal, reference);
  if (typeof value !== 'number') return value;
  return value * (scaleUnitsToPrefixedUnits(unitHere.prefix) / scaleUnitsToPrefixedUnits(unitThere.prefix));
}
