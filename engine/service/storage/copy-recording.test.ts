import fs from 'node:fs';
import os from 'node:os';
import path from 'node:path';
import type { BlockSetup, ChannelSetup } from 'engine/protocol/records';
import { SamplePiece } from 'engine/samples/sample-piece';
import { afterEach, beforeEach, expect, test } from 'vitest';
import { MemoryBudget } from '../memory-budget';
import { ChunkCache } from '../samples/chunk-cache';
import { FileBlocks } from '../samples/file-blocks';
import type { Calculator } from '../workers/thread-worker';
import { copyRecording } from './copy-recording';
import { DatabaseFile } from './database-file';
import { DatabaseWriter } from './database-writer';
import { OpenFile } from './open-file';

const memory = new MemoryBudget(1e8);
let folder: string;
const at = (name: string) => path.join(folder, name);
beforeEach(() => {
  folder = fs.mkdtempSync(path.join(os.tmpdir(), 'copies-'));
});
afterEach(() => fs.rmSync(folder, { recursive: true }));

const kUnit = { fullScale: 10, baseUnit: 'V', basePrefix: 0 };
const channels: ChannelSetup[] = [
  { id: '0', defaultName: 'Input 1', samplesPerTick: 1, ...kUnit, settings: { samplesPerSec: 1000 } },
];
const kSetup: BlockSetup = { secsPerTick: 0.001, startUtc: 0, zoneMinutes: 0, flags: 0, channels };
const ramp = (from: number, to: number) => Float32Array.from({ length: to - from }, (_, i) => from + i);

/** Writes in this thread, and lets others do something before each step. */
function writerAmong(others: () => void): Calculator {
  const writer = new DatabaseWriter();
  const doWork: Calculator['do'] = async work => {
    others();
    if (work.kind === 'write') writer.take(work.step);
    return undefined;
  };
  return { do: doWork, onProgress: () => {}, cancel: () => {}, stop: () => {} };
}

test('a copy holds one moment, whatever is recorded, saved, deleted and renamed while it is made', async () => {
  const file = DatabaseFile.create(at('a.vtxrec'));
  const open = new OpenFile(1, file);
  const blocks = new FileBlocks(file, new ChunkCache(memory));
  const save = (text: string) => {
    open.streams.replace('snapshot', Buffer.from(text));
    open.setStructure(text, []);
    open.commit();
  };
  const ended = blocks.begin(kSetup);
  ended.series[0]?.append(ramp(0, 3_000_000));
  blocks.end(ended);
  const filling = blocks.begin(kSetup);
  filling.series[0]?.append(ramp(0, 100_000));
  blocks.write();
  save('before');

  let steps = 0;
  const others = () => {
    filling.series[0]?.append(ramp(100_000 + 10_000 * steps, 110_000 + 10_000 * steps));
    blocks.write();
    save(`step ${++steps}`);
    blocks.need([{ block: 2, first: 0, end: 1e9 }]);
    blocks.tidy(1000);
    const [from, to] = [file.path, at(`renamed-${steps}.vtxrec`)];
    file.moveTo(to, () => fs.renameSync(from, to));
  };
  await copyRecording(file, blocks, at('copy'), writerAmong(others));
  expect(steps).toBeGreaterThan(10);
  file.close();

  const copy = DatabaseFile.open(at('copy'));
  const found = new FileBlocks(copy, new ChunkCache(memory));
  expect(found.list()).toMatchObject([{ ticks: 3_000_000 }, { ticks: 100_000, isFilling: false }]);
  for (const { number, ticks } of found.list()) {
    const source = found.source(number, 0);
    const values = new Float32Array(ticks);
    if (source) new SamplePiece(source, 0, undefined).read(1, 0, ticks, values);
    expect(Buffer.from(values.buffer).equals(Buffer.from(ramp(0, ticks).buffer))).toBe(true);
  }
  const copied = new OpenFile(2, copy);
  expect([copied.readStructure(), Buffer.from(copied.streams.read('snapshot', 0, 99)).toString()]).toEqual([
    'before',
    'before',
  ]);
  copy.close();
});

test('what ends a copy early leaves nothing behind', async () => {
  const file = DatabaseFile.create(at('a.vtxrec'));
  const run = new AbortController();
  const copying = copyRecording(
    file,
    new FileBlocks(file, new ChunkCache(memory)),
    at('copy'),
    writerAmong(() => run.abort()),
    {
      signal: run.signal,
    },
  );
  await expect(copying).rejects.toThrow('cancelled');
  file.close();
  expect(fs.readdirSync(folder)).toEqual(['a.vtxrec']);
});
