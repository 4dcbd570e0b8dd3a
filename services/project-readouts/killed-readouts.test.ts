/*
 * Runs readouts in whole projects against a test engine, with a shell that plays the part of the
 * windows. Each test opens a workspace in a folder of its own, acts on the manager of the shown
 * recording, and then checks what the manager holds or what the shell was sent. The engine, the
 * shell and the window counter are shared by the tests, so window numbers run on from one to the
 * next. Sampling moves with the engine's clock, while reactions and window openings are waited for
 * with polling.
 */
import fs from 'node:fs';
import { setTimeout as wait } from 'node:timers/promises';
import { WorkspaceProject } from 'app/projects/workspace-project';
import { startEngine } from 'engine/testing/start-engine';
import { kUndoHistoryCollapsibleActionTimeoutms } from 'libs/undohistory/undo-history-access';
import { getDevices } from 'libs/varn-devices/devices';
import { makeProjectFilePath } from 'libs/varn-projects/projects-util';
import type { Recording } from 'libs/varn-recordings/recording';
import { TestShell } from 'libs/window-manager/testing/test-shell';
import { type DataRecord, kWindowRequests } from 'libs/window-manager/window-requests';
import { ChartProjectModel } from 'services/chart/chart-project-model';
import { kChartViewId } from 'services/chart/models/chart-view-interfaces';
import { openProjectWindow } from 'services/device-recording/testing/project-window';
import { getHost } from 'shell/host/current-host';
import { afterAll, beforeAll, expect, test, vi } from 'vitest';
import { ProjectReadouts } from './project-readouts';
import { kReadoutDataKey, kReadoutSettingsKey } from './readout-messages';
import { getReadoutsAccess, kRecordingsReadoutProjectModelId } from './readouts-access';

// Vitest lifts this above the imports, so that the modules under test already load with the silent
// log.
vi.mock('libs/varn-log/log', () => ({ log: () => '', logToFileAndConsole: () => {} }));

openProjectWindow({
  models: [
    { id: kChartViewId, modelFactory: () => new ChartProjectModel() },
    { id: kRecordingsReadoutProjectModelId, modelFactory: () => new ProjectReadouts() },
  ],
});
const engine = startEngine();
afterAll(() => engine.stop());

async function open(folder: string, isNew = false) {
  const workspace = new WorkspaceProject(makeProjectFilePath(folder, 'Study'), isNew);
  expect(await workspace.init()).toBe(true);
  const project = workspace.projectModel!;
  // The manager appears only once the project's setup is complete and the reaction in
  // ProjectReadouts has run, which may be after init has returned.
  await vi.waitFor(() => expect(getReadoutsAccess(project)?.manager).toBeDefined());
  const { manager } = getReadoutsAccess(project)!;
  return { workspace, recording: project.recordings.openedRecordings[0] as Recording, manager: manager! };
}

const shell = new TestShell('1');
let lastWindow = 1;
// Each request is answered at once with a fresh number, the first being 2. Without an answer,
// waiting for a readout to open would not end.
shell.on(kWindowRequests.kCreateWindow, (_type, requestId) =>
  shell.send(kWindowRequests.kCreateWindowFinished, requestId, ++lastWindow),
);
shell.on(kWindowRequests.kCloseWindow, id => shell.send(kWindowRequests.kCloseWindowFinished, id));
beforeAll(async () => {
  // Started before the clock moves and awaited after it, so that the search has half a second of
  // engine time to finish in.
  const search = getDevices().searchForDevices();
  await engine.clock.advance(0.5);
  await search;
});

test('readouts are there after a kill, as they were opened and set up', async () => {
  const folder = `${getHost().facts.documents}/Study`;
  getHost().makeFolder(folder, 'make');
  const { workspace, recording, manager } = await open(folder, true);
  const [ecg] = recording.dataset.signals.recorded;
  await manager.openReadoutAndWait(ecg!.id);
  const [readout] = manager.readouts;
  // The id, version and bounds belong to the stored form only; what remains is what a window sends
  // as its settings.
  const { _signalId, version, bounds, ...settings } = readout!.write();
  const data = { ...settings, decimalPlaces: 4 };
  shell.deliver(kWindowRequests.kSendDataToMain, readout!.id, { dataKey: kReadoutSettingsKey, data });
  // Real time, not the engine's: it must pass the span within which undo steps are merged before
  // the folder is copied.
  await wait(kUndoHistoryCollapsibleActionTimeoutms + 300);

  const copy = `${folder} after a kill`;
  await engine.settle();
  // Copied while the project is still open, so that nothing written by closing it can help the
  // copy.
  fs.cpSync(folder, copy, { recursive: true });
  await workspace.close();
  const again = await open(copy);
  expect(again.manager.readouts.map(({ decimalPlaces }) => decimalPlaces)).toEqual([4]);
  await again.workspace.close();
});

test('the readouts of a recording that is being made stay while another one is shown', async () => {
  const folder = `${getHost().facts.documents}/Comparison`;
  getHost().makeFolder(folder, 'make');
  const { workspace, recording, manager } = await open(folder, true);
  const project = workspace.projectModel!;
  await manager.openReadoutAndWait(recording.dataset.signals.recorded[0]!.id);
  const { id } = manager.readouts[0]!;
  // The new recording's readout gets the same bounds. Its middle, 900 + 150 = 1050 and 20 + 100 =
  // 120, lies within 900 to 1200 and 20 to 220, so it counts as covering this one and has to wait.
  shell.deliver(kWindowRequests.kWindowResized, id, { x: 900, y: 20, width: 300, height: 200 });
  const started = recording.setSampling(true);
  await engine.clock.advance(1);
  await started;
  await project.createSessionFromRecordingAsync(recording, { name: 'Former' });
  const readouts = getReadoutsAccess(project)!;
  // The new recording is the shown one now and has its own manager; the former manager stays in
  // the list only because its recording is sampling.
  expect(readouts.manager).not.toBe(manager);
  expect([manager.readouts[0]?.id, manager.getCanSendIncomingDataToWindow()]).toEqual([id, true]);
  // The new recording has a readout at the same place, which waits until the values beneath it are no longer watched.
  expect([readouts.manager!.readouts.length, readouts.manager!.openReadouts.length]).toEqual([1, 0]);
  // The end of sampling drops the former manager, which closes its windows. That empties the list
  // of waiting windows, and those that were in it open.
  await recording.setSampling(false);
  await vi.waitFor(() => expect(readouts.manager!.openReadouts).toHaveLength(1));
  await vi.waitFor(() => expect(manager.openReadouts).toEqual([]));
  // Closing the windows this way does not remove the readouts from their recording.
  expect(manager.readouts).toHaveLength(1);
  await workspace.close();
});

test('with two recordings, each readout says whose it is, shows no old value as the present one, and comes back', async () => {
  const folder = `${getHost().facts.documents}/Two`;
  getHost().makeFolder(folder, 'make');
  const { workspace, recording: first, manager } = await open(folder, true);
  const project = workspace.projectModel!;
  const readouts = getReadoutsAccess(project)!;
  await manager.openReadoutAndWait(first.dataset.signals.recorded[0]!.id);
  const [readout] = manager.readouts;
  // Looks up the newest value message to this readout at each call; messages with other keys, such
  // as the font size reset, are passed over.
  const shown = () =>
    shell.sent.findLast(
      ([, id, record]) => id === readout!.id && (record as DataRecord).dataKey === kReadoutDataKey,
    )?.[2];
  const started = first.setSampling(true);
  await engine.clock.advance(1);
  await started;
  await engine.settle();
  // Sets the countdown to 0, so the next step brings it to −1 and the value is written at once,
  // not after the usual display period.
  readout!.sendDataOnce();
  expect(shown()).toMatchObject({ data: { signalName: 'ECG', value: expect.stringMatching(/\d/) } });
  expect(readout!.keys.areMeantForOthers).toBe(false);

  manager.blocksView!.scrollable!.setAutoScroll(false); // as a press in the overview does
  // Nothing is sent by hand here: the message must follow from the change of scrolling itself.
  expect(shown()).toMatchObject({ data: { value: 'No data' } });
  await project.createSessionFromRecordingAsync(first, { name: 'Second' });
  expect(readout!.keys.areMeantForOthers).toBe(true);
  // A recording's name is added only when windows of more than one recording are open. The second
  // one's copied readout is still waiting, so the time readout provides its open window.
  readouts.getTimeReadout()!.createTimeReadout();
  readout!.sendDataOnce();
  const signalName = `ECG – ${first.name}`;
  // If incoming values were still held back, sendDataOnce would repeat 'No data'; a digit shows
  // that they flow again.
  expect(shown()).toMatchObject({ data: { signalName, value: expect.stringMatching(/\d/) } });

  // Must come before onLoad, which does nothing while the former reactions are still in place.
  readouts.dispose();
  await vi.waitFor(() => expect(manager.openReadouts).toEqual([]));
  readouts.onLoad(project); // as after a crash of the window
  // With no managers left to go by, the opened recordings are searched for one that is sampling.
  // That finds the first recording although the second is shown, and its manager still holds the
  // same readout.
  await vi.waitFor(() => expect(manager.openReadouts).toEqual([readout]));
  await first.setSampling(false);
  await workspace.close();
});
