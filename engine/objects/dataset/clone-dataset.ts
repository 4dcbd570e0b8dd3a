import type { BlockSource } from './block';
import { DatasetCore } from './dataset-core';

/**
 * The same structure over the same samples; nothing done to the clone reaches the origin. A filling block is cut at its
 * present length. Calculated channels are left to whoever clones.
 */
export function cloneDataset(origin: DatasetCore, copiesData: boolean): DatasetCore {
  const clone = new DatasetCore({ holds: [origin] });
  const channels = origin.channels.kept;
  clone.channels.restore(channels);
  clone.calculations.idsInOrigin = new Map(channels.calculated.map(({ id, name }) => [name, id]));
  clone.nextCalculated = origin.nextCalculated;
  if (!copiesData) return clone;

  // What is monitored in a recording is gone in a moment.
  const kept = origin.blocks.all.filter(({ recorded, store, local }) => recorded.number > 0 || store < 0 || local);
  const copies = new Map(
    kept.map(source => {
      const { recorded } = source;
      return [source, recorded.isFilling ? { ...source, recorded: { ...recorded, isFilling: false } } : source];
    }),
  );
  const copyOf = (source: BlockSource) => copies.get(source) ?? source;
  const removed = origin.blocks.removed.map(one => ({ ...one, source: copyOf(one.source), deletionId: undefined }));
  clone.blocks.restore([...copies.values()], removed, (copy, first) => {
    const shown = origin.blocks.blocks.find(block => copyOf(block.source) === copy && block.first === first);
    return new Map(shown?.units);
  });
  for (const { stored, source } of origin.annotations.store()) {
    clone.annotations.restore(stored, source && copyOf(source));
  }
  return clone;
}
