/*
 * Checks how SamplingErrors turns the notifications of a store into the messages, buttons and open
 * or closed popup of one recording. The tests put notifications into a real store, read the
 * derived values back, then press or dismiss and look at what is left. Each test opens its own
 * store, so no messages pass from one to the next.
 */
import { TMessageSeverity } from 'engine/protocol/enums';
import { type NotificationOptions, NotificationsStore } from 'libs/varn-state/notifications-store';
import { observable, runInAction } from 'mobx';
import { expect, test, vi } from 'vitest';
import { SamplingErrors } from './sampling-errors';

const open = () => {
  const store = new NotificationsStore();
  const errors = new SamplingErrors({ id: 'a', status: 'ready' }, store);
  // The options come last in the spread, so a test can replace the defaults, as metadata 'b' does
  // to address another recording.
  const show = (options: NotificationOptions) =>
    store.showNotification('device-warning-options', { location: 'sampling', metadata: 'a', ...options });
  return { store, errors, show };
};

test('errors hide warnings, and equal buttons are one', () => {
  const { store, errors, show } = open();
  const pressed = vi.fn();
  const actions = [{ type: 'fixup' as const, text: 'Dismiss', performAction: pressed }];
  show({ severity: TMessageSeverity.kMessageWarn, actions: [{ type: 'ignore', text: 'Never mind' }] });
  expect([errors.showSamplingFailedReason, errors.confirmOptions, errors.dismissActionText]).toEqual([
    true,
    [],
    'Never mind',
  ]);
  show({ severity: TMessageSeverity.kMessageError, details: 'one', actions });
  show({ severity: TMessageSeverity.kMessageError, details: 'two', actions });
  show({ severity: TMessageSeverity.kMessageError, details: 'of another recording', metadata: 'b' });
  // The warning from before is still in the store, but drops out of the reasons once there are
  // errors.
  expect(errors.samplingFailedReasons.map(({ message }) => message.details)).toEqual(['one', 'two']);
  expect([errors.confirmOptions.length, errors.dismissActionText]).toEqual([1, undefined]);
  errors.confirmOptions[0]?.onConfirm();
  // One button stands for both errors, so a single press runs the action of each: two calls.
  expect(pressed).toHaveBeenCalledTimes(2);
  // The hidden warning goes with the errors; only the message for 'b' is left.
  expect(store.notifications.map(({ options }) => options.metadata)).toEqual(['b']);
});

test('a popup that was closed stays closed until there is something new', () => {
  const { store, errors, show } = open();
  const blurred = vi.fn();
  show({ actions: [{ type: 'blur', performAction: blurred }] });
  errors.setShowSamplingFailedReason(false);
  // A change in the store that does not concern sampling must not reopen the popup.
  store.showNotification('elsewhere', { location: 'status bar' });
  expect(errors.showSamplingFailedReason).toBe(false);
  errors.blurDismissOption.dismissFunction?.();
  expect([blurred.mock.calls.length, errors.samplingFailedReasons]).toEqual([1, []]);
  show({});
  expect(errors.showSamplingFailedReason).toBe(true);
  errors.setSamplingSettingsPopupOpen(true);
  expect([errors.showSamplingFailedReason, errors.samplingFailedReasons]).toEqual([false, []]);
  errors.dispose();
  show({});
  expect(errors.showSamplingFailedReason).toBe(false);
});

test('messages stay with a recording that is renamed, and a popup that was closed stays closed', () => {
  const store = new NotificationsStore();
  const recording = observable({ id: 'a', status: 'ready' as const });
  const errors = new SamplingErrors(recording, store);
  errors.samplingFailed('No hardware');
  errors.setShowSamplingFailedReason(false);
  // One action for both steps: between them the recording is already 'b' while its message is
  // still filed under 'a', and observers must not see that.
  runInAction(() => {
    recording.id = 'b';
    store.followRenamedRecording('a', 'b');
  });
  expect([errors.samplingFailedReasons.length, errors.showSamplingFailedReason]).toEqual([1, false]);
  errors.dispose();
});

// A plain string need only occur in the result, so "no fix" takes a pattern that matches nothing
// but empty text.
test.each([
  ['Input 1: Zero Required Before Sampling', 'Zero the input'],
  ["Can't configure STIMULUS front end.", 'Check your hardware and connections'],
  ['Unsupported hardware', 'Check and replace'],
  ['something else', /^$/],
  [undefined, /^$/],
])('"%s" has its fix', (reason, fix) => {
  expect(open().errors.suggestedFix(reason)).toMatch(fix);
});
