/*
 * Kills the program, and once only its page, and checks that the chart comes back as it was.
 * `lookAt` reduces the chart to plain data, `untilIs` waits until that equals an expected `Chart`,
 * and `killAndStart` returns once the program can sample again. The test is one long chain: each
 * part builds on the recorded blocks and the undo history that the parts before it left.
 */
import { expect, test } from 'vitest';
import { type App, startApp } from './harness';

/**
 * Code for the page, inserted as text into the scripts below. It is evaluated anew each time, so
 * it also holds after a restart, and it gives undefined while there is no project or chart.
 */
const kView = `__varn.project?.getProjectModelById('Chart')?.chartView`;

interface Chart {
  lanes: string[][];
  labels: string[];
  regions: [type: string, left: number, right: number][];
  blocks: number;
}

/** What a person sees, from top to bottom. */
const lookAt = (app: App): Promise<Chart> =>
  app.page.evaluate(`(({ main, dataset }) => ({
    lanes: main.lanes.map(({ signals }) => signals.map(({ displayName }) => displayName)),
    labels: [...document.querySelectorAll('[data-testid="ui-test-signal"]')].map(label => label.textContent),
    regions: dataset.regions.items.map(({ type, leftTickPos, rightTickPos }) =>
      [type, leftTickPos.offsetInBlock, rightTickPos.offsetInBlock]),
    blocks: dataset.blocks.length,
  }))(${kView})`) as Promise<Chart>;

/**
 * Compares as JSON, so an expected chart must have its keys in the order in which `lookAt` gives
 * them; spreading `unused` keeps that order. If the wait fails, the charts are compared once more
 * for a message that shows the difference.
 */
const untilIs = async (app: App, chart: Chart, when: string) => {
  const isThere = async () => JSON.stringify(await lookAt(app)) === JSON.stringify(chart) || undefined;
  await app.until(isThere, when).catch(async () => expect(await lookAt(app), when).toEqual(chart));
};

const canSample = (app: App) => app.page.waitForFunction(`${kView}?.recording.canSample`);
const hasSampled = (app: App, block: number) =>
  app.page.waitForFunction(`${kView}.dataset.blockLengths[${block}] > 1500`);

const killAndStart = async (app: App) => {
  await app.killProcess();
  await app.start();
  await canSample(app);
};

test('killed while it records, the program shows the same chart again, each time, and can undo all of it', async () => {
  const app = await startApp();
  await canSample(app);
  const labels = ['ECG', 'EMG', 'Respiration', 'Pulse', 'Pressure', 'Chest', 'Skin', 'Flow'];
  const unused: Chart = { lanes: labels.map(label => [label]), labels, regions: [], blocks: 0 };
  await untilIs(app, unused, 'the chart of a new recording');
  await killAndStart(app);
  await untilIs(app, unused, 'the chart of a recording without data');

  await app.menu('Commands', 'Start Recording');
  await hasSampled(app, 0);
  await app.menu('Commands', 'Stop Recording');
  await app.page.waitForFunction(`${kView}.recording.idle`);
  // The indexes depend on the order of the calls. Respiration moves from lane 2 to ECG's lane, and
  // its empty lane is removed; that shifts Chest from 5 to 4, where the next call removes it.
  await app.page.evaluate(`(async view => {
    const { channelDescriptors: lanes, dataset, main } = view;
    const { recorded } = dataset.signals;
    await lanes.uaMoveSignal(recorded[2], lanes.all[2], lanes.all[0]);
    await lanes.uaRemoveAt(lanes.all[2], 2);
    await lanes.uaRemoveAt(lanes.all[4], 4);
    await recorded[1].uaSetSignalName('Left arm');
    view.setSelectionAPI(0, 500, 0, 1200, 'ALL');
    await dataset.regions.uaCreateRegionFromSelection('grip', main, 'Grip');
  })(${kView})`);
  await app.menu('Commands', 'Start Recording');
  await hasSampled(app, 1);
  const arranged: Chart = {
    lanes: [['ECG', 'Respiration'], ['Left arm'], ['Pulse'], ['Pressure'], ['Skin'], ['Flow']],
    labels: ['ECG', 'Respiration', 'Left arm', 'Pulse', 'Pressure', 'Skin', 'Flow'],
    regions: [['No type', 500, 1200]],
    blocks: 2,
  };
  await untilIs(app, arranged, 'the chart that was arranged');

  // The second recording has not been stopped, so the kill falls in the middle of it. Its block
  // must still be there, which is why two blocks are expected.
  await killAndStart(app);
  await untilIs(app, arranged, 'the chart after a kill');
  await app.picture('killed-recording');
  await killAndStart(app);
  await untilIs(app, arranged, 'the chart after another kill');
  await app.killPage();
  await app.findMainPage();
  await canSample(app);
  await untilIs(app, arranged, 'the chart after a crash of the page');

  // Stops at index 0, which leaves the first action done; the undo button takes that one back
  // further down. Undoing does not remove recorded blocks, so both remain.
  await app.page.evaluate(`(async history => {
    while (history.currentPositionIndex > 0) await history.undo();
  })(__varn.projectManager.workspaceProject.actionsHistory)`);
  await untilIs(app, { ...unused, blocks: 2 }, 'the chart without the steps of the user');

  // The program's own step as well, which added the unit. What was recorded with it stays.
  await app.menu('Commands', 'Start Recording');
  await hasSampled(app, 2);
  await app.menu('Commands', 'Stop Recording');
  await app.page.waitForFunction(`${kView}.recording.idle`);
  await app.page.click('#history-view-undo-button');
  await app.page.waitForFunction(
    `!${kView}.recording.canSample && !__varn.projectManager.workspaceProject.actionsHistory.actionInProgress`,
  );
  await untilIs(app, { ...unused, blocks: 3 }, 'the chart without a unit');
  // Not `killAndStart`, which waits until the recording can sample: without a unit it cannot.
  await app.killProcess();
  await app.start();
  await app.page.waitForFunction(`${kView}?.dataset.blocks.length`);
  await untilIs(app, { ...unused, blocks: 3 }, 'the chart without a unit after a kill');
}, 300_000);
