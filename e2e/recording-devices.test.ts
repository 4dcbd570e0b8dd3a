/*
 * Sets up devices and signal ranges through the dialogs and compares them with what the device
 * manager of the recording holds. A range chosen in the panel reaches the recording when it is
 * confirmed, can be undone and redone, and survives a restart. The second test starts sampling
 * while the panel is open, which locks the panel until sampling ends. Wait for the recording with
 * `isReady` before reading ranges, as that read expects the recording to exist.
 */
import { expect, test } from 'vitest';
import { type App, startApp } from './harness';
import { seeDrawing } from './short-recording';

/**
 * Gives undefined, not an error, while the chart or its view is not there.
 */
const kRecording = `__varn.project.getProjectModelById('Chart')?.chartView?.recording`;

/** Of each input of all devices. */
const readRanges = (app: App): Promise<number[]> =>
  app.page.evaluate(`${kRecording}.deviceManager.deviceProxies.flatMap(({ id }) =>
    ${kRecording}.deviceManager.deviceStreamSettings(id).map(({ inputSettings }) => inputSettings.range.value))`) as never;

const isReady = (app: App) => app.page.waitForFunction(`${kRecording}?.canSample`);

test('a unit is added, a signal is set up while it lives, and all is there when the program starts again', async () => {
  const app = await startApp();
  await isReady(app);
  await app.menu('Setup', 'Recording Devices...');
  await app.click('Add devices', 'button');
  await app.click('Quellan Q4 Q4-0001', 'listitem');
  await app.picture('devices-add');
  // The same button name a second time: the first click led to the list of units, this one adds
  // the unit picked from it.
  await app.click('Add devices', 'button');
  await app.page.waitForFunction(`${kRecording}.dataset.signals.recorded.length === 12`);
  await app.picture('devices');
  await app.press('Escape');

  await app.click('Recorded signal settings', 'button');
  await app.click('Show all sampling settings of this signal', 'button');
  await app.seeText('Right-leg drive');
  const range = `document.querySelector('select[aria-label="Range"]')`;
  await app.page.waitForFunction(`!${range}.disabled`);
  await app.page.select('select[aria-label="Range"]', '1 mV');
  // On the copy that the panel shows; the recording keeps its own until the change is applied.
  await app.page.waitForFunction(`${range}.value === '1 mV' && !${range}.disabled`);
  await seeDrawing(app, 'dialog');
  await app.picture('signal-settings');
  const before = await readRanges(app);
  // The panel already shows 1 mV, but the first input of the recording still has 0.005, which is 5
  // mV in volts. Confirming brings it to 0.001.
  expect([before.length, before[0]]).toEqual([12, 0.005]);
  await app.page.locator('#confirm').click();
  const hasRange = (wanted: number) => app.until(async () => (await readRanges(app))[0] === wanted, `range ${wanted}`);
  await hasRange(0.001);
  await app.loseText('Right-leg drive');
  await app.press('Escape');
  // Undo and redo run after the panel is gone, and take the first range from 0.001 to 0.005 and
  // back.
  await app.press('Control+KeyZ');
  await hasRange(0.005);
  await app.press('Control+Shift+KeyZ');
  await hasRange(0.001);

  const after = await readRanges(app);
  await app.menu('File', 'Exit');
  expect(await app.ended()).toBe(0);
  await app.start();
  await isReady(app);
  // Compares the ranges of all inputs, not just the one that was changed.
  expect(await readRanges(app)).toEqual(after);
}, 240_000);

test('a recording that starts while a signal is set up keeps its settings, and the changes wait for its end', async () => {
  const app = await startApp();
  await isReady(app);
  await app.click('Recorded signal settings', 'button');
  await app.click('Show all sampling settings of this signal', 'button');
  await app.seeText('Right-leg drive');
  const range = `document.querySelector('select[aria-label="Range"]')`;
  // Used before and after sampling. The second time it shows that the choice outlived the lock,
  // and that the field can be used again.
  const isChanged = `${range}?.value === '1 mV' && !${range}.disabled`;
  await app.page.waitForFunction(`!${range}.disabled`);
  await app.page.select('select[aria-label="Range"]', '1 mV');
  await app.page.waitForFunction(isChanged);

  // `void` drops the promise, so the evaluation does not wait for it and the test can look at the
  // panel meanwhile.
  await app.page.evaluate(`void ${kRecording}.setSampling(true)`);
  await app.seeText('The recording is sampling.');
  expect(await app.page.evaluate(`${range}.disabled && document.querySelector('#confirm').disabled`)).toBe(true);
  // Sampling has to be really under way before it is stopped, or the stop would meet a start that
  // is not finished.
  await app.page.waitForFunction(`${kRecording}.deviceManager.isSampling`);
  await app.page.evaluate(`void ${kRecording}.setSampling(false)`);
  await app.page.waitForFunction(isChanged);
  await app.page.locator('#confirm').click();
  // The change held back during sampling is applied by the confirmation, not lost.
  await app.until(async () => (await readRanges(app))[0] === 0.001, 'the range of the recording');
}, 180_000);
