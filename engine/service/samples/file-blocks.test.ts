import fs from 'node:fs';
import os from 'node:os';
import path from 'node:path';
import type { BlockSetup, ChannelSetup } from 'engine/protocol/records';
import { kLevels, samplesBeforeTick } from 'engine/samples/levels';
import { MemorySeries } from 'engine/samples/memory-series';
import { SamplePiece } from 'engine/samples/sample-piece';
import type { SampleSource } from 'engine/samples/sample-source';
import { afterEach, beforeEach, expect, test } from 'vitest';
import { MemoryBudget } from '../memory-budget';
import { DatabaseFile } from '../storage/database-file';
import { ChunkCache } from './chunk-cache';
import { FileBlocks } from './file-blocks';

const memory = new MemoryBudget(1e8);
let folder: string;
beforeEach(() => {
  folder = fs.mkdtempSync(path.join(os.tmpdir(), 'blocks-'));
});
afterEach(() => fs.rmSync(folder, { recursive: true }));

const kRates = [1, 0.1, 0.4];
const channels = kRates.map(
  (samplesPerTick, i): ChannelSetup => ({
    id: String(i),
    defaultName: `Input ${i + 1}`,
    samplesPerTick,
    fullScale: 10,
    baseUnit: 'V',
    basePrefix: 0,
    settings: { samplesPerSec: samplesPerTick * 1000 },
  }),
);
const kSetup: BlockSetup = { secsPerTick: 0.001, startUtc: 0, zoneMinutes: 0, flags: 0, channels };
const kNoise = Float32Array.from({ length: 640_000 }, (_, i) => Math.sin(i / 700) + (i % 13));
const samplesOf = (channel: number, from: number, to: number) => kNoise.slice(from + 10 * channel, to + 10 * channel);

function readAll(source: SampleSource): Buffer {
  const piece = new SamplePiece(source, 0, undefined);
  return Buffer.concat(
    kLevels.map(level => {
      const into = new Float32Array(piece.itemCount(level));
      piece.read(level, 0, into.length, into);
      return Buffer.from(into.buffer);
    }),
  );
}

test('a file copied while its block fills opens with everything written by then, at every level', () => {
  const file = DatabaseFile.create(path.join(folder, 'a.vtxrec'));
  const blocks = new FileBlocks(file, new ChunkCache(memory));
  const filling = blocks.begin(kSetup);
  const copies: { path: string; ticks: number }[] = [];
  for (let second = 0, ticks = 0; second < 12; second++) {
    const end = ticks + 41_117;
    kRates.forEach((rate, i) => {
      filling.series[i]?.append(samplesOf(i, samplesBeforeTick(ticks, rate), samplesBeforeTick(end, rate)));
    });
    ticks = end;
    blocks.write();
    const copy = path.join(folder, `copy-${second}.vtxrec`);
    fs.copyFileSync(file.path, copy);
    copies.push({ path: copy, ticks });
  }
  blocks.end(filling);
  blocks.write();

  for (const { path: copy, ticks } of [...copies.filter((_, i) => i % 5 === 1), { path: '', ticks: 12 * 41_117 }]) {
    const opened = copy ? DatabaseFile.open(copy) : file;
    const found = copy ? new FileBlocks(opened, new ChunkCache(memory)) : blocks;
    expect(found.list()).toMatchObject([{ number: 1, ticks, isFilling: false }]);
    kRates.forEach((rate, i) => {
      const expected = new MemorySeries();
      expected.append(samplesOf(i, 0, samplesBeforeTick(ticks, rate)));
      expected.finish();
      expect(readAll(found.source(1, i) as SampleSource).equals(readAll(expected))).toBe(true);
    });
    opened.close();
  }
});

test('what the recorder of a former version left behind is there', () => {
  const file = DatabaseFile.create(path.join(folder, 'a.vtxrec'));
  const blocks = new FileBlocks(file, new ChunkCache(memory));
  const { number } = blocks.begin({ ...kSetup, channels: channels.slice(0, 1) }).block;
  blocks.write();
  file.prepare('drop table newest').run();
  const insert = file.prepare('insert into tail (series, sample, samples) values (1, ?, ?)');
  for (const from of [0, 1000]) insert.run(from, Buffer.from(kNoise.slice(from, from + 1000).buffer));

  const found = new FileBlocks(file, new ChunkCache(memory));
  expect(found.list()).toMatchObject([{ number, ticks: 2000, isFilling: false }]);
  expect(found.source(number, 0)?.chunk(1, 0)).toEqual(kNoise.slice(0, 2000));
  expect(file.prepare('select finished from block').all()).toEqual([{ finished: 1 }]);
  found.end(found.begin(kSetup));
  file.close();
});

test('short stretches and moments come from the file as from memory, while the block fills and later', () => {
  const file = DatabaseFile.create(path.join(folder, 'a.vtxrec'));
  const blocks = new FileBlocks(file, new ChunkCache(memory));
  const filling = blocks.begin({ ...kSetup, channels: channels.slice(0, 1) });
  filling.series[0]?.append(kNoise.slice(0, 200_000));
  blocks.write();
  const compare = (found: FileBlocks) => {
    const piece = new SamplePiece(found.source(1, 0) as SampleSource, 0, undefined);
    for (const [from, count] of [
      [3999, 2],
      [63_990, 20],
      [70_000, 7000],
      [199_990, 10],
    ] as const) {
      const into = new Float32Array(count);
      expect(piece.read(1, from, count, into).items).toBe(count);
      expect(into).toEqual(kNoise.slice(from, from + count));
    }
    const { count, mean } = piece.summary(1, 199_999);
    expect(count).toBe(199_998);
    expect(mean).toBeCloseTo(kNoise.subarray(1, 199_999).reduce((sum, value) => sum + value, 0) / count, 3);
  };
  compare(blocks);
  blocks.end(filling);
  blocks.write();
  compare(blocks);
  compare(new FileBlocks(file, new ChunkCache(memory)));
  file.close();
});

test('on a full disk a block that was left behind can be seen, and is closed when there is room', () => {
  const file = DatabaseFile.create(path.join(folder, 'a.vtxrec'));
  const blocks = new FileBlocks(file, new ChunkCache(memory));
  blocks.begin(kSetup).series.forEach((series, i) => {
    series.append(samplesOf(i, 0, samplesBeforeTick(50_000, kRates[i] as number)));
  });
  blocks.write();
  const { page_count: pages } = file.prepare('pragma page_count').get() as { page_count: number };
  file.prepare(`pragma max_page_count = ${pages}`).get();
  const found = new FileBlocks(file, new ChunkCache(memory));
  expect(found.list()).toMatchObject([{ ticks: 50_000, isFilling: false }]);
  expect(found.source(1, 0)?.samples).toBe(50_000);
  file.prepare('pragma max_page_count = 1000000').get();
  found.write();
  expect(file.prepare('select finished from block').all()).toEqual([{ finished: 1 }]);
  file.close();
});

test('samples that nothing needs give their room back, needed ones stay', () => {
  const file = DatabaseFile.create(path.join(folder, 'a.vtxrec'));
  const blocks = new FileBlocks(file, new ChunkCache(memory));
  const filling = blocks.begin({ ...kSetup, channels: channels.slice(0, 1) });
  filling.series[0]?.append(samplesOf(0, 0, 640_000));
  blocks.end(filling);
  blocks.write();
  const chunks = () => file.prepare('select position from chunk where level = 1 and position % 16 = 0').all().length;
  expect(chunks()).toBe(10);
  const size = fs.statSync(file.path).size;
  blocks.need([{ block: 1, first: 100_000, end: 200_000 }]);
  blocks.tidy(1000);
  expect(chunks()).toBe(3);
  expect(fs.statSync(file.path).size).toBeLessThan(0.4 * size);
  const piece = new SamplePiece(blocks.source(1, 0) as SampleSource, 100_000, 200_000);
  expect([piece.sample(0), piece.sample(99_999)]).toEqual([kNoise[100_000], kNoise[199_999]]);
  file.close();
});

test('of a slow channel the sample in force at the first needed tick stays', () => {
  const file = DatabaseFile.create(path.join(folder, 'a.vtxrec'));
  const blocks = new FileBlocks(file, new ChunkCache(memory));
  const filling = blocks.begin({ ...kSetup, channels: channels.slice(1, 2) });
  filling.series[0]?.append(kNoise.slice(0, 70_000));
  blocks.end(filling);
  blocks.write();
  // Tick 639,995 stands between samples 63,999, the last of its chunk, and 64,000.
  blocks.need([{ block: 1, first: 639_995, end: 700_000 }]);
  blocks.tidy(1000);
  expect(new SamplePiece(blocks.source(1, 0) as SampleSource, 0, undefined).sample(63_999)).toBe(kNoise[63_999]);
  file.close();
});

test('a number that the page knows is not given again, though a kill has kept its block from the file', () => {
  const file = DatabaseFile.create(path.join(folder, 'killed'), connection =>
    connection.prepare('insert into structure (id, text) values (1, ?)').run('{"lastBlock":3,"lastComment":5}'),
  );
  const blocks = new FileBlocks(file, new ChunkCache(memory));
  expect(blocks.last).toMatchObject({ block: 3, comment: 5 });
  blocks.leaveOut({ block: 4, comment: 0 });
  expect(blocks.begin(kSetup).block.number).toBe(5);
  file.close();
});
