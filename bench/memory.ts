/*
 * Records one file, then copies and opens it again and again while watching the resident memory of
 * its own process. All files stay open to the end, and every figure is the growth since the same
 * reading, taken after the first recording was made and released.
 */
import fs from 'node:fs';
import path from 'node:path';
import v8 from 'node:v8';
import vm from 'node:vm';
import { kLevels } from 'engine/samples/levels';
import { recordBlock } from 'engine/testing/sample-into';
import { startEngine } from 'engine/testing/start-engine';
import { createRecording } from 'engine/testing/test-recording';
import type { Figure } from './figure';

const kSignals = 8;
const kSamples = 300_000;

/** What the engine's memory grows by when all samples of so many recordings have been read, 10 MB in each. */
export default async function measure(): Promise<Figure[]> {
  const engine = startEngine();
  try {
    const { recording, rootStorage, id } = await createRecording(engine);
    const dataset = recording?.getDatasetSys();
    if (!dataset) throw new Error('There is no recording.');
    const channels = Array.from({ length: kSignals }, (_, i) => ({ value: (tick: number) => Math.sin(tick / 50) + i }));
    await recordBlock(engine, dataset, channels, kSamples);
    // The file is copied below, so its handles are released and the engine settles first.
    for (const handle of [dataset, recording, rootStorage]) handle?.release();
    await engine.settle();
    const first = path.join(engine.folder, id);

    const before = memory();
    const figures: Figure[] = [];
    let open = 0;
    // The counts are totals: 1 file, then 49 more, then 450 more. At 10 MB each, 500 files hold
    // about 5 GB, so the budget of 400 MB can be met only if most samples read do not stay in
    // memory.
    for (const [count, budget] of [
      [1, 50],
      [50, 400],
      [500, 400],
    ] as const) {
      for (; open < count; open++) {
        const file = path.join(engine.folder, `${open}.vtxrec`);
        fs.copyFileSync(first, file);
        read(engine.parts.files.open(file, 'open', false).file);
      }
      figures.push({ name: `memory-${count}`, value: (memory() - before) / 1e6, unit: 'MB', budget });
    }
    return figures;

    function read(file: number): void {
      for (let place = 0; place < kSignals; place++) {
        const source = engine.parts.recorded.get(file).source(1, place);
        // Pieces are read until a level has no more. Without a source the condition fails at once.
        for (const level of kLevels) for (let piece = 0; source?.chunk(level, piece); piece++);
      }
    }
  } finally {
    await engine.stop();
  }
}

function memory(): number {
  // The flag affects only contexts created after it is set, so gc is fetched from a new one.
  v8.setFlagsFromString('--expose-gc');
  vm.runInNewContext('gc')();
  return process.memoryUsage.rss();
}
