/*
 * Fills a table with thousands of regions in a real project and measures how long that takes and
 * how long the thread is held up meanwhile. Ten seconds of the engine's clock are sampled first,
 * then the regions are laid over them, and only then is the table shown. Afterwards single regions
 * are added to the full table, with the creation, the new grid and the loading timed apart. The
 * steps build on each other: the regions need samples, and the later figures need a table that has
 * finished loading.
 */
import 'libs/varn-recordings/all-recording-parts';
import path from 'node:path';
import { pathToFileURL } from 'node:url';
import { WorkspaceProject } from 'app/projects/workspace-project';
import { startEngine } from 'engine/testing/start-engine';
import { SignalSet } from 'libs/chart-dataset/signal-set';
import { makeTickPosition } from 'libs/chart-dataset/types';
import { getDevices } from 'libs/varn-devices/devices';
import { findHardware } from 'libs/varn-devices/testing/find-hardware';
import { makeProjectFilePath } from 'libs/varn-projects/projects-util';
import type { Recording } from 'libs/varn-recordings/recording';
import type { DatasetRegions } from 'libs/varn-regions/dataset-regions';
import { runInAction } from 'mobx';
import { openProjectWindow } from 'services/device-recording/testing/project-window';
import { TableProjectModel } from 'services/table-view/table-project-model';
import { getTableViewAccess } from 'services/table-view/table-view-access';
import { kTableViewId } from 'services/table-view/table-view-interfaces';
import { getHost } from 'shell/host/current-host';
import { type Figure, median } from './figure';

const kRegions = 3900;
const kSummaries = ['Standard Deviation', 'Count', 'Maximum', 'Minimum'];
const kRuns = 5;

/** The table over 3900 regions of 8 signals, each with its mean and its maximum. */
export default async function measure(): Promise<Figure[]> {
  const engine = startEngine({ workerScript: pathToFileURL(path.resolve('dist/current/node/engine-worker.js')) });
  openProjectWindow({ models: [{ id: kTableViewId, modelFactory: () => new TableProjectModel() }] });
  await findHardware(engine, getDevices());
  const workspace = new WorkspaceProject(makeProjectFilePath(`${getHost().facts.documents}/Study`, 'Study'), true);
  await workspace.init();
  const project = workspace.projectModel;
  const model = getTableViewAccess(project);
  const recording = project?.recordings.openedRecordings[0] as Recording | undefined;
  if (!model?.dataAccess || !recording) throw new Error('The project was not made');
  const { dataset } = recording;
  const regions = dataset.regions as DatasetRegions;

  // Kept and not awaited here, because the engine's clock moves only when told to: it is advanced
  // by nothing first, so that what is due at once can run while the start is pending.
  const started = recording.setSampling(true);
  await engine.clock.advance(0);
  await started;
  await engine.clock.advance(10);
  await recording.setSampling(false);
  await engine.settle();
  // Regions begin 9 ticks apart and last 500, so they overlap heavily: number 0 covers ticks 0 to
  // 500, number 1 covers 9 to 509, and number 3899 begins at 35091.
  const add = (i: number) =>
    regions.createRegion(
      `region ${i}`,
      makeTickPosition(0, i * 9),
      makeTickPosition(0, i * 9 + 500),
      SignalSet.create(dataset),
    );
  // In one action, so that what observes the regions reacts once to all of them and not after
  // each.
  runInAction(() => {
    for (let i = 0; i < kRegions; i++) add(i);
  });

  const { dataAccess, table } = model;
  const { calcDescriptors } = dataAccess;
  const load = async () => {
    await new Promise(resolve => setTimeout(resolve, 5)); // a new grid comes in the next frame
    await dataAccess.data.waitForLoadFinished();
  };
  /** Milliseconds for which nothing else could be done until then. */
  const longestStop = async (work: () => Promise<void>) => {
    // The timer fires as often as the thread lets it, so a long gap between two looks is time in
    // which nothing else could run. Looks at 0, 2 and 45 ms give 43.
    let longest = 0;
    let last = performance.now();
    const look = setInterval(() => {
      const now = performance.now();
      longest = Math.max(longest, now - last);
      last = now;
    });
    await work();
    clearInterval(look);
    return longest;
  };
  for (const name of kSummaries) dataAccess.summaryOptions.setEnabled(name, true);
  // Both loads below count from here: the first with the summaries, the second with the added
  // columns.
  let since = performance.now();
  model.setViewVisible(true);
  table.init();
  dataAccess.data.setCurrentPosition({ startRow: 0, stopRow: 40 });
  const stoppedWhileFilling = [await longestStop(load)];
  // The maxima are added to a table that is already loaded, one for every channel of each region
  // type, which starts a second load with its own longest stop.
  for (const { regionType, allChannelsList } of dataAccess.regionTypeInfos) {
    for (const { title, unit } of allChannelsList) calcDescriptors.add(regionType, title, unit, 'Maximum');
  }
  stoppedWhileFilling.push(await longestStop(load));
  const filled = performance.now() - since;

  const added: number[] = [];
  const drawn: number[] = [];
  const stopped: number[] = [];
  for (let run = 0; run < kRuns; run++) {
    since = performance.now();
    // Numbers go on after the first 3900, so that each run makes a region with a new name and
    // place, from 3900 to 3904.
    add(kRegions + run);
    added.push(performance.now() - since);
    since = performance.now();
    // Read for the time it takes alone; the value is not needed.
    void table.table2D;
    drawn.push(performance.now() - since);
    // Also lets the load end before the next run, which would otherwise be timed together with
    // what is left of this one.
    stopped.push(await longestStop(load));
  }
  const cells = table.table2D.cells.reduce((count, row) => count + row.length, 0);
  // Eight signals with two columns each make 16 cells for a region, so at least 62,400 are due. A
  // table that stayed empty would be quick and pass every budget.
  if (cells < kRegions * 16) throw new Error(`The table has only ${cells} cells`);
  await workspace.close();
  await engine.stop();
  return [
    { name: 'fill-table', value: filled / 1000, unit: 's with its summaries', budget: 5 },
    {
      name: 'fill-table-stop',
      value: Math.max(...stoppedWhileFilling),
      unit: 'ms at most without a pause',
      budget: 50,
    },
    { name: 'table-region', value: median(added), unit: 'ms for a new region', budget: 50 },
    { name: 'table-stop', value: median(stopped), unit: 'ms at most without a pause, after a new region', budget: 50 },
    { name: 'table-grid', value: median(drawn), unit: 'ms for its new grid', budget: 50 },
  ];
}
