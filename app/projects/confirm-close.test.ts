/*
 * Checks that questions about closing wait for one another, with message boxes that the test
 * answers itself and a recording that is busy until it is interrupted.
 */
import { BusyChecker } from 'libs/busy';
import { partialImpl } from 'libs/varn-testing/partial-impl';
import { setShell } from 'shell/page/current-shell';
import type { MessageBox, Shell } from 'shell/page/shell';
import { expect, test, vi } from 'vitest';
import { confirmClose, endQuestions, isConfirmingClose } from './confirm-close';

test('one question is open at a time, the next one is about what is left then, and none outlasts the program', async () => {
  const answers: ((button: number) => void)[] = [];
  const messageBox = vi.fn((_box: MessageBox) => new Promise<number>(answer => answers.push(answer)));
  setShell(partialImpl<Shell>({ dialogs: { messageBox } }));
  let isRecording = true;
  const interrupt = () => {
    isRecording = false;
    return true;
  };
  const activity = { isBusy: () => (isRecording ? { message: 'A recording is sampling', interrupt } : undefined) };
  new BusyChecker().registerActivity(activity);
  const forAnotherProject = confirmClose();
  const forTheWindow = confirmClose();
  await vi.waitFor(() => expect(messageBox).toHaveBeenCalledOnce());
  expect(isConfirmingClose()).toBe(true);
  // Agreeing interrupts the recording, so the second caller finds nothing busy and gets its yes
  // without a box.
  answers[0]?.(1); // "Close anyway"
  expect(await Promise.all([forAnotherProject, forTheWindow])).toEqual([true, true]);
  expect([messageBox.mock.calls.length, isConfirmingClose()]).toEqual([1, false]);

  isRecording = true;
  const open = [confirmClose(), confirmClose()];
  await vi.waitFor(() => expect(messageBox).toHaveBeenCalledTimes(2));
  // Both callers get a no: the open box is left unanswered, the waiting question is not shown, and
  // nothing is interrupted, so `isRecording` stays true.
  endQuestions();
  expect(await Promise.all(open)).toEqual([false, false]);
  expect([messageBox.mock.calls.length, isRecording]).toEqual([2, true]);
});
