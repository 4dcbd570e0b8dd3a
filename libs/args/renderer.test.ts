/*
 * Plays the exchange of request and answer against a fake shell that replies from within `send`.
 */
import { partialImpl } from 'libs/varn-testing/partial-impl';
import { setShell } from 'shell/page/current-shell';
import type { Messages, Shell } from 'shell/page/shell';
import { expect, it } from 'vitest';
import { getMainProcessArgs, setupMainProcessArgs } from './renderer';

it('has the arguments once the main process has answered', async () => {
  // Stays in place until `once` is called, so sending before listening rejects the setup and fails
  // the test.
  let answer: (...args: unknown[]) => void = () => {
    throw new Error('asked before anyone listened');
  };
  const messages = partialImpl<Messages>({
    once: (_name, listener) => {
      answer = listener;
      return () => {};
    },
    send: () => answer({ suppressDeviceSearch: true }),
  });
  setShell(partialImpl<Shell>({ messages }));
  // The arguments are module state, so this holds only before the first setup.
  expect(getMainProcessArgs()).toBeUndefined();
  await setupMainProcessArgs();
  expect(getMainProcessArgs()).toEqual({ suppressDeviceSearch: true });
});
