import path from 'node:path';
import { pathToFileURL } from 'node:url';
import { ProjectSys, type SessionResult } from 'engine/objects/zorbel';
import { QelRangeCalcFlags, RangeCalcManagerIndices } from 'engine/protocol/enums';
import { beginBlock } from 'engine/testing/sample-into';
import { startEngine } from 'engine/testing/start-engine';
import type { Figure } from './figure';

const kRegions = 1000;
const kMinutes = 130;
export default async function measure(): Promise<Figure[]> {
  const engine = startEngine({ workerScript: pathToFileURL(path.resolve('dist/node/engine-worker.js')) });
  const project = new ProjectSys(engine.folder);
  const result = await new Promise<SessionResult>(done => project.createNewRecording((_, one) => one && done(one)));
  const dataset = result.recording!.getDatasetSys()!;
  const writer = beginBlock(engine, dataset, Array.from({ length: 16 }, () => ({ value: () => 0 })));
  const minute = Float32Array.from({ length: 60_000 }, (_, i) => Math.sin(i / 159) + (i % 7) / 50);
  for (let i = 0; i < kMinutes; i++) {
    for (let channel = 0; channel < 16; channel++) writer.append(channel, minute);
    if (i % 10 === 9) engine.parts.files.writeSamples();
  }
  writer.end();
  await engine.settle();
  const fill = (ticks: number) =>
    new Promise<number>((done, fail) => {
      const since = performance.now();
      let left = kRegions * 16;
      for (let channel = 0; channel < 16; channel++) {
        const column = dataset.createRangeCalculation(
          RangeCalcManagerIndices.kProjectTableRangeCalcs, 'Mean',
          (error, result) => {
            if (error || typeof result !== 'number') fail(error ?? new Error(`${result} instead of a mean`));
            else if (--left === 0) done(performance.now() - since);
          },
          String(channel), '', '', 0, 0, 0, 0, QelRangeCalcFlags.kRangeCalcNoInitialSetRange,
        );
        for (let region = 0; region < kRegions; region++) {
          const start = Math.floor(((kMinutes * 60000 - ticks) * region) / kRegions);
          column.queueSetRange(0, start, 0, start + ticks, undefined);
        }
      }
    });
  const out: number[] = [];
  for (const ticks of [10, 1000, 1000, 60000, 60000]) out.push(await fill(ticks));
  console.log(out.map(Math.round).join(' '), 'ms');
  await engine.stop();
  return [];
}
