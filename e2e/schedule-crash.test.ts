/*
 * Kills the main window, or stops the whole program, at different stages of a scheduled recording
 * and checks what the next window says. A schedule that was still waiting has to be enabled again,
 * while a recording already running goes on without its window. The last test stops a scheduled
 * recording from the small window. Schedules are set on the scheduler model with times relative to
 * now, so `canSample` has to have passed before one is made.
 */
import { expect, test } from 'vitest';
import { type App, startApp } from './harness';

/**
 * The `?.` after `project` matters after a crash, when a window can come up with no project open.
 */
const kRecording = '__varn.project?.getActiveRecording()';
const kScheduler = `__varn.project.getProjectModelById('Scheduled Recordings Model')`;

const canSample = (app: App) => app.page.waitForFunction(`${kRecording}?.canSample`);

/** Records once, so many seconds from now. */
const schedule = (app: App, start: number, end: number) =>
  app.page.evaluate(`(scheduler => {
    const now = scheduler.startDate.constructor.now();
    scheduler.setSchedulerMode('single');
    scheduler.singleInterval.setScheduleState(now.plus({ seconds: ${start} }), now.plus({ seconds: ${end} }));
    void scheduler.sampler.runScheduler();
  })(${kScheduler})`);

test('what a schedule records goes on when the window crashes, and the next window tells of it', async () => {
  const app = await startApp();
  await canSample(app);
  // An hour ahead, so nothing is recorded yet when the window is killed.
  await schedule(app, 3600, 7200);
  await app.page.waitForFunction(`${kRecording}.deviceManager.isMonitoring`);
  await app.killPage();
  await app.findMainPage();
  await app.seeText('Enable the schedule again');
  await canSample(app);
  // The lost schedule is reported but must not start sampling by itself.
  expect(await app.page.evaluate(`${kRecording}.isSampling`)).toBe(false);

  // Starts in a second and ends in an hour, so it is recording through both crashes that follow.
  await schedule(app, 1, 3600);
  // Waits for samples in the block, so that the crash hits a recording under way and not one about
  // to start.
  await app.page.waitForFunction(`${kRecording}.dataset.blockLengths[0] > 500`);
  await app.killPage();
  await app.findMainPage();
  await app.seeText('What is being recorded for it ends at');
  await app.picture('schedule-lost');
  // A second crash straight after the first: the next window has no project, yet has to tell of
  // the recording.
  await app.killPage();
  await app.findMainPage();
  await app.seeText('A recording is still running');
  await app.picture('recording-without-project');
  await app.clickClose();
  await app.seeText('Closing Varnel Tarvix ends the recording.');
  // Declining keeps the program open, and the recording with it, so that the project can be opened
  // again.
  await app.answer('Do not close Varnel Tarvix');
  await (await app.find('Untitled project 1', 'listitem')).click({ count: 2 });
  await app.page.waitForFunction(`${kRecording}?.isRecording`);
  await app.menu('Commands', 'Stop Recording');
  await app.page.waitForFunction(`${kRecording}.idle`);
  // Still one block: the recording ran on through the crashes and was not started anew.
  expect(await app.page.evaluate(`${kRecording}.dataset.blockLengths.length`)).toBe(1);
}, 300_000);

test('a program that ends with the session of its user tells of the schedule when it is started again', async () => {
  const app = await startApp();
  await canSample(app);
  await schedule(app, 3600, 7200);
  await app.page.waitForFunction(`${kRecording}.deviceManager.isMonitoring`);
  // Ends the program with `stop`, not through the Exit command of the menu.
  await app.stop();
  await app.start();
  await app.seeText('Enable the schedule again');
}, 180_000);

test('the small window stops a scheduled recording while the chart is hidden: the question shows it', async () => {
  const app = await startApp();
  await canSample(app);
  await app.click('Toggle sampling control window', 'button');
  const child = await app.window('child-window');
  await schedule(app, 1, 3600);
  await app.page.waitForFunction(`${kRecording}.dataset.blockLengths[0] > 500`);
  // Hidden before the stop is asked for, so the question has to show itself without the chart.
  await app.page.evaluate(`__varn.project.getProjectModelById('Chart').setViewVisible(false)`);
  await app.click('Start and stop recording', 'button', child);
  await app.seeText('Stopping now will interrupt the scheduled recording');
  await app.picture('schedule-question');
  await app.click('Stop recording anyway', 'button');
  // After the stop, the devices go back to monitoring.
  await app.page.waitForFunction(`${kRecording}.deviceManager.isMonitoring`);
}, 180_000);
