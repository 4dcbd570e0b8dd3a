import { announceName, type SignalUnit } from 'libs/undohistory/name-keepers';
import { UnitSysImpl } from 'libs/zorbel/index';
import type { Signal } from './signal';

/**
 * Sets the unit of a signal in a range of blocks, and tells whoever keeps something under the units of signals. What is calculated
 * from the signal may have another unit then, too.
 */
export function announceUnits(signal: Signal, firstBlock: number, lastBlock: number, setUnit: () => void): void {
  const { dataset } = signal;
  const concerned = dataset.signals.all.filter(other => other === signal || other.isCalculated);
  const before = concerned.map(one => readUnits(one, firstBlock, lastBlock));
  setUnit();
  for (const [index, one] of concerned.entries()) {
    const now = readUnits(one, firstBlock, lastBlock);
    const changes = (before[index] ?? []).flatMap((from, place) => {
      const to = now[place];
      return from && to && from.name !== to.name ? { from, to } : [];
    });
    const newest = changes.at(-1);
    if (!newest) continue;
    const from = new Map(changes.toReversed().map(change => [change.from.name, change.from]));
    announceName({
      of: 'unit',
      recordingId: dataset.id,
      id: one.id.localId,
      signalName: one.displayName,
      from: [...from.values()],
      to: newest.to,
    });
  }
}

/** As the engine has them at this moment. */
function readUnits(signal: Signal, firstBlock: number, lastBlock: number): (SignalUnit | undefined)[] {
  const { datasetSys } = signal.dataset;
  const { zorbelId } = signal.id;
  const units: (SignalUnit | undefined)[] = [];
  if (zorbelId === undefined || !datasetSys.channelExists(zorbelId)) return units;
  signal.iterateOverBlockRange(firstBlock, lastBlock, block => {
    const unit = UnitSysImpl.from(datasetSys.getUnit(zorbelId, block).getTwoPointConversionValues());
    units.push({ name: unit.unprefixedName, line: signal.isCalculated ? undefined : unit.unprefixedLine() });
  });
  return units;
}
