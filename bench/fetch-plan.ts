import { ProjectSys, type SessionResult } from 'engine/objects/zorbel';
import { recordBlock } from 'engine/testing/sample-into';
import { startEngine } from 'engine/testing/start-engine';
import { Dataset } from 'libs/chart-dataset/dataset';
import { type Figure, median } from './figure';

const kWidth = 1600;
const kSignals = 16;
/** Just before the next coarser level would do: the most items that a pixel can cover at this one. */
const kTicksPerPixel = 399;

/** What a chart does for each frame: plan what its view lacks, and read what was fetched of it. */
export default async function measure(): Promise<Figure[]> {
  const engine = startEngine();
  const made = await new Promise<SessionResult>((done, fail) =>
    new ProjectSys(engine.folder).createNewRecording((error, result) => (result ? done(result) : fail(error))),
  );
  const sys = made.recording?.getDatasetSys();
  if (!sys) throw new Error(made.errorMessage);
  const channels = Array.from({ length: kSignals }, (_, i) => ({ value: (sample: number) => Math.sin(sample / 99) * i }));
  await recordBlock(engine, sys, channels, kWidth * kTicksPerPixel);
  const dataset = Dataset.fromSys(sys);
  const { dataAccess } = dataset;
  const { ids } = dataset.signals;
  const plan = () => [...dataAccess.getChunksToFetch([{ blockIndex: 0, left: 0, width: kWidth }], ids, kTicksPerPixel)];

  const planning = median(Array.from({ length: 200 }, () => timeOf(plan)).slice(100));
  await Promise.all(plan().map(chunk => dataAccess.getDataChunk(chunk)));
  const planningFetched = median(Array.from({ length: 200 }, () => timeOf(plan)).slice(100));

  let sum = 0;
  const read = () => {
    for (const id of ids) {
      const items = dataAccess.accessPixelRangeItems(0, id, 0, kWidth, kTicksPerPixel);
      if (!items) throw new Error('nothing was fetched');
      for (const { chunk, chunkItemsInRange } of items.iter) {
        for (let item = 0; item < chunkItemsInRange; item++) sum += chunk?.getFloatDataValue(item) ?? 0;
      }
    }
  };
  const bytes = Array.from({ length: 40 }, () => bytesOf(read));
  const reading = median(Array.from({ length: 50 }, () => timeOf(read)));
  if (Number.isNaN(sum)) throw new Error('some items have no value');

  dataset.dispose();
  await engine.stop();
  return [
    { name: 'fetch-plan', value: planning, unit: 'ms', budget: 1 },
    { name: 'fetch-plan-cached', value: planningFetched, unit: 'ms', budget: 1 },
    { name: 'cached-pixels', value: reading, unit: 'ms', budget: 4 },
    { name: 'cached-pixels-memory', value: median(bytes.slice(20)), unit: 'bytes', budget: 0 },
  ];
}

function timeOf(work: () => unknown): number {
  const start = performance.now();
  work();
  return performance.now() - start;
}

/** Allocated by one run. To ask for the size allocates too, always the same, which is taken off. */
function bytesOf(work: () => void): number {
  const runs = 20;
  const used = () => process.memoryUsage().heapUsed;
  const before = used();
  const asking = used() - before;
  const start = used();
  for (let run = 0; run < runs; run++) work();
  return Math.max(0, Math.floor((used() - start - asking) / runs));
}
