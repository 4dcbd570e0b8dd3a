/*
 * Feeds identical samples to the engine's block writer and to a plain file, and compares what each
 * costs the process. compare prepares one second of samples per signal, which both sides write
 * again for every second of the load. costOf wraps only the writing, so starting and stopping the
 * engine stay out of the figures.
 */
import fs from 'node:fs';
import path from 'node:path';
import { beginBlock } from 'engine/testing/sample-into';
import { startEngine } from 'engine/testing/start-engine';
import { createRecording } from 'engine/testing/test-recording';
import { against, type Figure } from './figure';

const kRounds = 3;
/**
 * Rates should be multiples of this, so that pieces have a whole number of samples: 50 at a rate
 * of 1000, and 1000 at 20,000.
 */
const kPiecesPerSecond = 20;

interface Load {
  signals: number;
  rate: number;
  seconds: number;
}

interface Cost {
  processor: number;
  written: number;
}

/**
 * What a recording takes of the processor and of the disk, which wears out by what is written, against a plain file to which
 * the same samples are appended. Both are safe on the disk after each second.
 */
export default async function measure(): Promise<Figure[]> {
  const slow = await compare({ signals: 16, rate: 1000, seconds: 180 });
  const fast = await compare({ signals: 32, rate: 20_000, seconds: 60 });
  // Picks the same part of the cost, in the same unit, from both sides of each round.
  const figure = (name: string, unit: string, rounds: typeof slow, of: (cost: Cost) => number) =>
    against(
      'plain file',
      name,
      unit,
      rounds.map(({ ours, limit }) => ({ ours: of(ours), limit: of(limit) })),
    );
  return [
    figure('record-written', 'MB', slow, ({ written }) => written / 1e6),
    figure('record-written-fast', 'MB', fast, ({ written }) => written / 1e6),
    figure('record-processor', 's', fast, ({ processor }) => processor),
  ];
}

async function compare(load: Load): Promise<{ ours: Cost; limit: Cost }[]> {
  const signals = Array.from({ length: load.signals }, (_, signal) =>
    Float32Array.from({ length: load.rate }, (_, i) => Math.sin(i / (9 + signal)) + (i % 7) / 50),
  );
  const rounds = [];
  // The first round warms up.
  for (let round = 0; round <= kRounds; round++) {
    // The two run one after the other, never together, because the usage read by costOf is that of
    // the whole process.
    rounds.push({ ours: await record(load, signals), limit: await append(load, signals) });
  }
  return rounds.slice(1);
}

async function record({ rate, seconds }: Load, signals: readonly Float32Array[]): Promise<Cost> {
  const engine = startEngine();
  try {
    const dataset = (await createRecording(engine)).recording?.getDatasetSys();
    if (!dataset) throw new Error('There is no recording.');
    const channels = signals.map(() => ({ value: () => 0 }));
    const writer = beginBlock(engine, dataset, channels, { secsPerTick: 1 / rate });
    const size = rate / kPiecesPerSecond;
    const cost = await costOf(async () => {
      for (let second = 0; second < seconds; second++) {
        for (let at = 0; at < rate; at += size) {
          // subarray gives a view of the prepared second, so cutting it into pieces copies nothing
          // that would count as cost.
          for (const [signal, samples] of signals.entries()) writer.append(signal, samples.subarray(at, at + size));
          writer.publish();
          // Yields to the event loop after each piece, so that pending callbacks get their turn as
          // they would between deliveries.
          await new Promise(resolve => setImmediate(resolve));
        }
        engine.parts.files.writeSamples();
      }
      writer.end();
    });
    await engine.settle();
    return cost;
  } finally {
    await engine.stop();
  }
}

/**
 * The lower bound: four bytes for each sample and one sync per second. The fast load comes to 32 *
 * 20,000 * 4 = 2.56 MB a second, or 153.6 MB in its 60 seconds.
 */
async function append({ seconds }: Load, signals: readonly Float32Array[]): Promise<Cost> {
  const engine = startEngine();
  const file = fs.openSync(path.join(engine.folder, 'plain'), 'w');
  const cost = await costOf(async () => {
    for (let second = 0; second < seconds; second++) {
      for (const samples of signals) fs.writeSync(file, samples);
      fs.fdatasyncSync(file);
    }
  });
  fs.closeSync(file);
  await engine.stop();
  return cost;
}

async function costOf(work: () => Promise<void>): Promise<Cost> {
  const before = process.resourceUsage();
  await work();
  const after = process.resourceUsage();
  const processor = after.userCPUTime + after.systemCPUTime - before.userCPUTime - before.systemCPUTime;
  // Processor times are in microseconds, so the division gives seconds. Writes are taken as blocks
  // of 512 bytes: 2000 of them are 1,024,000 bytes.
  return { processor: processor / 1e6, written: 512 * (after.fsWrite - before.fsWrite) };
}
