/*
 * Runs withWindow against a shell that records requests in shell.sent and answers when a test
 * delivers a message. Host writes what its hooks receive into heard, so a test can compare
 * requests, answers and hooks. Both lists are shared: sent is emptied after each test, while heard
 * has to be emptied by the tests themselves. Each host has its own request id, and the window ids
 * delivered differ between tests, so that answers reach the right host.
 */
import { TestShell } from 'libs/window-manager/testing/test-shell';
import { kThemeToggleDataKey, kWindowRequests } from 'libs/window-manager/window-requests';
import { afterEach, expect, test, vi } from 'vitest';
import { withWindow } from './with-window';

const shell = new TestShell('1');
vi.useFakeTimers();
afterEach(() => {
  shell.sent.length = 0;
});

const heard: unknown[] = [];
class Host extends withWindow(
  'readout',
  'Readout',
)(
  class {
    constructor(readonly windowRequestId: string) {}
  },
) {
  override onClose() {
    heard.push('closed');
  }
  override onReceiveData(record: object) {
    heard.push(record);
  }
}

const initialData = { dataKey: 'first', data: {} };
const countOf = (name: string) => shell.sent.filter(([sent]) => sent === name).length;
/**
 * Advancing by 0 ms lets waiting promises run on without moving the clock; it needs the fake
 * timers set above.
 */
const settle = () => vi.advanceTimersByTimeAsync(0);
/**
 * Reports the window as made, then lets open() go on to store the id and register its callbacks.
 * Messages for that id should come after this.
 */
const answer = async (requestId: string, id: number) => {
  shell.deliver(kWindowRequests.kCreateWindowFinished, requestId, id);
  await settle();
};

test('makes one window, which comes back where it was', async () => {
  const host = new Host('a');
  const made = Promise.all([host.createWindow(initialData), host.createWindow(initialData)]);
  host.sendDataTo(initialData); // dropped
  await answer('a', 2);
  await made;
  await host.createWindow(initialData);
  // Three calls of createWindow lead to one creation and one focus request.
  expect([countOf(kWindowRequests.kCreateWindow), countOf(kWindowRequests.kFocusWindow)]).toEqual([1, 1]);
  expect(countOf(kWindowRequests.kSendDataToChild)).toBe(0);

  const bounds = { x: 1, y: 2, width: 300, height: 200 };
  shell.deliver(kWindowRequests.kWindowMoved, 2, bounds);
  shell.deliver(kWindowRequests.kSendDataToMain, 2, initialData);
  shell.deliver(kWindowRequests.kCloseWindowFinished, 2); // by the user
  host.updateTheme();
  expect(heard.splice(0)).toEqual([initialData, 'closed']);
  void host.createWindow(initialData);
  await settle();
  expect(shell.sent.at(-1)).toEqual([
    kWindowRequests.kCreateWindow,
    'readout',
    'a',
    expect.objectContaining({ bounds, title: 'Readout', initialData }),
  ]);
  // The new window has id 3, and the theme record must go there, not to the closed window 2.
  await answer('a', 3);
  host.updateTheme();
  expect(shell.sent.at(-1)).toEqual([kWindowRequests.kSendDataToChild, 3, { dataKey: kThemeToggleDataKey, data: {} }]);
});

test.each([
  ['opened and closed', ['open', 'close', 'close'], { opened: 1, closed: 1, heard: ['closed'] }],
  ['opened, closed and opened', ['open', 'close', 'open'], { opened: 1, closed: 0, heard: [] }],
  ['opened and closed twice', ['open', 'close', 'open', 'close'], { opened: 1, closed: 1, heard: ['closed'] }],
])('while a window is being made it is %s: the last wish counts', async (_what, wishes, expected) => {
  const host = new Host('b');
  for (const wish of wishes) {
    // Not awaited: the promise waits for the answer delivered below, so the loop would hang.
    // closeWindow can be awaited because it returns at once while there is no id.
    if (wish === 'open') void host.createWindow(initialData);
    else await host.closeWindow();
  }
  // Nothing can be closed before the window has an id, so the wishes have merely been noted so
  // far.
  expect(countOf(kWindowRequests.kCloseWindow)).toBe(0);
  await answer('b', 4);
  if (expected.closed) shell.deliver(kWindowRequests.kCloseWindowFinished, 4);
  await settle();
  const [opened, closed] = [kWindowRequests.kCreateWindow, kWindowRequests.kCloseWindow].map(countOf);
  expect({ opened, closed, heard: heard.splice(0) }).toEqual(expected);
  // Ends the window that the case 'opened, closed and opened' leaves behind; the next line drops
  // the 'closed' this causes.
  shell.deliver(kWindowRequests.kCloseWindowFinished, 4);
  heard.length = 0;
  await host.closeWindow(); // there is none
  expect([countOf(kWindowRequests.kCloseWindow), heard]).toEqual([closed, []]);
});

test('a window that is wanted again while it closes is followed by another one, in the life of its owner', async () => {
  const host = new Host('e');
  void host.createWindow(initialData);
  await answer('e', 7);
  void host.closeWindow();
  void host.createWindow(initialData);
  // The end of window 7 finds a new wish, so followWish opens window 8 without calling onClose.
  shell.deliver(kWindowRequests.kCloseWindowFinished, 7);
  await settle();
  await answer('e', 8);
  expect([host.id, countOf(kWindowRequests.kCreateWindow), heard.splice(0)]).toEqual([8, 2, []]);
  shell.deliver(kWindowRequests.kCloseWindowFinished, 8); // by the user
  expect([host.canBeCreated, heard.splice(0)]).toEqual([true, ['closed']]);
});

test('a window does not open over another one, unless that is about to go', async () => {
  const bounds = { x: 500, y: 2, width: 300, height: 200 };
  const [watched, copy] = [new Host('c'), new Host('d')];
  void watched.createWindow(initialData);
  await answer('c', 5);
  watched.onResize(bounds);
  const openCopy = async () => {
    // Set anew at each call, because open() clears bounds that would hide another window.
    copy.onResize(bounds);
    void copy.createWindow(initialData);
    await settle();
    const [, , , options] = shell.sent.at(-1) ?? [];
    return (options as { bounds?: object }).bounds;
  };
  expect([await openCopy(), copy.bounds]).toEqual([undefined, undefined]);
  await answer('d', 6);
  // Ends the first copy, or the next createWindow would just focus it.
  shell.deliver(kWindowRequests.kCloseWindowFinished, 6);
  // Its closing is left unanswered: the window is still there but marked as about to go, so the
  // copy may keep the same bounds.
  void watched.closeWindow();
  expect(await openCopy()).toEqual(bounds);
});
