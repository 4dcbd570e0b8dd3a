/*
 * Compares two exports with a simple way of writing the same values, as ratios of times. The text
 * export reads arrays through a small access object and needs no recording. The HDF5 export needs
 * one on disk, which is written, settled and checked before the clock starts. In both cases
 * `compare` takes turns between the export and its limit, and the two write to the same path, so
 * the disk is the same for both.
 */
import fs from 'node:fs';
import path from 'node:path';
import { pathToFileURL } from 'node:url';
import { exportRecordingSys, getClassObjectsInCategory } from 'engine/objects/zorbel';
import { type ExportedBlock, ExportFormat } from 'engine/protocol/export-messages';
import type { TickPosition } from 'engine/protocol/types';
import { runExport } from 'engine/service/exports/run-export';
import type { SampleAccess } from 'engine/service/workers/work';
import { beginBlock, needRecorded } from 'engine/testing/sample-into';
import { startEngine } from 'engine/testing/start-engine';
import { createRecording } from 'engine/testing/test-recording';
import { getHost } from 'shell/host/current-host';
import { against, type Figure } from './figure';

const kRows = 300_000;
const kSignals = 16;
const kHdf5Samples = 1_000_000;
const kRounds = 3;

export default async function measure(): Promise<Figure[]> {
  return [...(await measureText()), ...(await measureHdf5())];
}

/** Sixteen signals as text, from memory into a file, against a loop that writes each value as JavaScript does. */
async function measureText(): Promise<Figure[]> {
  // The second term adds a jitter between 0 and 0.1998 that repeats after 1000 samples, so that
  // the values have many digits to write: sample 1 gets 919 / 5000 = 0.1838.
  const signals = Array.from({ length: kSignals }, (_, signal) =>
    Float32Array.from({ length: kRows }, (_, i) => Math.sin(i / (99 + signal)) + ((i * 7919) % 1000) / 5000),
  );
  const folder = getHost().facts.documents;
  fs.mkdirSync(folder, { recursive: true });
  const target = path.join(folder, 'Export.txt');
  const rounds = await compare(
    () => exportText(signals, target),
    () => writePlainly(signals, target),
  );
  // A budget of 1 in place of the default 2: the export may take no longer than the loop.
  return [against('plain loop', 'export-text', 'ms', rounds, 1)];
}

/** A recording's samples from its file, by way of the thread that writes them, against the library with all in memory. */
async function measureHdf5(): Promise<Figure[]> {
  // The path is resolved from the working directory, so the benchmark has to be started where
  // `dist` lies, with the worker already built.
  const engine = startEngine({ workerScript: pathToFileURL(path.resolve('dist/current/node/engine-worker.js')) });
  const { recording } = await createRecording(engine);
  const dataset = recording?.getDatasetSys();
  if (!recording || !dataset) throw new Error('There is no recording');
  const samples = Float32Array.from({ length: kHdf5Samples }, (_, i) => Math.sin(i / 99) + ((i * 7919) % 1000) / 5000);
  const ids = Array.from({ length: kSignals }, (_, i) => String(i));
  const writer = beginBlock(
    engine,
    dataset,
    ids.map(() => ({ value: () => 0 })),
  );
  // Two halves of 500,000 samples, each handed to the files before the next is appended.
  // `subarray` gives views of the one array, which all signals share.
  for (let at = 0; at < kHdf5Samples; at += 500_000) {
    for (const id of ids) writer.append(Number(id), samples.subarray(at, at + 500_000));
    engine.parts.files.writeSamples();
  }
  writer.end();
  await engine.settle();
  needRecorded(dataset, kHdf5Samples, tick => samples[tick]);

  const target = path.join(engine.folder, 'Export.HDF5');
  const type = getClassObjectsInCategory('Export File').find(({ ext }) => ext === 'HDF5')?.typeId ?? 0;
  // From the beginning of block 0 to that of block 9. Only block 0 was written, so the range
  // covers it without naming its length.
  const [start, end] = [0, 9].map(blockIndex => ({ blockIndex, offsetInBlock: 0 })) as [TickPosition, TickPosition];
  // Turns the callback into a promise, so that the time includes the whole export and an error
  // ends the benchmark.
  const write = () =>
    new Promise<void>((done, fail) =>
      exportRecordingSys(recording, target, type, ids, start, end, error => (error ? fail(error) : done()), {
        aspect: 0,
      }),
    );
  const hdf5 = await import('h5wasm/node');
  // The library's WebAssembly has to be loaded before a file can be opened; waiting here also
  // keeps that out of the times.
  await hdf5.ready;
  const writePlainly = () => {
    const file = new hdf5.File(target, 'w');
    for (const name of ids) file.create_dataset({ name, data: samples });
    file.close();
  };
  const rounds = await compare(write, writePlainly);
  await engine.stop();
  return [against('library', 'export-hdf5', 'ms', rounds)];
}

async function compare(ours: () => unknown, limit: () => unknown): Promise<{ ours: number; limit: number }[]> {
  // Each pair is measured in order, ours and then the limit, because the awaits in the literal run
  // one after the other.
  const rounds = [];
  // The first round warms up.
  for (let round = 0; round <= kRounds; round++) rounds.push({ ours: await timeOf(ours), limit: await timeOf(limit) });
  return rounds.slice(1);
}

async function timeOf(work: () => unknown): Promise<number> {
  const start = performance.now();
  await work();
  return performance.now() - start;
}

function exportText(signals: readonly Float32Array[], target: string): Promise<string> {
  // `place` is the index that each channel below carries in its `piece`. `subarray` stops at the
  // end of the signal, so a request beyond it copies fewer values and does not throw.
  const access = {
    read: ({ place }, first, into) => into.set((signals[place] as Float32Array).subarray(first, first + into.length)),
  } as SampleAccess;
  const channels = signals.map((_, place) => ({
    name: `Signal ${place}`,
    subject: '',
    unit: 'mV',
    signal: { samplesPerSec: 1000, startsAt: 0, factor: 1, offset: 0, piece: { place } },
  }));
  // At 1000 samples per second and 0.001 s per tick, a tick is one sample. `to` is therefore the
  // number of rows, 300 s in all.
  const block = {
    index: 0,
    startUtc: 0,
    zoneMinutes: 0,
    secsPerTick: 0.001,
    from: 0,
    to: kRows,
    comments: [],
    channels,
  };
  const sections = [{ recording: 'Rat 1', name: 'Rat 1', blocks: [block as unknown as ExportedBlock] }];
  return runExport({ path: target, format: ExportFormat.kText, sections }, access, () => {});
}

function writePlainly(signals: readonly Float32Array[], target: string): void {
  const file = fs.openSync(target, 'w');
  // Text is gathered for 8192 rows per write, and the last write has the remaining 5088. Given a
  // descriptor, `writeFileSync` continues at the current position, so the parts follow one
  // another.
  for (let first = 0; first < kRows; first += 8192) {
    let text = '';
    for (let row = first; row < Math.min(kRows, first + 8192); row++) {
      text += row / 1000;
      for (const signal of signals) text += `\t${signal[row]}`;
      text += '\n';
    }
    fs.writeFileSync(file, text);
  }
  fs.closeSync(file);
}
