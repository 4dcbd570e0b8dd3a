/*
 * Checks that the files of the command line are requested at most once per loaded module. The flag
 * lives in the module, so both cases reset the modules and import again after the shell is mocked.
 */
import { expect, test, vi } from 'vitest';

test.each([
  ['once', 0, 1],
  ['not at all when one was opened already', 1, 0],
])('the files of the command line are asked for %s', async (_when, opened, sent) => {
  const send = vi.fn();
  vi.resetModules();
  vi.doMock('shell/page/current-shell', () => ({ getShell: () => ({ messages: { send } }) }));
  const { markFileArgumentAsProcessed, processAnyFileArguments } = await import('./project-ipc-requests');
  for (let i = 0; i < opened; i++) markFileArgumentAsProcessed();
  processAnyFileArguments();
  processAnyFileArguments();
  expect(send.mock.calls).toEqual(Array(sent).fill(['process-any-file-arguments']));
});
