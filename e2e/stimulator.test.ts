/*
 * Plays a stimulus through a simulated hub and reads back from the recording what its first output
 * gave out. The expressions below are text that is put together here and evaluated in the page,
 * where sees waits until one becomes true. The long test carries one protocol through editing,
 * undo, recording, muting, every way of stopping, and a restart. Later steps rely on earlier
 * values: the 4 volts read near the end come from an amplitude typed as 3 and raised once in the
 * small window.
 */
import { expect, test } from 'vitest';
import { type App, startApp } from './harness';
import { seeDrawing } from './short-recording';

/**
 * Each of the three extends the one before. As text they are evaluated anew at every use, so they
 * still hold after the program has been restarted, when the old objects are gone.
 */
const kRecording = '__varn.project.getActiveRecording()';
const kModel = `${kRecording}.accessExtension('StimulatorModel')`;
const kStage = `${kModel}.protocols[0].activeStage`;

// The function given to evaluate is sent to the page as source and runs there, so it can use
// nothing from this module except types, which vanish beforehand.
test('the stimulus waveforms are there before a project is opened', async () => {
  const app = await startApp();
  const names = await app.page.evaluate(() => {
    const { plugins } = (globalThis as unknown as { __varn: Record<string, { features: Feature[] }> }).__varn;
    return plugins!.features.filter(({ descriptor }) => descriptor.types.includes('Stimulator Waveform')).length;
  });
  expect(names).toBe(10);
});

/**
 * Only the part of a feature that the test reads.
 */
interface Feature {
  descriptor: { types: string[] };
}

/** What the first output of the hub gives out, in volts, between two moments of a block in samples. */
const readBack = (app: App, block: number, from: number, to: number): Promise<{ least: number; most: number }> =>
  app.page.evaluate(`(dataset => {
    const { id } = dataset.signals.recorded.find(({ displayName }) => displayName === 'Output 1 voltage');
    const values = [];
    for (let tick = ${from}; tick < ${to}; tick++) {
      values.push(dataset.datasetSys.getSignalValue(0, id.zorbelId, ${block}, tick));
    }
    return { least: Math.min(...values), most: Math.max(...values) };
  })(${kRecording}.dataset)`) as never;

const fill = async (app: App, field: string, value: string) => {
  await app.click(field, 'textbox');
  await app.press('Control+KeyA');
  await app.type(value);
  await app.press('Tab');
};

const sees = (app: App, expression: string) => app.page.waitForFunction(expression);
/**
 * A block that has not begun has no length yet and counts as 0, so the wait goes on until it
 * exists and is long enough.
 */
const samples = (app: App, block: number, count: number) =>
  sees(app, `(${kRecording}.dataset.blockLengths[${block}] ?? 0) > ${count}`);

// Walks through the whole life of one protocol. The order of the edits matters for the undo, and
// each start or stop is awaited in the model before the next step, so that a late one is not taken
// for its successor.
test('a stimulus is put together, previewed, played into a recording, muted and stopped, and is there again', async () => {
  const app = await startApp();
  await sees(app, `${kRecording}?.canSample`);
  await app.menu('Setup', 'Recording Devices...');
  await app.click('Add devices', 'button');
  await app.click('R-Series Hub RSER-0002', 'listitem');
  await app.click('Add devices', 'button');
  // The hub's signals have to be in the recording before it can be made the primary device.
  await sees(app, `${kRecording}.dataset.signals.recorded.length === 16`);
  await app.page.locator('[title="Make this the primary device"]').click();
  await app.press('Escape');

  await app.menu('View', 'Stimulator View');
  await app.click('Choose the outputs of "Default protocol"', 'button');
  // The unit that was the primary one has left the protocol an output of another kind.
  await app.click('Remove output 1', 'button');
  await app.click('Select output 1', 'button');
  // The button to remove the output appears only once it has been selected, so this waits for the
  // choice to take effect.
  await app.find('Remove output 1', 'button');
  await app.picture('stimulator-outputs');
  await app.press('Escape');
  await app.click('Edit Default protocol', 'button');
  await app.find('Preview', 'region');
  await app.page.select('#stimulator-waveform', 'BiphasicPulse');
  await app.seeText('Gap between phases');
  await fill(app, 'Amplitude', '3');
  await fill(app, 'Pulse width', '20');
  await fill(app, 'Frequency', '10');
  await app.click('Toggle infinity', 'button');
  // Endless repetition is kept as the number 1e9, not as Infinity.
  await sees(app, `${kStage}.activeWaveformSettings.get('commonRepeats').userValue === 1e9`);
  await seeDrawing(app, '[aria-label="Preview"]');
  await app.click('Play through waveform', 'button');
  await app.click('Pause waveform playback', 'button');
  await app.page.evaluate(`document.querySelector('[aria-label="Preview"]').scrollIntoView()`);
  await app.picture('stimulator-editor-light');

  // An expression, not a value: it is used to watch the pulse width go and come back.
  const width = `${kStage}.activeWaveformSettings.get('pulseWidth').displayValue`;
  await app.click('Protocols', 'tab');
  // Three steps back undo the endless repetition, the frequency and the pulse width, in that
  // order; the amplitude stays. Three steps forward must restore both the width of 20 and the 1e9
  // repeats.
  await app.press('Control+KeyZ');
  await app.press('Control+KeyZ');
  await app.press('Control+KeyZ');
  await sees(app, `${width} !== 20`);
  for (let i = 0; i < 3; i++) await app.press('Control+Shift+KeyZ');
  await sees(app, `${width} === 20 && ${kStage}.activeWaveformSettings.get('commonRepeats').userValue === 1e9`);

  await app.click('Toggle protocol enabled state: Off', 'button');
  await app.click('Start and stop recording', 'button');
  // More than the 500 samples that are read next, as readBack can only read what has been
  // recorded.
  await samples(app, 0, 600);
  // The second number of closeTo is a count of decimals, so 0.05 volts of deviation are allowed.
  // Both signs are expected, as the pulse has two phases.
  expect(await readBack(app, 0, 100, 500)).toEqual({ least: expect.closeTo(-3, 1), most: expect.closeTo(3, 1) });
  await app.page.evaluate(`__varn.userPreferences.setUserPreference('showStimulatorMute', true)`);
  await app.picture('stimulator-light');
  await app.menu('View', 'Theme', 'Dark');
  await app.picture('stimulator-dark');

  await app.click('Control stimulation from a small window', 'button');
  const child = await app.window('child-window');
  await app.seeText('Gap between phases', child);
  await app.click('increment-parameter-amplitude', 'button', child);
  // One step up from 3. The later readings of 4 volts depend on this click.
  await sees(app, `${kStage}.activeWaveformSettings.get('amplitude').displayValue === 4`);
  await app.picture('stimulator-widget-dark', child);
  await app.menu('View', 'Theme', 'Light');
  await app.click('Choose which parameters are shown', 'button', child);
  await app.click('Hide parameter "Delay": On', 'button', child);
  await app.picture('stimulator-widget-light', child);
  await app.click('Stop stimulus output for this protocol', 'button', child);
  // Asked of the model, as the button was pressed in the small window and the protocol belongs to
  // the main one.
  await sees(app, `!${kModel}.protocols[0].isStimulating`);
  await app.click('Start stimulus output for this protocol', 'button', child);
  await sees(app, `${kModel}.protocols[0].isStimulating`);
  await app.click('Close window', 'button', child);
  await app.menu('View', 'Theme', 'Dark');

  // A sample number 400 beyond what is recorded now, which leaves out the stretch around the
  // click. At 5000 samples it gives 5400; the test then waits for more than 5700 and reads 5400 to
  // 5599.
  const silentFrom = async () => Number(await app.page.evaluate(`${kRecording}.dataset.blockLengths[0]`)) + 400;
  await app.click('mute-protocol-toggle: Off', 'button');
  const muted = await silentFrom();
  await samples(app, 0, muted + 300);
  // Exactly 0, without tolerance: a muted output gives out nothing at all while the recording goes
  // on.
  expect(await readBack(app, 0, muted, muted + 200)).toEqual({ least: 0, most: 0 });
  await app.click('mute-protocol-toggle: On (Mute)', 'button');
  const heard = await silentFrom();
  await samples(app, 0, heard + 300);
  expect((await readBack(app, 0, heard, heard + 200)).most).toBeCloseTo(4, 1);
  const kStop = 'Stop stimulus output for this protocol';
  await app.click('Edit Default protocol', 'button');
  // Whatever popup is open, one press is a stop.
  for (const popup of ['="New stage"', '="Rename stage"', '^="Select Stage"']) {
    // Taken before the popup opens, because the press has to go to bare coordinates. It is looked
    // up anew in each round, as the layout may have moved.
    const { x, y } = await (await app.find(kStop, 'button')).clickablePoint();
    await app.page.locator(`[aria-label${popup}]`).click();
    await sees(app, `document.querySelector('[data-floating-ui-portal] *')`);
    await app.page.mouse.click(x, y);
    // One press must do both: stop the stimulus and close the popup. The stimulus is started again
    // below, so that the next popup meets a running one.
    await sees(app, `!${kModel}.protocols[0].isStimulating && !document.querySelector('[data-floating-ui-portal] *')`);
    await app.click('Start stimulus output for this protocol', 'button');
    await sees(app, `${kModel}.protocols[0].isStimulating`);
  }
  // So it is beside a dialog, which keeps every other press and key.
  const kOpenDialog = `document.querySelector('[data-dialog="open"][open]')`;
  // Also taken beforehand, since the dialog will lie over the page when the button is pressed.
  const stopAll = await (await app.find('Stop stimulus output of all enabled protocols', 'button')).clickablePoint();
  await app.press('Control+Shift+KeyO');
  await sees(app, kOpenDialog);
  await app.page.mouse.click(stopAll.x, stopAll.y);
  // Unlike a popup, the dialog has to stay open after the press.
  await sees(app, `!${kModel}.protocols[0].isStimulating && ${kOpenDialog}`);
  await app.press('Escape');
  const stopped = await silentFrom();
  await samples(app, 0, stopped + 300);
  expect(await readBack(app, 0, stopped, stopped + 200)).toEqual({ least: 0, most: 0 });
  await app.press('Control+Shift+KeyO');
  await sees(app, kOpenDialog);
  // The keys stop the recording itself, and have to do so while the dialog is open.
  await app.press('Control+Space');
  await sees(app, `!${kRecording}.isSampling`);
  await app.press('Escape');

  await app.menu('File', 'Exit');
  // The exit must be complete before the same app is started again, as the new run reads what the
  // old one has saved.
  expect(await app.ended()).toBe(0);
  await app.start();
  await sees(app, `${kRecording}?.canSample`);
  await app.click('Edit Default protocol', 'button');
  await app.seeText('Gap between phases');
  await sees(app, `document.querySelector('#StimulatorWaveformParameters-ParameterInput-pulseWidth').value === '20'`);
  await app.picture('stimulator-editor-dark');
  await app.click('Start and stop recording', 'button');
  // Block 1, because the recording that was made before the restart is still there as block 0.
  await samples(app, 1, 600);
  // Nobody has started the stimulus by hand since the restart: starting the recording is enough to
  // play the saved protocol, with its amplitude of 4.
  expect((await readBack(app, 1, 100, 500)).most).toBeCloseTo(4, 1);
  // The list of waveforms is closed, and shows no other that a key could choose.
  const waveform = `${kStage}.selectedWaveformId`;
  // On a closed list these keys could change the choice unseen. Here they must do nothing,
  // ArrowDown only opens the list, and Escape closes it with BiphasicPulse still chosen.
  await app.page.focus('#stimulator-waveform');
  for (const key of ['ArrowRight', 'PageDown', 'KeyS']) await app.press(key);
  await app.press('ArrowDown');
  await sees(app, `document.querySelector('#stimulator-waveform').matches(':open')`);
  await app.press('Escape');
  expect(await app.page.evaluate(waveform)).toBe('BiphasicPulse');
  // Where the stimulator is hidden, nothing else stops it.
  const { x, y } = await (await app.find('Start and stop recording', 'button')).clickablePoint();
  await app.page.locator('[aria-label="New stage"]').click();
  await sees(app, `document.querySelector('[data-floating-ui-portal] *')`);
  // Pressed by coordinates while the popup is open, and the recording has to stop at this first
  // press.
  await app.page.mouse.click(x, y);
  await sees(app, `!${kRecording}.isSampling`);
}, 240_000);

test('developers can change the functions of which a waveform is made', async () => {
  const app = await startApp();
  await sees(app, `${kRecording}?.canSample`);
  // The segments are hidden unless this preference is set.
  await app.page.evaluate(`__varn.userPreferences.setUserPreference('showStimulatorSegmentsUI', true)`);
  await app.menu('View', 'Stimulator View');
  await app.click('Edit Default protocol', 'button');
  await app.page.select('#stimulator-waveform', 'Constant');
  await sees(app, `document.querySelector('[aria-label="Waveform segments"]')?.textContent.includes('duration')`);
  // The second of the inputs is changed. If it were missing, nothing would be focused, and the
  // wait for the new value below would fail.
  const levels = await app.page.$$('[aria-label="Waveform segments"] [aria-label="Input"] input');
  await levels[1]?.focus();
  await app.press('Control+KeyA');
  await app.type('0.5');
  await app.press('Tab');
  const calculation = `${kModel}.protocols[0].waveformCalculationFunction`;
  // The typed value has to arrive in the source of the calculation, so this checks the way from
  // the field to the generated function.
  await sees(app, `${calculation}.calcDefinition.functionJs.includes("'Segment1_Input', 0.5")`);
  await app.click('Apply waveform', 'button');
  await app.picture('stimulator-segments');
  // Read after the waveform was applied, so the changed function must also have run without an
  // error.
  expect(await app.page.evaluate(`${calculation}.getLastError()`)).toBeUndefined();
});
