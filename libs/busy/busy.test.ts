/*
 * Checks that the one checker of the window names the earliest activity that is still busy, and
 * that the closing prompt turns the pressed button into a yes or no. Activities are registered,
 * asked and taken back one by one, and a mocked message box stands for the user.
 */
import { instances } from 'libs/factory';
import { partialImpl } from 'libs/varn-testing/partial-impl';
import { setShell } from 'shell/page/current-shell';
import type { MessageBox, Shell } from 'shell/page/shell';
import { afterEach, expect, test, vi } from 'vitest';
import { BusyChecker, IBusyChecker, promptClose } from './index';

afterEach(() => vi.restoreAllMocks());

test('the first busy activity is named, whatever the others do', () => {
  // The checker logs the error of an activity that throws and goes on to the next, so the failing
  // one would fill the test output.
  vi.spyOn(console, 'error').mockImplementation(() => {});
  const [checker] = instances(IBusyChecker);
  expect(checker).toBe(new BusyChecker());
  expect(checker.anyBusy()).toBeUndefined();

  const failing = {
    isBusy: () => {
      throw new Error('gone');
    },
  };
  const sampling = { isBusy: () => ({ message: 'sampling' }) };
  const saving = { isBusy: () => ({ message: 'saving' }) };
  // `sampling` is registered twice, and each registration has its own entry. Taking one back
  // therefore leaves it busy until the other goes too.
  const unregister = [failing, sampling, sampling, saving].map(activity => checker.registerActivity(activity));
  unregister[1]();
  expect(checker.anyBusy()?.message).toBe('sampling');
  unregister[2]();
  expect(checker.anyBusy()?.message).toBe('saving');
  unregister[3]();
  // `failing` is still registered, but an activity that throws counts as not busy.
  expect(checker.anyBusy()).toBeUndefined();
});

test('only the closing button closes', async () => {
  // The answer is the index of the pressed button: 1 is the second, which closes.
  const messageBox = vi.fn(async (_box: MessageBox) => 1);
  setShell(partialImpl<Shell>({ dialogs: { messageBox } }));
  expect(await promptClose({ message: 'Sampling', title: '' })).toBe(true);
  expect(messageBox.mock.calls[0][0]).toMatchObject({
    title: '',
    buttons: ['Do not close Varnel Tarvix', 'Close anyway'],
    cancelId: 0,
  });

  // A blocking activity offers a single button, so only index 0 can be pressed, and the prompt
  // answers false.
  messageBox.mockResolvedValue(0);
  expect(await promptClose({ message: 'Saving', blocks: true, cancelButton: 'Wait' })).toBe(false);
  expect(messageBox.mock.calls[1][0].buttons).toEqual(['Wait']);
});
