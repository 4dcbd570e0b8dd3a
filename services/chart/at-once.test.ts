/** What is done at once, before the engine has answered, is there after a kill as it was before. */
import 'libs/varn-recordings/all-recording-parts';
import fs from 'node:fs';
import type { TestEngine } from 'engine/testing/start-engine';
import { requireExists } from 'libs/utility/assert';
import { TestFrames } from 'libs/varn-channels/testing/frames';
import { startEngineWithDevices } from 'libs/varn-devices/testing/find-hardware';
import { resetNotificationsStore } from 'libs/varn-state/notifications-store';
import { OpenedProject } from 'services/device-recording/testing/opened-project';
import { openProjectWindow } from 'services/device-recording/testing/project-window';
import { recordFor, settleRecording } from 'services/device-recording/testing/recording-run';
import { getHost } from 'shell/host/current-host';
import { afterAll, beforeAll, expect, test, vi } from 'vitest';
import { ChartProjectModel } from './chart-project-model';
import { kChartViewId } from './models/chart-view-interfaces';

vi.mock('libs/varn-log/log', () => ({ log: () => '', logToFileAndConsole: () => {} }));
const mainWindow = openProjectWindow({ models: [{ id: kChartViewId, modelFactory: () => new ChartProjectModel() }] });
new TestFrames(); // nothing is drawn here
let engine: TestEngine;
beforeAll(async () => {
  engine = await startEngineWithDevices();
});
afterAll(() => engine.stop());

class Study extends OpenedProject {
  readonly recording = requireExists(this.opened[0]);
  readonly dataset = this.recording.dataset;

  settle = () => settleRecording(engine, this.recording);
  type = (subject: string) => this.dataset.subjects.uaSetAllChannelsSubject(subject);
  useMultiple = () => this.dataset.subjects.uaSetMultiSubject(true);
  rename = (name: string) => this.dataset.signals.at(0)?.uaSetSignalName(name);
  record = () => recordFor(engine, this.recording, 0.2);
  look() {
    const { subjects, signals, blockLengths } = this.dataset;
    const { actions, currentPositionIndex } = this.history;
    return {
      subject: [subjects.multiSubject, subjects.allChannelsSubject.name],
      signals: signals.all.map(({ displayName, subject }) => `${displayName} of ${subject.name}`),
      blocks: blockLengths.length,
      done: actions.slice(0, currentPositionIndex + 1).map(one => `${one.shortDescription} ${one.longDescription}`),
    };
  }
}

test.each<[string, (study: Study) => unknown[], after?: (study: Study) => unknown]>([
  ['another subject, then multiple ones', s => [s.type('Ben'), s.useMultiple()]],
  [
    'a name, then a comment',
    s => [
      s.rename('Left'),
      s.project.groups.uaCreateGroup({ name: 'x', showProperties: false }),
      s.project.groups.uaSetGroupName(s.project.groups.savedGroups[0]!.id, 'Rats'),
    ],
  ],
  ['another subject, then undo', s => [s.type('Ben'), s.history.undo()]],
  [
    'another subject during a save, undone later',
    s => [s.workspace.saveDuringSession(), s.type('Ben')],
    s => s.history.undo(),
  ],
  ['a recording, then no devices', s => [s.record(), s.recording.deviceManager.uaClearAllDevices()]],
])('%s', async (name, begin, after) => {
  const folder = `${getHost().facts.documents}/${name}`;
  const study = await Study.open(mainWindow, folder, true);
  await study.settle();
  await study.type('Ada');
  await study.settle();
  await Promise.all(begin(study));
  await study.settle();
  await after?.(study);
  await study.settle();
  study.history.commitAnyUnfinishedAction(true); // as it is a moment later
  await engine.settle();
  const before = study.look();
  await engine.settle();
  fs.cpSync(folder, `${folder} killed`, { recursive: true });
  await study.workspace.close();
  resetNotificationsStore();
  const again = await Study.open(mainWindow, `${folder} killed`);
  await again.settle();
  expect(again.look()).toEqual(before);
  await again.workspace.close();
});

test('a recording whose making is undone stays with its data, also after a kill', async () => {
  const folder = `${getHost().facts.documents}/Undone`;
  const study = await Study.open(mainWindow, folder, true);
  await study.settle();
  await study.project.createSession();
  const made = requireExists(study.opened[1]);
  await study.settle();
  const started = made.setSampling(true);
  await engine.clock.advance(0);
  await started;
  await engine.clock.advance(0.2);
  await made.setSampling(false);
  while (study.history.canUndo) await study.history.undo();
  const look = ({ opened }: Study) => opened.map(({ name, dataset }) => `${name}: ${dataset.blockLengths.length}`);
  expect(look(study)).toEqual(['Recording 1: 0', 'Recording 2: 1']);
  await engine.settle();
  fs.cpSync(folder, `${folder} killed`, { recursive: true });
  await study.workspace.close();
  const again = await Study.open(mainWindow, `${folder} killed`);
  expect(look(again)).toEqual(['Recording 1: 0', 'Recording 2: 1']);
  await again.workspace.close();
});
