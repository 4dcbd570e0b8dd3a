/*
 * Tests both kinds of child windows against a `TestShell`: project windows, which are opened
 * through 'open-win' with a model, and windows that `WindowManager` feeds with records. The tests
 * play the main process by setting `answers` or delivering events by hand, and then look at the
 * state and at what was sent. Opening takes several promise steps, so they wait with `later`
 * before delivering events for a project window.
 */
import { is } from 'libs/factory';
import { PromiseWithResolve } from 'libs/utility/promise';
import { getHost } from 'shell/host/current-host';
import { beforeEach, expect, it, onTestFinished, vi } from 'vitest';
import { getInitializationState } from './child-window/initialization-state';
import { IProjectWindow, type ProjectWindowDefinition, ProjectWindows } from './project-windows';
import { TestShell } from './testing/test-shell';
import { WindowManager, type WindowTarget } from './window-manager';

/**
 * Not handed to `ProjectWindows` anywhere here; the tests reach it through its id.
 */
@is(IProjectWindow)
class TestDefinition implements ProjectWindowDefinition {
  readonly id = 'test';
  get windowInfo() {
    return {
      componentPath: 'modules/panel',
      model: {},
      nativeWindowOptions: { width: 520, height: 700, minWidth: 232 },
    };
  }
}

let shell: TestShell;
beforeEach(() => {
  // The tests act as window '1', and the windows they open get ids from '2' on.
  shell = new TestShell('1');
});
/**
 * A timer fires after the queued microtasks, so promise steps that wait for no further answer are
 * done by then.
 */
const later = () => new Promise(resolve => setTimeout(resolve, 0));
const sentOf = (name: string) => shell.sent.filter(([sent]) => sent === name).map(([, ...args]) => args);

it('opens a project window once', async () => {
  let count = 1;
  shell.answers['open-win'] = () => String(++count);
  const windows = new ProjectWindows();
  const window = windows.get('test');
  expect([TestDefinition.name, windows.get('none')]).toEqual(['TestDefinition', undefined]);
  // The toggle comes while the window is still opening, and must not close it.
  const opened = Promise.all([window?.open(), window?.toggle()]);
  await later();
  expect(window?.isOpen).toBe(true);
  shell.deliver('window-events:2', { type: 'load-complete' });
  // Fails the parse in `takeEvent`, so it is logged and changes nothing.
  shell.deliver('window-events:2', { type: 'unknown' });
  await opened;
  const [[options]] = sentOf('open-win') as [[{ webPreferences: { additionalArguments: string[] } }]];
  // The definition names no background, so this is the active theme's, converted to hex.
  expect(options).toMatchObject({ width: 520, minWidth: 232, frame: false, backgroundColor: '#0f1216' });
  // Constructing a shell makes it the current one, here the child's, with a foreign argument in
  // front that has to be skipped. `shell` still holds the first one, where the window's listeners
  // are registered.
  new TestShell('2', { arguments: ['--other', ...options.webPreferences.additionalArguments] });
  expect(getInitializationState()).toEqual({ componentPath: 'modules/panel', themeId: 'DEFAULT' });
  new TestShell('2');
  expect(getInitializationState).toThrow('start state');

  shell.deliver('window-events:2', { type: 'closed' });
  expect(window?.isOpen).toBe(false);
  await window?.close();
  expect(sentOf('close-window')).toEqual([]);
  // Closing has also removed the listener that answered the child's requests.
  expect(shell.countListeners('win-request:2')).toBe(0);
});

it('closes windows with the project, also one that is still opening', async () => {
  const id = new PromiseWithResolve<string>();
  // The id is held back, so that `dispose` runs while the window has none that could be closed.
  shell.answers['open-win'] = () => id.promise;
  const windows = new ProjectWindows();
  const opened = windows.get('test')?.open();
  const closed = windows.dispose();
  await later();
  id.resolve('2');
  await Promise.all([opened, closed]);
  // The close request goes out once the id has come, and only once.
  expect(sentOf('close-window')).toEqual([['2']]);
});

it('opens a window again where it was, and says when it cannot', async () => {
  shell.answers['open-win'] = () => '2';
  const window = new ProjectWindows().get('test');
  // Not awaited, as no load event is delivered in this test.
  void window?.open();
  await later();
  const bounds = { x: 5, y: 6, width: 300, height: 400 };
  shell.deliver('window-events:2', { type: 'position-changed', bounds });
  await window?.close();
  shell.answers['open-win'] = () => Promise.reject(new Error('no window'));
  await expect(window?.open()).rejects.toThrow('no window');
  // The second request carries the last known bounds in place of 520 by 700, while `minWidth`
  // stays the definition's.
  expect(sentOf('open-win')[1]).toMatchObject([{ ...bounds, minWidth: 232 }]);
  expect(window?.isOpen).toBe(false);
});

it('brings back where they were the windows that a crash has closed, and no others', async () => {
  // A map in place of the storage lets the test copy the notes and put them back later.
  const notes = new Map<string, string>();
  vi.stubGlobal('localStorage', {
    getItem: (key: string) => notes.get(key) ?? null,
    setItem: (key: string, text: string) => notes.set(key, text),
    removeItem: (key: string) => notes.delete(key),
  });
  const { facts } = getHost();
  // Runs after a failure too, so neither the stub nor the changed fact reaches another test.
  onTestFinished(() => {
    vi.unstubAllGlobals();
    facts.restartedAfter = undefined;
  });
  shell.answers['open-win'] = () => '2';
  const openProject = async () => {
    const windows = new ProjectWindows();
    void windows.openAgain();
    await later();
    return windows;
  };
  const first = await openProject();
  void first.get('test')?.open();
  await later();
  const bounds = { x: 5, y: 6, width: 300, height: 400 };
  shell.deliver('window-events:2', { type: 'position-changed', bounds });
  // Copied while the window is open and its project not disposed, which is what a crash leaves
  // behind.
  const left = [...notes];

  facts.restartedAfter = 'crash';
  const second = await openProject();
  expect(sentOf('open-win')[1]).toMatchObject([{ ...bounds, minWidth: 232 }]);
  await second.dispose();
  const isOpenIn = async () => (await openProject()).get('test')?.isOpen;
  // The fact still says 'crash', but disposing the project has left nothing to bring back.
  expect(await isOpenIn(), 'closed with its project').toBe(false);

  facts.restartedAfter = undefined;
  // Puts back the notes of the open window, so only the missing crash can keep it closed.
  for (const [key, note] of left) notes.set(key, note);
  expect(await isOpenIn(), 'of an earlier run').toBe(false);
  facts.restartedAfter = 'crash';
  // The notes were not written again, so this shows that the start before has used them up.
  expect(await isOpenIn()).toBe(false);
});

it('creates windows that are fed with data, and cleans up after them', async () => {
  const manager = new WindowManager();
  const target = (windowRequestId: string) => ({ type: 'readout', windowRequestId, cleanUpWindow: vi.fn() });
  const [a, b]: (WindowTarget & { id?: number })[] = [target('a'), target('b')];
  const options = { title: '', backgroundColor: '', theme: '', initialData: { dataKey: '', data: 0 } };
  // The target has no id yet, so nothing is sent; the last line of the test checks that.
  manager.sendDataToChild(a, { dataKey: 'dropped', data: 0 });
  const ids = Promise.all([a, b].map(each => manager.createWindow(each, options)));
  // Answered in reverse order, to show that ids are matched by request id: 'a' gets 2 and 'b' gets
  // 3.
  shell.deliver('createWindowFinished', 'b', 3);
  shell.deliver('createWindowFinished', 'a', 2);
  // The manager does not set the id itself, and `windowClosed` finds a target by it.
  [a.id, b.id] = (await ids) as number[];
  expect([a.id, b.id]).toEqual([2, 3]);

  const [fromA, resized] = [vi.fn(), vi.fn()];
  manager.registerMainDataCallback({ id: 2, callback: fromA });
  manager.registerResizeCallback({ id: 3, callback: resized });
  const record = { dataKey: 'a', data: 1 };
  shell.deliver('sendMainWindowData', 2, record);
  shell.deliver('sendMainWindowData', 3, record);
  // Moves and resizes reach the same callback.
  shell.deliver('windowMoved', 3, { x: 1 });
  shell.deliver('windowResized', 3, { x: 2 });
  // A new object with the same id and callback is enough, since entries are compared by these two.
  manager.unregisterMainDataCallback({ id: 2, callback: fromA });
  shell.deliver('sendMainWindowData', 2, record);
  expect(fromA.mock.calls).toEqual([[record]]);
  expect(resized.mock.calls).toEqual([[{ x: 1 }], [{ x: 2 }]]);

  // Arrives without a call to `closeWindow`, and the target is cleaned up all the same.
  shell.deliver('closeWindowFinished', 2);
  expect(a.cleanUpWindow).toHaveBeenCalledOnce();
  // Awaited only after the finish message is delivered, because the promise waits for it.
  const closed = manager.closeWindow(b);
  shell.deliver('closeWindowFinished', 3);
  await closed;
  expect([b.cleanUpWindow, manager.openWindows]).toEqual([expect.toSatisfy(f => f.mock.calls.length === 1), []]);
  expect(sentOf('sendChildWindowData')).toEqual([]);
});
