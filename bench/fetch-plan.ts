import { ProjectSys, type SessionResult } from 'engine/objects/zorbel';
import { recordBlock } from 'engine/testing/sample-into';
import { startEngine } from 'engine/testing/start-engine';
import { Dataset } from 'libs/chart-dataset/dataset';
import { PixelPosition } from 'libs/chart-dataset/types';
import { type Figure, median } from './figure';

const kWidth = 1600;
const kSignals = 16;
/** Just before the next coarser level would do: the most items that a pixel can cover at this one. */
const kTicksPerPixel = 399;

/** What a chart does for each frame: plan what its view lacks, and read what was fetched of it and what is at the pointer. */
export default async function measure(): Promise<Figure[]> {
  const engine = startEngine();
  const made = await new Promise<SessionResult>((done, fail) =>
    new ProjectSys(engine.folder).createNewRecording((error, result) => (result ? done(result) : fail(error))),
  );
  const sys = made.recording?.getDatasetSys();
  if (!sys) throw new Error(made.errorMessage);
  const channels = Array.from({ length: kSignals }, (_, i) => ({
    value: (sample: number) => Math.sin(sample / 99) * i,
  }));
  await recordBlock(engine, sys, channels, kWidth * kTicksPerPixel);
  const dataset = Dataset.fromSys(sys);
  const { dataAccess } = dataset;
  const { ids } = dataset.signals;

  const plan = () => [...dataAccess.getChunksToFetch([{ blockIndex: 0, left: 0, width: kWidth }], ids, kTicksPerPixel)];
  const planning = timeOf(plan);
  await Promise.all(plan().map(chunk => dataAccess.getDataChunk(chunk)));
  const planningFetched = timeOf(plan);

  const pointer = new PixelPosition(0, kWidth / 2);
  let items = 0;
  const read = () => {
    items = 0;
    for (const id of ids) {
      if (dataAccess.accessPixelDataValue(id, pointer, kTicksPerPixel).isNone)
        throw new Error('no value at the pointer');
      const chunks = dataAccess.accessPixelRangeItems(0, id, 0, kWidth, kTicksPerPixel);
      if (chunks) for (const { chunk } of chunks) items += chunk?.lengthUsedAsFloats() ?? 0;
    }
  };
  // Until the code is compiled for good, it makes objects that it does not need.
  for (let run = 0; run < 20_000; run++) read();
  const reading = median(Array.from({ length: 20 }, () => bytesOf(read)));
  if (items < (kSignals * kWidth * kTicksPerPixel) / 10) throw new Error(`only ${items} items were read`);

  dataset.dispose();
  await engine.stop();
  return [
    { name: 'fetch-plan', value: planning, unit: 'ms', budget: 1 },
    { name: 'fetch-plan-cached', value: planningFetched, unit: 'ms', budget: 1 },
    { name: 'cached-pixels-memory', value: reading, unit: 'bytes', budget: 0 },
  ];
}

function timeOf(work: () => unknown): number {
  const times = Array.from({ length: 200 }, () => {
    const start = performance.now();
    work();
    return performance.now() - start;
  });
  return median(times.slice(100));
}

/** Allocated by one run. To ask for the size allocates too, always the same, which is taken off. */
function bytesOf(work: () => void): number {
  const runs = 100;
  const used = () => process.memoryUsage().heapUsed;
  const before = used();
  const asking = used() - before;
  const start = used();
  for (let run = 0; run < runs; run++) work();
  return Math.max(0, Math.floor((used() - start - asking) / runs));
}
