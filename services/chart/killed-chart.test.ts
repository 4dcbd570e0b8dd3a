import fs from 'node:fs';
import { WorkspaceProject } from 'app/projects/workspace-project';
import { startEngine } from 'engine/testing/start-engine';
import { TestFrames } from 'libs/varn-channels/testing/frames';
import { getDevices } from 'libs/varn-devices/devices';
import { makeProjectFilePath } from 'libs/varn-projects/projects-util';
import type { Recording } from 'libs/varn-recordings/recording';
import { openProjectWindow } from 'services/device-recording/testing/project-window';
import { getHost } from 'shell/host/current-host';
import { afterAll, expect, test, vi } from 'vitest';
import { ChartProjectModel } from './chart-project-model';
import { getChartViewAccess } from './models/chart-view-access';
import { kChartViewId } from './models/chart-view-interfaces';

vi.mock('libs/varn-log/log', () => ({ log: () => '', logToFileAndConsole: () => {} }));

openProjectWindow({ models: [{ id: kChartViewId, modelFactory: () => new ChartProjectModel() }] });
new TestFrames(); // of which none is shown, as in a hidden window
const engine = startEngine();
afterAll(() => engine.stop());

async function open(folder: string, isNew = false) {
  const workspace = new WorkspaceProject(makeProjectFilePath(folder, 'Study'), isNew);
  expect(await workspace.init()).toBe(true);
  const project = workspace.projectModel!;
  const recording = project.recordings.openedRecordings[0] as Recording;
  const { main } = getChartViewAccess(project)!.getViewForDataset(recording.id)!;
  const scaleOf = (lane: number) => {
    const { factor, offset } = main.collection.items[lane]!.channelViewYState.transform;
    return { factor, offset };
  };
  return { workspace, recording, main, scaleOf };
}

async function openWithData(name: string) {
  const search = getDevices().searchForDevices();
  await engine.clock.advance(0.5);
  await search;
  const folder = `${getHost().facts.documents}/${name}`;
  getHost().makeFolder(folder, 'make');
  const opened = await open(folder, true);
  const { recording, main } = opened;
  main.resize(500, 400);
  const started = recording.setSampling(true);
  await engine.clock.advance(0);
  await started;
  await engine.clock.advance(3);
  await recording.setSampling(false);
  return { folder, ...opened };
}

test('killed twice before the chart is seen again, a lane keeps the scale that was fitted to its data', async () => {
  const { folder, workspace, main, scaleOf } = await openWithData('Study');

  main.lanes[1]!.uaAutoScale();
  workspace.actionsHistory!.commitAnyUnfinishedAction(true);
  await main.completeAutoscale();
  const scale = scaleOf(1);
  expect(scale.factor).not.toBe(1);

  let last = { workspace, folder };
  for (const kill of [1, 2]) {
    const copy = `${folder} after kill ${kill}`;
    await engine.settle();
    fs.cpSync(last.folder, copy, { recursive: true });
    await last.workspace.close();
    const again = await open(copy);
    await vi.waitFor(() => expect(again.scaleOf(1)).toEqual(scale));
    last = { workspace: again.workspace, folder: copy };
  }
  await last.workspace.close();
});

test('lanes that are still on the way to their scale when the project closes are there when it opens', async () => {
  const { folder, workspace, main, scaleOf } = await openWithData('Lanes');
  const history = workspace.actionsHistory!;
  main.uaAutoscaleAllChannels();
  await main.completeAutoscale();
  const scale = scaleOf(1);
  expect(scale.factor).not.toBe(1);

  await history.undo();
  expect(scaleOf(1).factor).toBe(1);
  await history.redo(); // too early to begin at once
  expect(await workspace.save()).toBe(true);
  await workspace.close();
  const again = await open(folder);
  expect(again.scaleOf(1)).toEqual(scale);
  await again.workspace.close();
});

test('lanes keep their scales when the devices are cleared and come back', async () => {
  const { workspace, recording, main, scaleOf } = await openWithData('Devices');
  main.lanes[1]!.uaSetYRange({ min: -2, max: 2 });
  const scale = scaleOf(1);
  expect(scale.factor).not.toBe(1);
  const cleared = recording.deviceManager.uaClearAllDevices();
  await engine.clock.advance(1);
  await cleared;
  const undone = workspace.actionsHistory!.undo();
  await engine.clock.advance(1);
  await undone;
  expect(recording.deviceManager.deviceProxies).toHaveLength(1);
  expect(scaleOf(1)).toEqual(scale);
  await workspace.close();
});
