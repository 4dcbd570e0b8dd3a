/*
 * Runs the small sampling control window beside the main one and checks that its button starts and
 * stops the active recording. The hidden widgets have to stay hidden when the window is closed and
 * opened again. After a crash of the main window, the small one has to be there and work with the
 * new main window. Results are read from the project in the main page, so `waitForUnit` comes
 * first in each test, and again after the crash.
 */
import { expect, test } from 'vitest';
import { type App, startApp } from './harness';

/**
 * Asks for the active recording anew at each use, so it also holds for the page that follows a
 * crash.
 */
const kRecording = '__varn.project.getActiveRecording()';

const waitForUnit = (app: App) => app.page.waitForFunction(`${kRecording}?.canSample`);

test('the sampling control window starts and stops the active recording, and keeps what the user hides', async () => {
  const app = await startApp();
  await waitForUnit(app);
  await app.click('Toggle sampling control window', 'button');
  const child = await app.window('child-window');
  await app.seeText('Recording 1', child);
  await app.seeText('Quick Annotations', child);

  // As one opens a file: one gesture is one command.
  await (await app.find('Start and stop recording', 'button', child)).click({ count: 2 });
  await app.page.waitForFunction(`${kRecording}.isRecording`);
  await app.seeText('Stop', child);
  await app.picture('sampling-control-light', child);
  await app.menu('View', 'Theme', 'Dark');
  await app.until(
    async () => (await child.evaluate('document.documentElement.dataset.theme')) === 'dark',
    'the dark theme',
  );
  await app.picture('sampling-control-dark', child);
  await app.picture('chart-with-sampling-control');
  await (await app.find('Start and stop recording', 'button', child)).click({ count: 2 });
  await app.page.waitForFunction(`!${kRecording}.isSampling`);
  // Had the second click of the stopping gesture started a recording again, there would be a
  // second block.
  expect(await app.page.evaluate(`${kRecording}.dataset.blockLengths.length`)).toBe(1);

  await app.click('Show or hide widgets', 'button', child);
  await app.picture('sampling-control-widgets', child);
  await app.click('Quick Annotations', 'checkbox', child);
  await app.click('Stimulator Control', 'checkbox', child);
  // The message has to appear once these two are unchecked.
  await app.seeText('All widgets are hidden.', child);
  await app.press('Escape', child);
  await app.click('Close window', 'button', child);
  // The shortcut below is meant to open the window, so the window has to be closed by then.
  await app.page.waitForFunction(`!__varn.project.windows.windows[0].isOpen`);
  await app.press('Control+Shift+KeyC');
  await app.seeText('All widgets are hidden.', await app.window('child-window'));
}, 180_000);

test('the sampling control window comes back with a main window that has crashed', async () => {
  const app = await startApp();
  await waitForUnit(app);
  await app.click('Toggle sampling control window', 'button');
  await app.seeText('Recording 1', await app.window('child-window'));
  await app.killPage();
  // From here `app.page` has to be the new main page; the waits after it would otherwise go to the
  // one that was killed.
  await app.findMainPage();
  await waitForUnit(app);
  await app.click('Start and stop recording', 'button', await app.window('child-window'));
  await app.page.waitForFunction(`${kRecording}.isRecording`);
}, 180_000);
