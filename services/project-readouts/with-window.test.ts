import { TestShell } from 'libs/window-manager/testing/test-shell';
import { kThemeToggleDataKey, kWindowRequests } from 'libs/window-manager/window-requests';
import { afterEach, expect, test, vi } from 'vitest';
import { kCloseTimeout, withWindow } from './with-window';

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
const settle = () => vi.advanceTimersByTimeAsync(0);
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
  await answer('a', 3);
  host.updateTheme();
  expect(shell.sent.at(-1)).toEqual([kWindowRequests.kSendDataToChild, 3, { dataKey: kThemeToggleDataKey, data: {} }]);
});

test('a window that is closed while it opens is closed once, when it is there', async () => {
  const host = new Host('b');
  void host.createWindow(initialData);
  await host.closeWindow();
  await host.closeWindow();
  await vi.advanceTimersByTimeAsync(3 * kCloseTimeout);
  expect(countOf(kWindowRequests.kCloseWindow)).toBe(0);
  await answer('b', 4);
  await vi.advanceTimersByTimeAsync(3 * kCloseTimeout);
  shell.deliver(kWindowRequests.kCloseWindowFinished, 4);
  await vi.advanceTimersByTimeAsync(3 * kCloseTimeout);
  await host.closeWindow(); // there is none
  expect([countOf(kWindowRequests.kCloseWindow), heard.splice(0)]).toEqual([1, ['closed']]);
});

test('a window does not open over another one, unless that is about to go', async () => {
  const bounds = { x: 500, y: 2, width: 300, height: 200 };
  const [watched, copy] = [new Host('c'), new Host('d')];
  void watched.createWindow(initialData);
  await answer('c', 5);
  watched.onResize(bounds);
  const openCopy = async () => {
    copy.onResize(bounds);
    void copy.createWindow(initialData);
    await settle();
    const [, , , options] = shell.sent.at(-1) ?? [];
    return (options as { bounds?: object }).bounds;
  };
  expect([await openCopy(), copy.bounds]).toEqual([undefined, undefined]);
  await answer('d', 6);
  shell.deliver(kWindowRequests.kCloseWindowFinished, 6);
  void watched.closeWindow();
  expect(await openCopy()).toEqual(bounds);
});
