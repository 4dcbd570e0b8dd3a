/*
 * Runs EngineServiceRoad against a real child process, whose script is written to a temporary
 * folder for each test. The child keeps a list of what it is sent and gives the whole list back
 * with an answer, so a test reads from one string which records arrived, in what order, and
 * whether the process is still the same one. Certain words make it die, block, report or linger. A
 * page must connect before anything is asked, since connecting is what forks the child; until then
 * a question is answered with undefined at once.
 */
import fs from 'node:fs';
import os from 'node:os';
import path from 'node:path';
import { getHost } from 'shell/host/current-host';
import { expect, onTestFinished, test, vi } from 'vitest';
import { EngineServiceRoad } from './engine-road';

/** A service that tells everything it hears, and answers what blocks. */
const service = `
  const heard = [];
  let steps = 0;
  let isStuck = false;
  process.on('disconnect', () => process.exit());
  process.on('message', record => {
    heard.push(record.kind === 'page' ? record.state : record.notes ? record.kind + ":" + record.notes : record.kind);
    if (record.message === 'die') process.exit(3);
    if (record.message === 'stand still') for (;;);
    if (record.message === 'late') process.send({ kind: 'late', file: 'a.vtxrec' });
    if (record.message === 'stuck') isStuck = true;
    if (record.message === 'note') process.send({ kind: 'notes', notes: 'at work' });
    if (record.kind === 'are you there') process.send({ kind: 'here', isStuck, isStimulating: false });
    if (record.message === 'write for long') steps = 10;
    if (record.kind === 'end') setInterval(() => steps-- > 0 || process.exit(), 100);
    if (record.ask) process.send({ kind: 'answer', ask: record.ask, message: heard.join(' '), bytes: record.bytes });
    else if (record.kind === 'message') process.send({ kind: 'message', message: 'heard ' + record.message });
  });`;

function startService() {
  // A folder for each call, so that the script of one test is not removed while another still
  // needs it.
  const folder = fs.mkdtempSync(path.join(os.tmpdir(), 'engine-road-'));
  const entry = path.join(folder, 'engine-service.cjs');
  fs.writeFileSync(entry, service);
  const lost: unknown[] = [];
  const late: unknown[] = [];
  const road = new EngineServiceRoad({
    entry,
    facts: getHost().facts,
    onLost: code => lost.push(code),
    onLate: file => late.push(file),
  });
  // The child is ended before its folder goes. Once `end` was called an exit no longer counts as a
  // loss, so the cleanup adds nothing to `lost`.
  onTestFinished(async () => {
    await road.end(1000);
    fs.rmSync(folder, { recursive: true });
  });
  // Keeps the arguments as an array, which tells two cases apart: `[undefined]` is a question that
  // was dropped, while a real answer has two elements even when it carries no bytes.
  const ask = (message: string, bytes?: Uint8Array) =>
    new Promise<[unknown, Uint8Array?]>(done => road.receive(message, bytes, (...answer) => done(answer)));
  return { road, lost, late, ask };
}

test('the service hears of every page and outlives it', async () => {
  const { road, ask } = startService();
  // `connect` runs within the promise's constructor, so the child is forked and has its start
  // record before 'hello' is sent.
  const toPage = new Promise(done => road.connect(done));
  road.receive('hello', undefined);
  expect(await toPage).toBe('heard hello');
  road.pageEnded('crashed');
  road.pageEnded('closed');
  road.connect(() => {});
  road.connect(() => {});
  const [heard, bytes] = await ask('?', new Uint8Array([1, 2]));
  // One 'start' means one process throughout. 'closed' is missing because the page had already
  // ended with 'crashed'; 'reloaded' comes from the last `connect`, which found a page still open.
  expect(heard).toBe('start began message crashed began reloaded began message');
  expect([...(bytes ?? [])]).toEqual([1, 2]);
});

test('a page that waits for an answer is set free when the service dies, and the next page has a new one with all plug-ins', async () => {
  const { road, lost, ask } = startService();
  road.connect(() => {});
  road.offerPlugin('device.js', '');
  expect(await ask('die')).toEqual([undefined]);
  // The 3 is what the script passes to `process.exit`. It is reported because nobody had called
  // `end`.
  await vi.waitFor(() => expect(lost).toEqual([3]));
  expect(await ask('anybody?')).toEqual([undefined]);
  road.connect(() => {});
  // The list is a new process's own. The plug-in comes from the road's store and goes out before
  // the page's 'began'. No 'reloaded' shows up, since at that moment there was no service to send
  // it to.
  expect(await ask('?')).toEqual(['start plug-in began message', undefined]);
});

test('a service that stands still is noticed, keeps nobody from ending, and makes way for another one with the next page', async () => {
  const { road, lost, ask } = startService();
  await road.whenAnswering(); // there is none
  road.connect(() => {});
  await road.whenAnswering();
  const blocked = ask('stand still');
  // Silence is measured from an open question, so one must be asked that the blocked child cannot
  // answer. Without it `isSilent` would stay false, however late the clock.
  void road.whenAnswering();
  expect(road.isSilent).toBe(false);
  const now = performance.now();
  // Puts the clock 20 s ahead, past the 10 s of patience, so `isStuck` has no time left to wait
  // and gives true.
  vi.spyOn(performance, 'now').mockImplementation(() => now + 20_000);
  onTestFinished(() => void vi.restoreAllMocks());
  expect([road.isSilent, await road.isStuck()]).toEqual([true, true]);

  road.connect(() => {});
  expect(await blocked).toEqual([undefined]);
  expect(await ask('?')).toEqual(['start began message', undefined]);
  void ask('stand still');
  await road.end(100);
  // Both blocked children were given up, the first by `connect`, the second by `end` after 100 ms.
  // Giving up removes the exit listener first, so neither is told as lost.
  expect(lost).toEqual([]);
});

test('a late drive is told until its service is gone, whose notes the next one gets; stuck is only one that gets no further', async () => {
  const { road, late, ask } = startService();
  road.connect(() => {});
  // The child sends its notes before the answer, and the channel keeps the order, so they are
  // stored once this resolves. The same holds for 'late' below.
  await ask('note');
  await ask('late');
  expect(await road.isStuck()).toBe(false);
  await ask('stuck');
  expect(await road.isStuck()).toBe(true);
  await ask('die');
  // The undefined is the lateness being withdrawn when the child exits. With no service left,
  // `isStuck` is false at once.
  expect([late, await road.isStuck()]).toEqual([['a.vtxrec', undefined], false]);
  road.connect(() => {});
  expect(await ask('?')).toEqual(['start:at work began message', undefined]);
});

test('a service that still writes is waited for, as long as it answers', async () => {
  const { road, ask } = startService();
  road.connect(() => {});
  await ask('write for long');
  const begun = performance.now();
  await road.end(400);
  // Ten idle ticks of 100 ms and an eleventh that exits make about 1100 ms. Giving up after the
  // 400 ms of patience would end well below 900, which leaves some room for inexact timers.
  expect(performance.now() - begun).toBeGreaterThan(900);
});
