/*
 * Runs one hub with a main window "1" and a child "2" over real message channels, while the main
 * process is a pair of mocks. What a window sends goes through the hub's handlers or on to those
 * mocks, and deliveries to a window arrive in a later task, so the tests wait for them. A fresh
 * hub and fresh windows are made before each test, which keeps handlers, listeners and the hub's
 * request count from carrying over.
 */
import type { OtherListeners } from 'shell/host/named-messages';
import { beforeEach, expect, it, vi } from 'vitest';
import { MessageHub } from './message-hub';
import { WindowMessages } from './window-messages';

let hub: MessageHub;
let main: WindowMessages;
let child: WindowMessages;
/**
 * The hub's constructor fills in `others`; by calling it, a test plays the main process sending a
 * message.
 */
const mainProcess = { send: vi.fn(), request: vi.fn(), others: undefined as OtherListeners | undefined };

beforeEach(() => {
  vi.clearAllMocks();
  hub = new MessageHub(mainProcess);
  main = new WindowMessages('1', hub);
  child = new WindowMessages('2', hub);
  hub.addMainWindow(main);
  hub.add('2', child.port);
  hub.handle('to-child', (_from, ...args) => hub.tell('2', 'news', ...args));
  // The name is cut after its first colon: "more:2:5" gives "2:5" as `rest`.
  hub.handle('more:', (_from, rest, ...args) => hub.tell('2', 'more', rest, ...args));
});

it('copies what it carries, and runs listeners later, in the order sent and of their registration', async () => {
  const heard: unknown[] = [];
  child.on('news', () => {
    heard.push('first');
    throw new Error('a listener that fails');
  });
  child.on('news', record => void heard.push(record));
  child.on('more', (rest, text) => void heard.push(rest, text));
  const log = vi.spyOn(console, 'error').mockImplementation(() => {});
  const record = { list: [1] };
  main.send('to-child', record);
  main.send('more:2:5', 'end');
  // The copy was made inside `send`, so the child still gets `[1]`.
  record.list.push(2);
  expect(heard).toEqual([]);
  await vi.waitFor(() => expect(heard).toEqual(['first', { list: [1] }, '2:5', 'end']));
  expect(log).toHaveBeenCalledOnce();
  log.mockRestore();
});

it('throws in the sender what cannot be copied', () => {
  expect(() => main.send('to-child', () => {})).toThrow(expect.objectContaining({ name: 'DataCloneError' }));
  main.on('win-request:2', () => 1);
  const ask = () => child.requestNow('win-request', { args: [() => {}] });
  expect(ask).toThrow(expect.objectContaining({ name: 'DataCloneError' }));
  expect(ask).toThrow(Error);
});

it('answers requests, with errors made anew, before whatever follows from them', async () => {
  const heard: unknown[] = [];
  main.on('news', text => void heard.push(text));
  hub.handle('open', () => {
    // Queued before the handler returns, yet heard second: the hub posts a plain result without
    // awaiting it. An `await` there would let this microtask post "after" first.
    queueMicrotask(() => hub.tell('1', 'news', 'after'));
    return 'answer';
  });
  hub.handle('fail', async () => {
    throw new TypeError('no');
  });
  main.request('open').then(answer => heard.push(answer));
  await vi.waitFor(() => expect(heard).toEqual(['answer', 'after']));
  await expect(main.request('fail')).rejects.toMatchObject({ name: 'TypeError', message: 'no' });
});

it('answers a child at once from the main window, and throws when nobody listens', () => {
  expect(() => child.requestNow('win-request', {})).toThrow('Nobody answers');
  const answer = { type: 0, value: [1] };
  const end = main.on('win-request:2', request => ({ ...answer, request }));
  // The "2" is the hub's count of such requests, not the child's id: the unanswered one above took
  // "1".
  expect(child.requestNow('win-request', { type: 'keys' })).toEqual({ ...answer, request: ['2', { type: 'keys' }] });
  end();
  expect(() => child.requestNow('win-request', {})).toThrow();
});

it('passes on to the main process what no window answers, and its messages to the main window or to all', async () => {
  mainProcess.request.mockResolvedValue('done');
  child.send('windowFocus', 2);
  expect(mainProcess.send).toHaveBeenCalledWith('windowFocus', 2);
  expect(await child.request('reload-window', {})).toBe('done');
  const heard = vi.fn();
  child.on('suspend', () => heard('child'));
  main.on('suspend', () => heard('main'));
  mainProcess.others?.tell('suspend', []);
  mainProcess.others?.tell('open-file', [{ filePath: '/a' }]); // waits for its handler
  await vi.waitFor(() => expect(heard).toHaveBeenCalledTimes(2));
  main.once('open-file', heard);
  await vi.waitFor(() => expect(heard).toHaveBeenLastCalledWith({ filePath: '/a' }));
});

it('tells a window that the engine has died also when it listens only later', async () => {
  const heard = vi.fn();
  mainProcess.others?.tell('engine-lost', [137]);
  // Gives the port time to deliver while nobody listens. Without this pause the listener could be
  // there first, and the test would not show that the message was kept.
  await new Promise(resolve => setTimeout(resolve, 20));
  main.on('engine-lost', heard);
  await vi.waitFor(() => expect(heard).toHaveBeenCalledWith(137));
});
