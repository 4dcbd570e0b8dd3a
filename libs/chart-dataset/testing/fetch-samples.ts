/** Fetching as views do it, and what it has to give. */
import type { DatasetSys } from 'engine/protocol/types';
import type { TestEngine } from 'engine/testing/start-engine';
import { requireExists } from 'libs/utility/assert';
import type { Dataset } from '../dataset';
import type { SamplesPerItem } from '../dataset-interfaces';

/** Ticks per pixel at which signals with one sample for each tick are seen at each level. */
export const kZooms: readonly { level: SamplesPerItem; ticksPerPixel: number }[] = [
  { level: 1, ticksPerPixel: 1 },
  { level: 10, ticksPerPixel: 20 },
  { level: 200, ticksPerPixel: 400 },
  { level: 8000, ticksPerPixel: 16_000 },
];

/** Follows the plan for all blocks. That for a filling block has no end, so it is left after a while. */
export async function fetchAll(engine: TestEngine, dataset: Dataset, ticksPerPixel: number): Promise<void> {
  const { dataAccess, signals } = dataset;
  const ranges = dataset.blocks.map(({ blockIndex, isFilling }) => ({
    blockIndex,
    left: 0,
    width: isFilling ? -1 : (dataset.blockLengths[blockIndex] ?? 0) / ticksPerPixel,
  }));
  let steps = 0;
  for (const chunk of dataAccess.getChunksToFetch(ranges, signals.ids, ticksPerPixel)) {
    if (dataAccess.getDataChunk(chunk)) await engine.settle();
    if (++steps > 40) return;
  }
}

/** All items of a signal that a view can draw now, and their level: a finer one as long as there is nothing coarser. */
export function cachedItems(dataset: Dataset, blockIndex: number, place: number, ticksPerPixel: number) {
  const id = requireExists(dataset.signals.ids[place]);
  const width = (dataset.blockLengths[blockIndex] ?? 0) / ticksPerPixel;
  const drawn = dataset.dataAccess.accessPixelRangeItems(blockIndex, id, 0, width, ticksPerPixel);
  const items: number[] = [];
  for (const { chunk } of drawn ?? []) items.push(...(chunk?.get() ?? []));
  return { items, level: drawn?.format.getSamplesPerItem() };
}

/** The samples as the engine has them. */
export function plainSamples(sys: DatasetSys, blockIndex: number, channelId: string): Promise<Float32Array> {
  const samples = new Float32Array(sys.getBlockChannelSys(blockIndex, channelId)?.numberOfSamples() ?? 0);
  return new Promise((resolve, reject) =>
    sys.getPixelsDataSys(blockIndex, channelId, 0, samples.length, 1, new Uint8Array(samples.buffer), error =>
      error ? reject(error) : resolve(samples),
    ),
  );
}

/** Each run of samples gives its extremes, in the order in which they occur. One that is not complete counts at the end. */
export function itemsOf(samples: Float32Array, level: SamplesPerItem, isFilling: boolean): number[] {
  if (level === 1) return [...samples];
  const items: number[] = [];
  for (let start = 0; start < samples.length; start += 2 * level) {
    const run = samples.subarray(start, start + 2 * level);
    if (isFilling && run.length < 2 * level) break;
    let [min, max] = [0, 0];
    run.forEach((sample, i) => {
      if (sample < (run[min] as number)) min = i;
      if (sample > (run[max] as number)) max = i;
    });
    items.push(run[Math.min(min, max)] as number, run[Math.max(min, max)] as number);
  }
  return items;
}
