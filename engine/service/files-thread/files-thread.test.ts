import fs from 'node:fs';
import os from 'node:os';
import path from 'node:path';
import { kCommitFiles, kOpenFile, kWriteStream, type OpenedFile } from 'engine/protocol/file-messages';
import { decodeFrame, encodeFrame, type ToPage } from 'engine/protocol/frames';
import type { Call, Request } from 'engine/protocol/message';
import { kDatasetEvent, kReadAround, kReadItems, kValuesRead } from 'engine/protocol/sample-messages';
import { buildThread } from 'engine/testing/build-thread';
import { getHost } from 'shell/host/current-host';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { Clock } from '../clock';
import { MemoryBudget } from '../memory-budget';
import { registerLiveParts } from '../parts';
import { ChunkCache } from '../samples/chunk-cache';
import { FileBlocks } from '../samples/file-blocks';
import { Service } from '../service';
import { DatabaseFile } from '../storage/database-file';
import { FilesThread } from './files-thread';
import { Lateness } from './lateness';

let slow: Awaited<ReturnType<typeof buildThread>>;
const folder = fs.mkdtempSync(path.join(os.tmpdir(), 'files-thread-'));
beforeAll(async () => {
  slow = await buildThread('engine/testing/slow-files-thread.ts');
});
afterAll(() => {
  slow.remove();
  fs.rmSync(folder, { recursive: true });
});

const kSetup = {
  secsPerTick: 0.001,
  startUtc: 0,
  zoneMinutes: 0,
  flags: 0,
  channels: [
    {
      id: '0',
      defaultName: 'ECG',
      samplesPerTick: 1,
      fullScale: 10,
      baseUnit: 'V',
      basePrefix: 1,
      settings: { samplesPerSec: 1000 },
    },
  ],
};

test('while a slow drive takes one commit after the other, nobody waits for it, and in the end it has everything', async () => {
  const clock = new Clock();
  const late: unknown[] = [];
  const service = new Service(clock, line => console.error(line));
  const live = registerLiveParts(service, (...message) => files.handOver(...message));
  const data = { facts: getHost().facts, replacesSilent: false };
  const lateness = new Lateness(clock, file => late.push(file && path.basename(file)));
  const files: FilesThread = new FilesThread(slow.script, data, service, lateness, message =>
    live.stores.take(message),
  );

  const told: (ToPage & { at: number })[] = [];
  service.connect({ send: frame => told.push({ ...decodeFrame<ToPage>(frame), at: performance.now() }) });
  const events = (name: string) => told.filter(message => message.kind === 'event' && message.name === name);
  let order = 0;
  const ask = <Question, Answer>(message: Call<Question, Answer> | Request<Question, Answer>, body: Question) =>
    new Promise<{ body: Answer; after: number }>(resolve => {
      const begun = performance.now();
      const frame = encodeFrame({ kind: 'ask', name: message.name, body }, { order: order++, id: 0 });
      service.receive(frame, answer =>
        resolve({ body: decodeFrame<{ body: Answer }>(answer).body, after: performance.now() - begun }),
      );
    });

  const file = path.join(folder, 'a.vtxrec');
  const opened = (await ask(kOpenFile, { path: file, how: 'create', isReadOnly: false })).body as OpenedFile;
  const store = live.stores.get(opened.file);
  const begun = performance.now();
  const letGo = store.hold();
  const writer = store.begin(kSetup);
  const piece = { store: opened.file, block: writer.block.number, place: 0, first: 0 };
  const append = (from: number, to: number) => {
    writer.append(
      0,
      Float32Array.from({ length: to - from }, (_, i) => from + i),
    );
    writer.publish();
  };
  append(0, 200_000);
  append(200_000, 200_100);
  expect(events(kDatasetEvent.name)).toHaveLength(3);
  const newest = await ask(kReadItems, { reads: [{ piece, level: 1, first: 200_090, count: 10 }] });
  const old = await ask(kReadAround, { places: [{ piece, sample: 100 }], reach: 2 });
  expect([[...newest.body.items].at(-1), old.body.samples]).toEqual([200_099, []]);
  expect(performance.now() - begun, 'the block is still about to begin in its file').toBeLessThan(900);

  void ask(kWriteStream, { file: opened.file, stream: 's', bytes: Uint8Array.of(7), position: 0, isCommitted: false });
  await ask(kCommitFiles, { files: [opened.file] });
  expect(events(kValuesRead.name)).toMatchObject([{ body: { samples: [Float32Array.of(98, 99, 100, 101, 102)] } }]);
  append(200_100, 200_200);
  writer.end();
  letGo();
  let steps = 0;
  expect(await files.end(10_000, () => steps++)).toBe(true);
  expect(steps).toBeGreaterThan(2);
  clock.stop();

  const found = DatabaseFile.open(file);
  expect(new FileBlocks(found, new ChunkCache(new MemoryBudget(1e6))).list()).toMatchObject([{ ticks: 200_200 }]);
  expect(found.prepare('select bytes from stream_part').pluck().get()).toEqual(Buffer.of(7));
  found.close();
});
