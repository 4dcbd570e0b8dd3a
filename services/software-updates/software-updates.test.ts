// @vitest-environment jsdom
import { IBusyChecker } from 'libs/busy';
import { instances } from 'libs/factory';
import { getServices } from 'libs/service-api/services';
import { configureLogFileName } from 'libs/varn-log/log';
import { getLightNotificationStore } from 'libs/varn-state/light-notification-store';
import { getNotificationsStore } from 'libs/varn-state/notifications-store';
import { getTaskManager } from 'libs/varn-tasks/varn-task-manager';
import { TestShell } from 'libs/window-manager/testing/test-shell';
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { getCheckForSoftwareUpdatesPreference } from './software-updates-preference';

/**
 * The service talks through this shell, so it must exist before the service is loaded and
 * initialised.
 */
const shell = new TestShell('1');
const { sent } = shell;

// The service sets its timers when it loads.
vi.useFakeTimers();
vi.spyOn(console, 'warn').mockReturnValue();
configureLogFileName();
// An ordinary import would be hoisted above the switch to fake timers, and the constructor would
// then set its start delay on the real clock.
await import('./software-updates-service');
const { checkForUpdates } = await import('./update-requests');
getServices()[0].init?.();
// Runs out the start delay of the constructor, so polling and the listeners for sleep are set up
// before the first test.
vi.advanceTimersByTime(1000);

const shown = () => getLightNotificationStore().currentNotificationId;
let busy = false;
/**
 * Reads busy at the time of each question, so a test only has to set the variable.
 */
const activity = { isBusy: () => (busy ? { message: 'Sampling' } : undefined) };
for (const checker of instances(IBusyChecker)) checker.registerActivity(activity);

beforeEach(() => {
  // Emptied in place, because the shell goes on writing to this same array.
  sent.length = 0;
  busy = false;
});
// Lets short timers left by one test run out before the next. The later tests move the clock by
// minutes in all, so the hourly poll does not come due in them.
afterEach(() => void vi.advanceTimersByTime(60_000));

const kHour = 3_600_000;

it('looks every hour, but never while something is at work, asleep or against the wish of the user', () => {
  vi.advanceTimersByTime(kHour);
  expect(sent).toEqual([['check-for-updates', false]]);
  busy = true;
  // A poll that falls due while something is at work is dropped, not put off: nothing is sent
  // after busy ends.
  vi.advanceTimersByTime(kHour);
  busy = false;
  shell.deliver('suspend');
  // Three periods pass in sleep without a message. The hour after waking brings none either, as
  // the preference is off by then, so the count stays at the one from the first hour.
  vi.advanceTimersByTime(3 * kHour);
  shell.deliver('resume');
  getCheckForSoftwareUpdatesPreference().toggleCheck();
  vi.advanceTimersByTime(kHour);
  expect(sent).toHaveLength(1);
  // The preference is stored, so it is switched back for the tests that follow.
  getCheckForSoftwareUpdatesPreference().toggleCheck();
});

it('tells that there is nothing new only to whoever has asked, when nothing is at work', () => {
  // Nobody has asked yet, so this answer shows nothing. The same message further down, after a
  // request, does.
  shell.deliver('update-not-found');
  expect(shown()).toBeUndefined();
  busy = true;
  // Unlike a poll, a request by the user is kept while something is at work and sent within a
  // second of its end.
  checkForUpdates();
  expect(sent).toEqual([]);
  busy = false;
  vi.advanceTimersByTime(1000);
  expect(sent).toEqual([['check-for-updates', false]]);
  shell.deliver('update-not-found');
  expect(shown()).toBe('software-updates/running-version-is-latest');
});

it('says so when there is no connection', () => {
  // Only the next reading of onLine is false, so the following tests are online again.
  vi.spyOn(navigator, 'onLine', 'get').mockReturnValueOnce(false);
  checkForUpdates();
  expect([sent, shown()]).toEqual([[], 'software-updates/no-internet-connection']);
});

it('follows a download as a task, and offers the installer when everything has ended', () => {
  shell.deliver('update-download-started', { version: '2.0', file: '/Downloads/tarvix' });
  const [task] = getTaskManager().tasks;
  shell.deliver('update-download-progress', 0.5);
  vi.advanceTimersByTime(100);
  expect([task.name, task.progress]).toEqual(['Downloading version 2.0', 0.5]);
  busy = true;
  shell.deliver('update-download-complete');
  // The download is complete, but five seconds of work hold the notice back. It appears within a
  // second once busy is false.
  vi.advanceTimersByTime(5000);
  expect(shown()).toBeUndefined();
  busy = false;
  vi.advanceTimersByTime(1000);
  expect(shown()).toBe('software-updates/download-succeeded');
  expect(getLightNotificationStore().data).toMatchObject({ version: '2.0' });
});

// Two deliveries leave a single entry, since the service reports this error with onceOnly.
it('lists one error for an installer that is there already', () => {
  shell.deliver('update-installer-exists');
  shell.deliver('update-installer-exists');
  expect(getNotificationsStore().notifications.map(({ options }) => options.title)).toEqual([
    'Varnel Tarvix installer already exists.',
  ]);
});
