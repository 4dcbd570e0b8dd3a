/*
 * Checks what becomes of a thrown value: the error made of it, the log line, the console output,
 * the notification or error screen, and the fallback whose value is returned in place of the
 * result. Each test begins with an empty log file, a silent `console.warn` and a display of mock
 * functions. The host, the display and the mocks are shared by the whole file, so they are put
 * back after each test.
 */
import { runInNewContext } from 'node:vm';
import { configureLogFileName, logFilePath } from 'libs/varn-log/log';
import { autorun, computed, observable } from 'mobx';
import { getHost, setHost } from 'shell/host/current-host';
import { HostError } from 'shell/host/host-error';
import { afterEach, beforeEach, expect, it, type MockInstance, vi } from 'vitest';
import { type ErrorDisplay, setErrorDisplay } from './error-display';
import { getErrorObject, type HowToHandle, handleError, handleErrorAsync, handlesErrors } from './handle-error';

/**
 * Kept from the start, because the last test puts a host in its place that cannot write.
 */
const host = getHost();
/**
 * `takeBackNotification` may be left out, as the display fills missing parts with functions that
 * do nothing. Answering true means that the error screen was shown.
 */
const display = { showNotification: vi.fn(), showFatalError: vi.fn(() => true) } satisfies Partial<ErrorDisplay>;
let onWarn: MockInstance;
let restoreDisplay: () => void;
beforeEach(() => {
  configureLogFileName();
  host.writeText(logFilePath(), '');
  onWarn = vi.spyOn(console, 'warn').mockImplementation(() => {});
  restoreDisplay = setErrorDisplay(display);
});
afterEach(() => {
  restoreDisplay();
  setHost(host);
  vi.restoreAllMocks();
  // The functions of `display` are made once for the file, so calls recorded in one test must not
  // count in the next.
  vi.clearAllMocks();
});

/**
 * Keeps what follows the first tab of each line and drops what stands before it, so the checks
 * depend on the messages alone. A message must fit on one line to be found whole.
 */
const logged = () => [...host.readText(logFilePath()).matchAll(/\t(.*)\n/g)].map(([, text]) => text);
/**
 * Takes a value of any kind, since a `throw` is not limited to errors.
 */
const fail = (thrown: unknown) => () => {
  throw thrown;
};
const kNotify: HowToHandle = {
  type: 'notify and log',
  id: 'project-errors-service/PROJECT_ERROR',
  title: 'Not saved',
  errorMessage: message => `Error was: ${message}`,
};

it('leaves work that succeeds alone', async () => {
  expect(handleError(() => 1)).toBe(1);
  expect(await handleErrorAsync(async () => 2)).toBe(2);
  expect(logged()).toEqual([]);
});

it('logs and warns by default', () => {
  expect(handleError(fail('no such lane'))).toBeUndefined();
  expect(logged()).toEqual(['no such lane']);
  expect(onWarn.mock.calls).toEqual([['no such lane']]);
});

// Strings and objects with a text of their own become the message, while other values are
// described. The last case is an error from another JavaScript context, which is no `instanceof`
// the `Error` here and still keeps its message.
it.each([
  ['late', 'late'],
  [{ toString: () => 'an object' }, 'an object'],
  [42, 'Value was thrown: 42'],
  [null, 'Value was thrown: null'],
  [undefined, 'Unknown error type occurred'],
  [runInNewContext("new RangeError('of another window')"), 'of another window'],
])('makes an error of %j', (thrown, message) => expect(getErrorObject(thrown).message).toBe(message));

it('notifies with the built message', () => {
  // The fallback receives the error with its original message; the built text goes to the log and
  // the notification only.
  expect(handleError(fail('disk full'), kNotify, error => error.message)).toBe('disk full');
  expect(logged()).toEqual([
    'Handling error of id: project-errors-service/PROJECT_ERROR. Error message: Error was: disk full',
  ]);
  expect(display.showNotification).toHaveBeenCalledWith('project-errors-service/PROJECT_ERROR', {
    details: 'Error was: disk full',
    title: 'Not saved',
    actions: [],
    onceOnly: undefined,
  });
});

it('marks the project and shows the error screen when the failure is fatal', () => {
  const project = { error: false };
  // The `title` function is given the message, and its text ends up as the description, the fourth
  // argument of the screen. The heading is the same for both failures. Without a title, the log
  // line has one part less.
  handleError(fail('bad record'), { type: 'fatal', project, projectPaths: '/a', title: text => `About ${text}` });
  handleError(fail('bad record'), { type: 'fatal' });
  expect(project.error).toBe(true);
  expect(logged()).toEqual([
    'Fatal error encountered,bad record,About bad record',
    'Fatal error encountered,bad record',
  ]);
  const title = 'A problem was encountered';
  expect(display.showFatalError.mock.calls).toEqual([
    [title, 'bad record', '/a', 'About bad record'],
    [title, 'bad record', undefined, undefined],
  ]);
});

it('still runs the fallback of a fatal failure before there is a window to show it', () => {
  const onTrace = vi.spyOn(console, 'trace').mockImplementation(() => {});
  // For one call only, as if no user-interface store had been set. The failure then goes to
  // `console.trace`, and the fallback still gives the result.
  display.showFatalError.mockReturnValueOnce(false);
  expect(handleError(fail('early'), { type: 'fatal' }, () => 'fallback')).toBe('fallback');
  expect(onTrace).toHaveBeenCalledOnce();
});

it('waits for reactions to end before it handles their failures', async () => {
  const count = observable.box(0);
  const onFail = vi.fn(() => 'dropped');
  // Runs while MobX is evaluating the computed value, so the reaction gets undefined at once, and
  // what `onFail` returns is not used as the value.
  const shown = computed(() => handleError(fail(`bad ${count.get()}`), undefined, onFail));
  const results: unknown[] = [];
  const stop = autorun(() => results.push(shown.get()));
  expect(results).toEqual([undefined]);
  expect(onFail).not.toHaveBeenCalled();
  // The handling has been put off until after the reaction, so the test lets a timer pass before
  // it looks for the log line.
  await new Promise(resolve => setTimeout(resolve, 1));
  stop();
  expect(onFail).toHaveBeenCalledOnce();
  expect(logged()).toEqual(['bad 0']);
});

it('settles after the fallback of asynchronous work, with its failure if it has one', async () => {
  const work = handleErrorAsync(
    async () => fail('late')(),
    kNotify,
    async () => 'fallback',
  );
  // One microtask is too short for the failure to have been handled, so no notification is there
  // yet.
  await Promise.resolve();
  expect(display.showNotification).not.toHaveBeenCalled();
  expect(await work).toBe('fallback');
  expect(display.showNotification).toHaveBeenCalledOnce();
  // This work throws when it is called instead of returning a rejected promise. The caller gets
  // `b`, the failure of the fallback, and not the `a` that led to it.
  await expect(handleErrorAsync(fail('a'), undefined, fail(new Error('b')))).rejects.toThrow('b');
});

it('gives a declared method its object', () => {
  class Plugin {
    name = 'Filter';
    /**
     * The message function gets the instance as its second argument, so `Filter` can stand in the
     * log line. The fallback's -1 becomes the return value of `order`.
     */
    @handlesErrors({ type: 'warn and log', errorMessage: (text, self: Plugin) => `${self.name}: ${text}` }, () => -1)
    order(step: number): number {
      throw new Error(`no step ${step}`);
    }
  }
  expect(new Plugin().order(3)).toBe(-1);
  expect(logged()).toEqual(['Filter: no step 3']);
});

it('runs the fallback when even the log cannot be written', () => {
  vi.spyOn(console, 'error').mockImplementation(() => {});
  // Both writing the file and making its folder fail, so logging the error fails as well; the
  // caller must get the fallback's value all the same.
  setHost({ ...host, writeText: fail(new HostError('EROFS', 'EROFS')), makeFolder: fail(new Error('EACCES')) });
  expect(handleError(fail('x'), undefined, () => 'fallback')).toBe('fallback');
});
