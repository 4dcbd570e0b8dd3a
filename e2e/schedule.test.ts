/*
 * Drives the recording schedule through its dialog and status view in one long test. A schedule is
 * typed in, enabled although its start is already past, watched until a second block comes, then
 * disabled, changed, undone and looked for again after a restart. What the user sees is awaited as
 * text, while block lengths and settings are read from the project's own model. The steps build on
 * each other: the values expected at the end are those that the undo has brought back before the
 * exit.
 */
import { expect, test } from 'vitest';
import { type App, startApp } from './harness';

/**
 * The triple click selects what the field holds, so the typed text replaces it instead of joining
 * it. Tab then leaves the field.
 */
async function fill(app: App, name: string, text: string, role?: string): Promise<void> {
  const field = await app.find(name, role);
  await field.click({ count: 3 });
  await field.dispose();
  await app.type(text);
  await app.press('Tab');
}

/** With the focus, which it takes a moment after it shows. */
const seeDialog = (app: App) =>
  app.page.waitForFunction(`(() => {
    const choice = document.getElementById('single-or-recurring-single');
    return choice && document.activeElement !== document.body && document.activeElement.contains(choice);
  })()`);

/** Numbers of blocks, and what the schedule is set to. */
const read = (app: App) =>
  app.page.evaluate(`(() => {
    const scheduler = __varn.project.getProjectModelById('Scheduled Recordings Model');
    return {
      blocks: [...__varn.project.recordings.openedRecordings[0].dataset.blockLengths],
      times: scheduler.recurringInterval.state.repeat.number,
      length: scheduler.recurringInterval.state.samplingDuration.toMillis(),
      enabled: scheduler.sampler.state.enabled,
    };
  })()`) as Promise<{ blocks: number[]; times: number; length: number; enabled: boolean }>;

test('a schedule records 2 seconds every 5 by itself, is stopped, changed, undone, and there after a restart', async () => {
  const app = await startApp();
  await app.page.waitForFunction('__varn.project?.recordings.openedRecordings.at(-1)?.canSample');
  await app.menu('Setup', 'Schedule recording...');
  await seeDialog(app);
  await app.picture('schedule-settings');
  // In minutes: 0.0333 × 60,000 is 1998 ms, the length expected after the restart. The interval
  // below, 0.0833 minutes, is just under 5 seconds.
  await fill(app, 'recording length', '0.0333');
  await fill(app, 'repeat interval', '0.0833');
  await app.page.select('[aria-label="repeat interval unit"]', 'minutes');
  await fill(app, 'recordings per day', '200');
  const now = new Date();
  // On a twelve-hour clock 0 % 12 is 0, which becomes 12: five past midnight is typed as 1205A,
  // and 13:07 as 0107P.
  const [hour, minute] = [now.getHours() % 12 || 12, now.getMinutes()].map(value => String(value).padStart(2, '0'));
  const time = await app.find('recurring schedule start time');
  await time.focus();
  await app.type(`${hour}${minute}${now.getHours() < 12 ? 'A' : 'P'}`);
  await app.seeText('200 times a day.');
  await app.picture('schedule-set');
  await app.click('Toggle enable button');
  // The start is the minute that is already running, hence the warning.
  await app.seeText('in the past');
  await app.picture('schedule-warning');
  await app.click('Enable schedule anyway');

  // Not by the pointer: the button beside it grows and shrinks with every block.
  await (await app.find('Schedule recording', 'button')).evaluate(button => (button as HTMLElement).click());
  await app.seeText('Schedule status');
  await app.seeText('2 / ');
  await app.picture('schedule-status');
  // A recording that is under way would go on.
  await app.seeText('Next recording');
  await (await app.find('Disable schedule', 'button')).evaluate(button => (button as HTMLElement).click());
  await app.seeText('No schedule is enabled');
  await app.picture('schedule-disabled');
  const { blocks, enabled } = await read(app);
  expect([enabled, blocks.length >= 2]).toEqual([false, true]);
  // The first one may have been under way already.
  expect(Math.abs((blocks[1] ?? 0) - 2000)).toBeLessThan(1000);

  await app.click('Schedule settings', 'button');
  await seeDialog(app);
  await fill(app, 'recordings per day', '300');
  await app.seeText('300 times a day.');
  // Escape closes the dialog without taking the change back: the model still holds 300 afterwards.
  await app.press('Escape');
  await app.loseText('Recording times');
  expect((await read(app)).times).toBe(300);
  await app.menu('Edit', 'Undo Set schedule settings');
  await app.page.waitForFunction(
    `__varn.project.getProjectModelById('Scheduled Recordings Model').recurringInterval.state.repeat.number === 200`,
  );
  await app.menu('File', 'Exit');
  expect(await app.ended()).toBe(0);

  await app.start();
  await app.page.waitForFunction('__varn.project?.recordings.openedRecordings.at(-1)?.canSample');
  const again = await read(app);
  expect([again.times, again.enabled, Math.round(again.length)]).toEqual([200, false, 1998]);
  // Compared with the count read before the exit, so no recorded block may get lost on the way.
  expect(again.blocks.length).toBeGreaterThanOrEqual(blocks.length);
});
