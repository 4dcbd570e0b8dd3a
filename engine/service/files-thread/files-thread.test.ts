import fs from 'node:fs';
import os from 'node:os';
import path from 'node:path';
import { kCommitFiles, kMakeRecording, kWaitForFiles, kWriteStream } from 'engine/protocol/file-messages';
import { decodeFrame, encodeFrame, type ToPage, titleOf } from 'engine/protocol/frames';
import type { Call, Request } from 'engine/protocol/message';
import { kDatasetEvent, kReadAround, kReadItems } from 'engine/protocol/sample-messages';
import { buildThread } from 'engine/testing/build-thread';
import { blockSetup } from 'engine/testing/sample-into';
import { getHost } from 'shell/host/current-host';
import { afterAll, beforeAll, expect, onTestFinished, test, vi } from 'vitest';
import { Clock } from '../clock';
import { MemoryBudget } from '../memory-budget';
import { registerLiveParts } from '../parts';
import { ChunkCache } from '../samples/chunk-cache';
import { FileBlocks } from '../samples/file-blocks';
import { type Arrived, Service } from '../service';
import { DatabaseFile } from '../storage/database-file';
import { beginThread } from './begin-thread';
import { FilesThread } from './files-thread';
import { FilesThreads } from './files-threads';
import { Lateness } from './lateness';
import type { ToFiles } from './messages';

let slow: Awaited<ReturnType<typeof buildThread>>;
const folder = fs.mkdtempSync(path.join(os.tmpdir(), 'files-thread-'));
beforeAll(async () => {
  slow = await buildThread('engine/testing/slow-files-thread.ts');
});
afterAll(() => {
  slow.remove();
  fs.rmSync(folder, { recursive: true });
});

const kSetup = blockSetup([{ setup: { defaultName: 'ECG' } }]);

/** A service whose files' thread has a slow drive, and what it tells its page. */
function startService() {
  const clock = new Clock();
  const service = new Service(clock, line => console.error(line));
  const live = registerLiveParts(service, () => files.handOver);
  const data = { facts: getHost().facts, replacesSilent: false, firstNumber: 0 };
  const thread = beginThread(slow.script);
  const files: FilesThreads = new FilesThreads(
    service,
    live.stores,
    () => new FilesThread(thread, data, service, new Lateness(clock, () => {}), live.stores),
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
  return { clock, service, stores: live.stores, files, worker: thread.worker, events, ask };
}

test('while a slow drive takes one commit after the other, nobody waits for it, and in the end it has everything', async () => {
  const { clock, stores, files, events, ask } = startService();
  const number = 7;
  const begun = performance.now();
  void ask(kMakeRecording, { folder, id: 'a.vtxrec', number, structure: '{}' });
  const store = stores.get(number);
  const letGo = store.hold();
  const writer = store.begin(kSetup);
  const piece = { store: number, block: writer.block.number, place: 0, first: 0 };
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
  expect(performance.now() - begun, 'the file is still being made').toBeLessThan(900);

  void ask(kWriteStream, { file: number, stream: 's', bytes: Uint8Array.of(7), position: 0, isCommitted: false });
  await ask(kCommitFiles, { files: [number] });
  append(200_100, 200_200);
  writer.end();
  letGo();
  expect(await files.end(10_000)).toBe(true);
  clock.stop();

  const found = DatabaseFile.open(path.join(folder, 'a.vtxrec'));
  expect(new FileBlocks(found, new ChunkCache(new MemoryBudget(1e6))).list()).toMatchObject([{ ticks: 200_200 }]);
  expect(found.prepare('select bytes from stream_part').pluck().get()).toEqual(Buffer.of(7));
  found.close();
});

test('what is recorded gets into its file while a slow drive is never done with what the page commits', async () => {
  const { clock, service, stores, worker, ask } = startService();
  for (const [number, id] of ['b.vtxrec', 'c.vtxrec'].entries()) {
    await ask(kMakeRecording, { folder, id, number, structure: '{}' });
  }
  const writer = stores.get(0).begin(kSetup);
  writer.append(0, new Float32Array(500));
  writer.publish();
  const commits = Array.from({ length: 6 }, async (_, position) => {
    void ask(kWriteStream, { file: 1, stream: 's', bytes: Uint8Array.of(7), position, isCommitted: false });
    void ask(kCommitFiles, { files: [1] });
    await ask(kWaitForFiles, {}); // the next commit cannot take this one along
  });
  await commits[4];
  service.die = () => {};
  await worker.terminate();
  clock.stop();
  const found = DatabaseFile.open(path.join(folder, 'b.vtxrec'));
  expect(new FileBlocks(found, new ChunkCache(new MemoryBudget(1e6))).list()).toMatchObject([{ ticks: 500 }]);
  found.close();
});

test('a thread that had nothing to do is not stuck, and one that ends by itself takes the service with it', async () => {
  const service = new Service(new Clock(0));
  const { stores } = registerLiveParts(service, () => () => {});
  const data = { facts: getHost().facts, replacesSilent: false, firstNumber: 0 };
  const start = (script: URL) =>
    new FilesThread(beginThread(script), data, service, new Lateness(service.clock, () => {}), stores);
  const thread = start(slow.script);
  const longAfter = performance.now() + 60_000;
  const now = vi.spyOn(performance, 'now').mockImplementation(() => longAfter);
  onTestFinished(() => void now.mockRestore());
  thread.turnTo(undefined);
  expect(thread.isStuck).toBe(false);
  expect(await thread.end(10_000)).toBe(true);

  vi.spyOn(console, 'error').mockImplementationOnce(() => {});
  const died = new Promise<void>(resolve => {
    service.die = resolve;
  });
  start(new URL('data:text/javascript,throw new Error("Out of memory")'));
  await died;
});

test('a page that comes while the drive may never answer gets another thread; the first one goes on, also with a page that opens its project', async () => {
  const service = new Service(new Clock(0));
  const { stores } = registerLiveParts(service, () => files.handOver);
  const made: { isStuck: boolean; handed: string[] }[] = [];
  const files: FilesThreads = new FilesThreads(service, stores, () => {
    const thread = {
      isStuck: false,
      handed: [] as string[],
      turnTo: (page: unknown) => thread.handed.push(page ? 'page came' : 'page went'),
      handOver: ({ kind }: ToFiles) => thread.handed.push(kind),
      pass: ({ frame }: Arrived) => thread.handed.push(titleOf(frame).name),
      end: () => Promise.resolve(!thread.isStuck),
    };
    made.push(thread);
    return thread as unknown as FilesThread;
  });
  const handed = () => made.map(({ handed }) => handed.splice(0));
  let order = 0;
  const pageComes = () => {
    order = 0;
    service.connect({ send: () => {} });
  };
  const ask = <Question>({ name }: Call<Question, unknown> | Request<Question, unknown>, body: Question) =>
    service.receive(encodeFrame({ kind: 'ask', name, body }, { order: order++, id: 0 }), () => {});

  pageComes();
  ask(kMakeRecording, { folder: '/rats', id: 'a.vtxrec', number: 7, structure: '{}' });
  const letGo = stores.get(7).hold();
  expect(handed()).toEqual([['page came', kMakeRecording.name, 'hold']]);
  const [first] = made;
  if (first) first.isStuck = true;
  pageComes();
  pageComes();
  letGo();
  ask(kWaitForFiles, { folder: '/rat' });
  expect(handed()).toEqual([
    ['page went', 'let go'],
    ['page came', 'page went', 'page came', kWaitForFiles.name],
  ]);
  ask(kWaitForFiles, { folder: '/rats' });
  expect(handed()).toEqual([['page came', kWaitForFiles.name], ['page went']]);
  pageComes();
  expect(handed()).toEqual([['page went'], ['page came']]);
  expect(await files.end(0)).toBe(false);
});
