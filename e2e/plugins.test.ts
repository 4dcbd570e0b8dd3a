/*
 * Follows plug-ins from their files on the disk to their use in a recording, including those that
 * fail, hang or wait for a silent instrument. The tests write sources into the data folder, start
 * the program on it, authorize the plug-ins in the list and watch the effect from the page. The
 * strings are of two kinds: sources of plug-ins, and expressions for the page that are pieced
 * together into longer ones. Permission depends on the content of the files, so a test changes a
 * file to have the question asked again.
 */
import { execFileSync } from 'node:child_process';
import fs from 'node:fs';
import os from 'node:os';
import path from 'node:path';
import { expect, onTestFinished, test } from 'vitest';
import { type App, startApp } from './harness';
import { kChart, openSignalPage, patiently, recordShortly } from './short-recording';

const kDataset = `${kChart}.recording.dataset`;
const kCanvas = '[aria-label="Calculation canvas"]';
const kStage = `${kChart}.recording.accessExtension('StimulatorModel').protocols[0].activeStage`;

/**
 * The source imports a neighbouring file without naming its extension, so it runs only if the
 * plug-in is loaded with its whole folder. half(2) makes the first argument of the segment 1, and
 * the description of the input is the text that is looked for in the protocol editor.
 */
const kBlip = (name: string) => `
  import { half } from './half';

  class Blip {
    name = 'Blip';
    displayName = '${name}';
    type = 'Stimulator Waveform';
    inputs = [{ name: 'width', description: 'Width of the blip', type: 'number', unit: 's', default: 0.1 }];
    outputs = [{ name: 'Waveform' }];
    apply([width], play) {
      return { Waveform: play.Train(1, 1, 0, 0, 0, play.Segment(half(2), width, 'Blip')) };
    }
    supportsCapabilities() {
      return { supported: true };
    }
  }
  export const features = () => [new Blip()];
`;
/**
 * The type annotation makes this TypeScript and not plain JavaScript, so the imported file has to
 * be compiled too.
 */
const kHalf = 'export const half = (x: number) => x / 2;';
/** Runs in the engine. */
const kCounter = `
  import { basename } from 'node:path';
  import { half } from './half';

  const model = { modelName: 'Counter', serial: 'CNT-1', inputs: [{ kind: 'inputAmp', name: 'Count' }] };
  class Counter {
    getDeviceClassName() { return 'CounterClass'; }
    getDeviceModels() { return [model]; }
    sample(input: number, seconds: number) { return half(seconds) + basename('').length; }
  }
  export const getDeviceClasses = () => [new Counter()];
`;
/**
 * Plain JavaScript with exports, in contrast to the TypeScript plug-ins. The factor 3 is what
 * isTripled measures later.
 */
const kTriple = `
  exports.features = () => [{
    name: 'Triple',
    type: 'Channel Calculation Function',
    inputs: [{ name: 'Source', type: 'source' }],
    outputs: [{ name: 'Result' }],
    apply: ([source], calculations) => ({ Result: calculations.Scale(source, 3) }),
  }];
`;

/**
 * Has to be called within a running test, as onTestFinished registers the removal with that test.
 * The removal is tried again a few times, since a process that is just ending can still hold
 * files.
 */
function makeData(): string {
  const data = fs.mkdtempSync(path.join(os.tmpdir(), 'varnel-e2e-'));
  onTestFinished(() => fs.rmSync(data, { recursive: true, force: true, maxRetries: 5 }));
  return data;
}
/**
 * Creates the folders on the way and replaces a file that exists, so the same call serves to
 * install a plug-in and to change it.
 */
function put(data: string, file: string, text: string): void {
  const target = path.join(data, 'home', 'Documents', 'Varnel Tarvix', 'Plugins', file);
  fs.mkdirSync(path.dirname(target), { recursive: true });
  fs.writeFileSync(target, text);
}

/**
 * Gives the text of an expression, not a result: it is put into evaluate for the state of the
 * moment or into waitForFunction to wait for it.
 */
const has = (name: string) => `__varn.plugins.features.some(({ descriptor }) => descriptor.name === '${name}')`;
const waiting = (name: string) => `${name}: Does not run until you authorize it`;

/**
 * The list of plug-ins has to be open and the named one still waiting. Nothing here waits for the
 * plug-in to load, so callers that need it wait for its feature afterwards.
 */
async function authorize(app: App, name: string): Promise<void> {
  await app.click(waiting(name), 'listitem');
  await app.click('Authorize this plugin', 'button');
}

/**
 * Scrolls first, because the box is measured from the corner of the visible page and the mouse can
 * reach only what is in view. A box at x = 100 with a width of 40 gives 120. An element without a
 * box ends the test with its selector in the message.
 */
const middleOf = async (app: App, selector: string) => {
  const element = await app.page.waitForSelector(selector, patiently);
  await element?.scrollIntoView();
  const { x, y, width, height } = (await element?.boundingBox()) ?? expect.fail(`${selector} is not shown`);
  return { x: x + width / 2, y: y + height / 2 };
};

test('a waveform and a calculation function run once the user has said so, and are used', async () => {
  const data = makeData();
  put(data, 'Stimulator Waveforms/Blip/Blip.ts', kBlip('Blip'));
  put(data, 'Stimulator Waveforms/Blip/half.ts', kHalf);
  put(data, 'Calculations/Triple/Triple.js', kTriple);
  const app = await startApp({ data });
  const { page } = app;
  // The list opens by itself.
  await app.find(waiting('Triple'), 'listitem');
  // Pulse is in none of the files written here: that it is found shows that the features are
  // loaded, so the other two are absent for want of permission and not because it is too early.
  expect(await page.evaluate(`[${has('Pulse')}, ${has('Blip')}, ${has('Triple')}]`)).toEqual([true, false, false]);
  await app.picture('plugins-waiting');
  await authorize(app, 'Triple');
  await page.waitForFunction(has('Triple'), patiently);
  await authorize(app, 'Blip');
  await page.waitForFunction(has('Blip'), patiently);
  await app.picture('plugins-loaded');
  await app.press('Escape');

  // Comes before the calculation is added, so that there are values from which it can be
  // calculated.
  await recordShortly(app);

  await openSignalPage(app, 'Pressure', 'Add signal calculation');
  await app.click('Choose calculation type: No calculation');
  await (await app.find('Smoothing')).hover();
  await app.click('Smooth');
  await app.click('Customize...', 'button');
  await app.click('Custom functions');
  const from = await middleOf(app, '[role="listitem"][aria-label="Triple"]');
  // The function is to be dropped between the output of the smoothing and the node of the result,
  // so both are measured to find the place. With smooth.x = 200 and output.x = 455 the mouse goes
  // to (200 + 455 - 55) / 2 = 300.
  const smooth = await middleOf(app, `${kCanvas} [data-notch="SmoothSeconds output 0"]`);
  const output = await middleOf(app, `${kCanvas} [data-testid="graph-node-content"][title]`);
  await page.mouse.move(from.x, from.y);
  await page.mouse.down();
  // Moves in eight steps, since a single jump would give the page just one move event to follow
  // the drag by.
  await page.mouse.move((smooth.x + output.x - 55) / 2, (smooth.y + output.y) / 2, { steps: 8 });
  // The button is let go only when the page shows that a drop here inserts the function; sooner,
  // it might land beside the connection.
  await page.waitForSelector('[data-testid="insert-affordance"]', patiently);
  await page.mouse.up();
  await page.waitForSelector(`${kCanvas} [data-notch="Triple output 0"]`, patiently);
  await app.picture('plugins-function');
  await page.click('::-p-xpath((//*[@id="confirm"])[last()])'); // the panel below has one of its own
  // Builds an expression for the mean of the 2000 ticks from 500 to 2499 in block 0, so the
  // recording has to be at least 2500 ticks long. The argument is appended to 'signals.', which
  // lets it be an index as well as a search by name.
  const mean = (kind: string) => `((dataset, signal) => {
    let sum = 0;
    for (let tick = 500; tick < 2500; tick++) sum += dataset.datasetSys.getSignalValue(0, signal.id.zorbelId, 0, tick);
    return sum / 2000;
  })(${kDataset}, ${kDataset}.signals.${kind})`;
  // Still text: the mean of the source is calculated again in the page each time isTripled is
  // evaluated. Means of 30.5 and 10 give 3.05 and pass, 31.5 and 10 give 3.15 and do not. Means
  // are compared because smoothing alters the single values.
  const pressure = mean(`recorded.find(({ displayName }) => displayName === 'Pressure')`);
  // Whoever reads the values sooner is told that they are still being calculated.
  const isTripled = `(() => {
    try {
      return Math.abs(${mean('calculated[0]')} / ${pressure} - 3) < 0.1;
    } catch {
      return false;
    }
  })()`;
  // Waits for the signal first, so that a calculation that was never added fails here and not as a
  // wrong value in the next line.
  await page.waitForFunction(`${kDataset}.signals.calculated.length === 1`, patiently);
  await page.waitForFunction(isTripled, patiently);
  await app.press('Escape');

  await app.menu('View', 'Stimulator View');
  await app.click('Edit Default protocol', 'button');
  await page.waitForSelector('#stimulator-waveform', patiently);
  await page.select('#stimulator-waveform', 'Blip');
  await app.seeText('Width of the blip');
  await app.picture('plugins-waveform');
  await app.menu('File', 'Exit');
  expect(await app.ended()).toBe(0);

  // What is as it was runs without a question; what has changed does not.
  put(data, 'Calculations/Triple/Triple.js', `${kTriple} // changed`);
  // Only a comment was appended to Triple, which leaves its behaviour alone but changes its text.
  // Blip is untouched and is loaded without being asked about.
  await app.start();
  await app.find(waiting('Triple'), 'listitem');
  expect(await app.page.evaluate(`[${has('Blip')}, ${has('Triple')}]`)).toEqual([true, false]);
  // The protocol was saved with the waveform of the plug-in, and it finds that waveform again
  // after the restart.
  await app.page.waitForFunction(`${kStage}?.selectedWaveformId === 'Blip'`, patiently);
  await authorize(app, 'Triple');
  await app.page.waitForFunction(has('Triple'), patiently);
  // Whoever changes a line goes on without another start.
  await app.press('Escape');
  put(data, 'Calculations/Triple/Triple.js', `${kTriple} // changed again`);
  // The list was closed above; opening it again is enough for the changed file to be noticed while
  // the program runs.
  await app.click('Show plugins list', 'button');
  await authorize(app, 'Triple');
  await app.click('How to write a plug-in', 'button');
  await app.seeText('A plug-in adds a calculation, a stimulus waveform or a device');
  // The program still ends after this.
  await app.click('all functions of the program', 'link');
  await app.picture('plugins-guide');
  await app.press('Escape');
  await app.menu('File', 'Exit');
  expect(await app.ended()).toBe(0);
  // What was made with it has waited for it.
  await app.start();
  await app.page.waitForFunction(isTripled, patiently);
}, 600_000);

test('plug-ins that fail keep neither the program nor the others, and say why', async () => {
  const data = makeData();
  put(data, 'Calculations/Broken/Broken.js', 'exports.features = ( => 3;');
  put(data, 'Calculations/Loops/Loops.js', 'for (;;);');
  put(data, 'Calculations/Throws/Throws.js', `throw new Error('Out of order');`);
  put(data, 'Calculations/Triple/Triple.js', kTriple);
  put(data, 'Devices/Faulty/Faulty.ts', 'export const getDeviceClasses: string = 3;');
  put(data, 'Devices/Counter/Counter.ts', kCounter);
  put(data, 'Devices/Counter/half.ts', kHalf);
  const app = await startApp({ data });
  // Loops never returns from being loaded. It is authorized second, so the ones after it also show
  // that it does not hold up the others.
  for (const name of ['Broken', 'Loops', 'Throws', 'Faulty', 'Triple', 'Counter']) await authorize(app, name);
  await app.page.waitForFunction(has('Triple'), patiently);
  const expected = [
    "Broken: SyntaxError: Unexpected token '=>'",
    'Loops: The plug-in does not come to an end',
    'Throws: Out of order',
    'Faulty: Faulty.ts(1,14): error',
  ];
  // Compares just the beginning of each label, so what follows the message does not matter. In
  // Faulty the position 1,14 is the name getDeviceClasses, which comes after the 13 characters of
  // 'export const '.
  for (const text of expected) {
    await app.page.waitForSelector(`[role="listitem"][aria-label^="${text}"]`, patiently);
  }
  await app.picture('plugins-errors');
  await app.menu('File', 'Exit');
  expect(await app.ended()).toBe(0);
  await app.start();
  // Nothing is authorized after this start: the permission given before has to last, for the
  // calculation as well as for the device.
  await app.page.waitForFunction(has('Triple'), patiently);
  const devices = '__varn.project.devices.all.map(({ displayName }) => displayName)';
  await app.page.waitForFunction(`${devices}.includes('Counter')`, patiently);
  // The user has seen them.
  expect(await app.page.$('#plugins-list')).toBeNull();
}, 600_000);

test('a device of a plug-in outlives window and engine, and says why it is away', async () => {
  const data = makeData();
  put(data, 'Devices/Counter/Counter.ts', kCounter);
  put(data, 'Devices/Counter/half.ts', kHalf);
  const app = await startApp({ data });
  await authorize(app, 'Counter');
  const isFound = `__varn.project.devices.all.some(({ info }) => info.serial === 'CNT-1')`;
  const recording = `${kChart}.recording`;
  // The program has to end by itself with code 0 before the next start, so that it goes through a
  // complete exit with the plug-in loaded.
  const exitAndStart = async () => {
    // While devices are searched, the program asks before it ends.
    await app.page.waitForFunction(`${recording}?.canSample`, patiently);
    await app.menu('File', 'Exit');
    expect(await app.ended()).toBe(0);
    await app.start();
  };
  await exitAndStart();
  await app.page.waitForFunction(isFound, patiently);
  await app.page.waitForFunction(`${recording}?.canSample`, patiently);
  // With void the expression yields undefined, so evaluate does not wait for the call to finish;
  // the next wait looks for its effect instead.
  await app.page.evaluate(`void ${recording}.deviceManager.uaAddDevices(
    __varn.project.devices.all.filter(({ info }) => info.serial === 'CNT-1'))`);
  const count = `${kDataset}.signals.recorded.find(({ displayName }) => displayName === 'Count')`;
  await app.page.waitForFunction(`${count} && ${recording}.canSample`, patiently);

  // The value of the last sample says how long the run lasts.
  const last = `(() => {
    const { datasetSys } = ${kDataset};
    const block = datasetSys.numberOfBlocksSys - 1;
    return datasetSys.getSignalValue(0, ${count}.id.zorbelId, block, datasetSys.getBlockLengthTicks(block) - 1);
  })()`;
  // Starts a run without waiting for it to be under way, so callers watch the last sample.
  const record = () => app.page.evaluate(`void ${recording}.setSampling(true)`);
  await record();
  await app.page.waitForFunction(`${last} > 1`, patiently);
  // Takes away the page but not the engine. The main page is looked up again, since the old one is
  // gone.
  await app.killPage();
  await app.findMainPage();
  const before = Number(await app.page.waitForFunction(last, patiently).then(handle => handle.jsonValue()));
  // Nobody has started sampling again, so this is the run from before. The samples grow by half
  // the seconds, so one more than before takes two further seconds of sampling in the new window.
  await app.page.waitForFunction(`${recording}.deviceManager.isSampling && ${last} > ${before + 1}`, patiently);
  await app.page.evaluate(`void ${recording}.setSampling(false)`);
  await app.page.waitForFunction(`${recording}.idle`, patiently);

  const engine = '__varnelMainWindow.shell.host.facts.processId';
  process.kill(Number(await app.page.evaluate(engine)), 'SIGKILL');
  // The next engine needs a moment, and a request that comes too early can be lost. So sampling is
  // asked for again on each try until samples arrive.
  await app.until(async () => {
    await record();
    return app.page.evaluate(`${recording}.deviceManager.isSampling && ${last} > 0.1`);
  }, 'samples of the next engine');
  // 137 is 128 plus 9, the number of SIGKILL. splice(0) takes the errors out as it reads them, so
  // this one expected error does not stay in the list.
  expect(app.errors.splice(0)).toEqual(['SegFault with code: 137']);
  await app.page.evaluate(`void ${recording}.setSampling(false)`);
  await app.page.waitForFunction(`${recording}.idle`, patiently);

  // Only the imported file changes, not Counter.ts: a change in any file that the plug-in uses
  // brings the question back.
  put(data, 'Devices/Counter/half.ts', `${kHalf} // changed`);
  await exitAndStart();
  await app.find(waiting('Counter'), 'listitem');
  await app.press('Escape');
  await app.menu('Setup', 'Recording Devices...');
  await app.seeText('The plug-in of this device does not run.');
  await app.picture('plugins-device-away');
}, 600_000);

test('the program closes at once, also while a plug-in reads from an instrument that is silent', async () => {
  const data = makeData();
  const port = path.join(data, 'port');
  // A named pipe stands in for the instrument. Opened with r+ it needs no writer to open, and as
  // nobody writes to it, the read that resume starts stays pending for good.
  execFileSync('mkfifo', [port]);
  const silent = `
    require('node:fs').createReadStream(${JSON.stringify(port)}, { flags: 'r+' }).resume();
    return [{ modelName: 'Silent', serial: 'SILENT-1', inputs: [{ name: 'Level' }] }];`;
  const text = `exports.getDeviceClasses = () => [{
    getDeviceClassName: () => 'Silent',
    getDeviceModels() { ${silent} },
    sample: () => 0,
  }];`;
  put(data, 'Devices/Silent/Silent.js', text);
  const app = await startApp({ data });
  await authorize(app, 'Silent');
  const devices = '__varn.project.devices';
  const isFound = `${devices}.all.some(({ info }) => info.serial === 'SILENT-1')`;
  // The engine may not have loaded the plug-in yet when the first search runs, so the search is
  // repeated until the device appears.
  await app.until(async () => {
    await app.page.evaluate(`${devices}.searchForDevices()`);
    return app.page.evaluate(isFound);
  }, 'the instrument');
  // Taken after the device was found, so that the limit of 20 seconds covers the closing alone and
  // the read is pending by then.
  const begin = performance.now();
  await app.stop();
  expect(performance.now() - begin).toBeLessThan(20_000);
});

test('a plug-in in which the window hangs is left out when that is restarted', async () => {
  const data = makeData();
  // Puts an endless apply in front and turns the real one into a property called old. The file
  // still loads and registers as usual, and hangs only when it is applied.
  put(data, 'Calculations/Triple/Triple.js', kTriple.replace('apply: (', 'apply: (...args) => { for (;;); }, old: ('));
  const app = await startApp({ data });
  await authorize(app, 'Triple');
  await app.page.waitForFunction(has('Triple'), patiently);
  const triple = `__varn.plugins.features.find(({ descriptor }) => descriptor.name === 'Triple')`;
  // The timer lets evaluate return before the loop begins; called directly, it would block the
  // page and the answer would never come.
  await app.page.evaluate(`void setTimeout(() => ${triple}.apply([], {}))`);
  const notice = await app.window('/notice.html');
  // Listens before the click, as the load event could otherwise be over by the time anyone waits
  // for it. The button is in a window of its own, because the main one no longer reacts.
  const restarted = new Promise(done => app.page.once('load', done));
  await app.click('Restart window', 'button', notice);
  await restarted;
  await app.findMainPage();
  await app.seeText('Recording 1');
  await app.page.waitForSelector(
    '[role="listitem"][aria-label^="Triple: The plug-in does not come to an end"]',
    patiently,
  );
  expect(await app.page.evaluate(has('Triple'))).toBe(false);
}, 300_000);
