/** An undo takes back its step, never what was recorded since: not with the next step, a save or a restart either. */
import 'app/region-generators/time-generator';
import 'libs/varn-recordings/all-recording-parts';
import fs from 'node:fs';
import { defaultGenerator } from 'app/region-generators/region-generator';
import { RegionGeneratorList } from 'app/region-generators/region-generator-list';
import { simulation } from 'engine/objects/devices/simulation';
import { QelDataFlags, SysTimeMode } from 'engine/protocol/enums';
import type { TestEngine } from 'engine/testing/start-engine';
import { appliedCalculations } from 'libs/applied-signal-calculation/applied-calculations-access';
import { kPrototypeBlock } from 'libs/chart-dataset/dataset-interfaces';
import { SignalSet } from 'libs/chart-dataset/signal-set';
import { SubjectSet } from 'libs/chart-dataset/subject-set';
import { makeTickPosition } from 'libs/chart-dataset/types';
import { UnitCreator } from 'libs/chart-dataset/unit-creator';
import { defineSignalCalculation } from 'libs/signal-calculation-api/signal-calculation-builder';
import { runUserAction } from 'libs/undohistory';
import { requireExists } from 'libs/utility/assert';
import type { StandardAnnotations } from 'libs/varn-annotations/standard-annotations';
import { TestFrames } from 'libs/varn-channels/testing/frames';
import { getDevices } from 'libs/varn-devices/devices';
import { startEngineWithDevices } from 'libs/varn-devices/testing/find-hardware';
import { DeleteSelectionUserAction } from 'libs/varn-recordings/delete-selection-action';
import type { Recording } from 'libs/varn-recordings/recording';
import { getDatasetRegions } from 'libs/varn-regions/dataset-regions-access';
import { Selection } from 'libs/varn-selection/selection';
import { ServiceImpl as CalculationsService } from 'services/channel-signal-calculations/channel-signal-calculations-service';
import { OpenedProject } from 'services/device-recording/testing/opened-project';
import { openProjectWindow } from 'services/device-recording/testing/project-window';
import { kGroupsService } from 'services/groups/groups-interfaces';
import { GroupsProjectModel } from 'services/groups/groups-project-model';
import { RegionsProjectModel } from 'services/regions-view/regions-project-model';
import { kRegionsViewService } from 'services/regions-view/regions-view-interfaces';
import { ApplyUnitsConversionAction } from 'services/unit-conversion/apply-units-conversion-action';
import { getHost } from 'shell/host/current-host';
import { afterAll, beforeAll, expect, test, vi } from 'vitest';
import { ChartProjectModel } from './chart-project-model';
import { getChartViewAccess } from './models/chart-view-access';
import { kChartViewId } from './models/chart-view-interfaces';

// The service of calculations looks for the page as it loads.
vi.hoisted(() => Object.assign(globalThis, { window: globalThis }));
vi.mock('libs/varn-log/log', () => ({ log: () => '', logToFileAndConsole: () => {} }));
const mainWindow = openProjectWindow(new CalculationsService('ChannelSignalCalculations'), {
  models: [
    { id: kChartViewId, modelFactory: () => new ChartProjectModel() },
    { id: kGroupsService, modelFactory: () => new GroupsProjectModel() },
    { id: kRegionsViewService, modelFactory: project => new RegionsProjectModel(project) },
  ],
});
const frames = new TestFrames();
let engine: TestEngine;
beforeAll(async () => {
  engine = await startEngineWithDevices();
});
afterAll(() => engine.stop());

/** As the user reads them: with the prefix of their unit. */
const kShown = QelDataFlags.kQelDataScaleToPrefixedUnits;

const annotationsOf = ({ dataset }: Recording) => dataset.annotations.unwrap() as StandardAnnotations;

class Study extends OpenedProject {
  async settle(): Promise<void> {
    for (let round = 0; round < 2; round++) {
      for (const recording of this.opened) await recording.completeEffects();
      await engine.settle();
    }
  }
  get shown(): Recording {
    return requireExists(this.project.getActiveRecording()) as Recording;
  }
  async show({ id }: Recording): Promise<void> {
    getChartViewAccess(this.project)?.navigateToSubjectSet(new SubjectSet({ recordingId: id }));
    await this.settle();
  }
  lanesOf({ id }: Recording) {
    return requireExists(getChartViewAccess(this.project)?.getViewForDataset(id)).channelDescriptors;
  }

  /** A block with a mark in it. */
  async record(recording: Recording): Promise<void> {
    const started = recording.setSampling(true);
    await engine.clock.advance(0);
    await started;
    await engine.clock.advance(0.5);
    const blockIndex = recording.dataset.blockLengths.length - 1;
    simulation.raiseAnnotation(recording.id, { name: 'Stimulus', blockIndex, offsetInBlock: 40 });
    await engine.clock.advance(0.5);
    frames.show(); // marks of devices are made with the next one
    await recording.setSampling(false);
    await this.settle();
    await this.workspace.saveDuringSession(); // the engine has not stored a mark that was raised like this
  }

  /** All blocks by the time at which they began: how long they are, their marks, and some samples of recorded signals. */
  get data(): Map<number, unknown> {
    return new Map(
      // A block that is in a copy as well is that of the first recording.
      this.opened.toReversed().flatMap(({ dataset }) => {
        const sys = dataset.datasetSys;
        return dataset.blockLengths.map((length, block) => {
          const began = sys.QelPositionToSeconds(block, 0, SysTimeMode.kTimeOfDay | SysTimeMode.kAsUTC);
          const samples = dataset.signals.recorded.flatMap(({ id }) => {
            if (id.zorbelId === undefined || !dataset.channelHasData(id, block, block)) return [];
            return [0, 300, 900].map(tick => sys.getSignalValue(kShown, id.zorbelId as string, block, tick)).join();
          });
          const marks = sys.getAllAnnotations().filter(one => one.name === 'Stimulus' && one.blockIndex === block);
          const places = marks.map(({ offsetInBlock }) => `mark at ${offsetInBlock}`);
          return [Math.round(began * 1000), [length, ...places, ...samples.toSorted()]] as const;
        });
      }),
    );
  }
}

type Step = (study: Study, recording: Recording) => unknown;

const part = ({ dataset }: Recording, lanes: Study['lanesOf'] extends (of: never) => infer Lanes ? Lanes : never) =>
  new Selection(dataset, lanes, makeTickPosition(0, 200), makeTickPosition(0, 700), 'ALL');

const steps: Record<string, Step> = {
  'new recording': ({ project }) => project.createSession(),
  'recording like another one': ({ project }, recording) => project.createSessionFromRecordingAsync(recording, {}),
  'recording from settings': async ({ project }, recording) => {
    const file = `${project.getProjectFolderPath()}/Settings.vtxset`;
    await project.exportRecording(recording, file);
    await project.createRecordingFromSettingsAsync(file);
  },
  'imported recording': async ({ project }, recording) => {
    const file = `${project.getProjectFolderPath()}/Mouse.qelcht`;
    await recording.dataset.datasetSys.exportToFile(file);
    expect((await project.importFileAsync(file)).isOk).toBe(true);
  },
  'recording taken in': async ({ project }, recording) => {
    const folder = project.getProjectFolderPath();
    fs.copyFileSync(`${folder}/${recording.id}`, `${folder}/Recordings/Taken in.vtxrec`);
    await project.uaAddRecordingToProject('Recordings/Taken in.vtxrec', { isCopy: true });
  },
  'removed recording': ({ project, opened }) => project.uaDeleteSession(opened.at(-1)!.id),
  'name of the recording': ({ project, recordings }, { id }) =>
    project.uaSetRecordingName(requireExists(recordings.getRecordingHolder(id)), 'Rat'),
  subject: (_, { dataset }) => dataset.subjects.uaSetAllChannelsSubject('Rat'),
  'several subjects': (_, { dataset }) => dataset.subjects.uaSetMultiSubject(true),
  'name of a signal': (_, { dataset }) => dataset.signals.recorded[1]!.uaSetSignalName('Heart'),
  unit: (_, recording) => {
    const signal = recording.dataset.signals.recorded[0]!;
    const unit = new UnitCreator(signal.getUnit(0).unwrap().createUnitSys());
    unit.setIsOn(true);
    unit.setUnprefixedUnitName('N');
    const range = { blockStart: 0, blockEndInclusive: kPrototypeBlock };
    const originalUnits = signal.getUnitsForRange(0, kPrototypeBlock);
    const inputs = { signalId: signal.id, unit: unit.createUnit(), ...range, originalUnits };
    return runUserAction(() => new ApplyUnitsConversionAction({ recording, inputs }));
  },
  'no devices': (_, { deviceManager }) => deviceManager.uaClearAllDevices(),
  'another device': (_, { deviceManager }) =>
    deviceManager.uaAddDevices([requireExists(getDevices().all.find(({ info }) => info.serial === 'Q4-0001'))]),
  'other hardware': (_, { deviceManager }) => {
    const { info } = requireExists(getDevices().all.find(one => one.info.serial === 'Q8-0002'));
    return deviceManager.uaSwitchHardwareForDevice(deviceManager.deviceProxies[0]!.id, info);
  },
  'one rate': (_, { deviceManager }) => deviceManager.uaApplyAllSignalSamplingRate(100),
  calculation: (study, recording) => {
    const lanes = study.lanesOf(recording);
    const { definition } = defineSignalCalculation().simple('LowPass', [recording.dataset.signals.recorded[0]!], [40]);
    const operation = { channel: lanes.all[0]!, includeSourceSignalsInChannel: false };
    return appliedCalculations(lanes).uaApplySignalCalculation(definition, operation);
  },
  'fewer lanes': (study, recording) => {
    const lanes = study.lanesOf(recording);
    return lanes.uaRemoveAt(lanes.all[0]!, 0);
  },
  'deleted data': (study, recording) => {
    const inputs = { selection: part(recording, study.lanesOf(recording)) };
    return runUserAction(() => new DeleteSelectionUserAction({ recording, inputs }));
  },
  region: (study, recording) =>
    getDatasetRegions(recording.dataset).uaCreateRegionFromSelection(
      'Rest',
      { selection: part(recording, study.lanesOf(recording)) },
      '1',
    ),
  mark: (_, recording) =>
    annotationsOf(recording).uaCreateAtEnd(
      makeTickPosition(0, 500),
      SignalSet.create(recording.dataset, undefined),
      'Grip',
      3,
    ),
  generator: () => requireExists(RegionGeneratorList.instance).uaAddGenerator(defaultGenerator()),
};

test('what was recorded after a step is there when that was undone, others followed, and the project was opened again', async () => {
  const folder = `${getHost().facts.documents}/Data since`;
  let study = await Study.open(mainWindow, folder, true);
  const [first] = study.opened as [Recording];
  await study.settle();
  await study.record(first);
  const all = study.data;
  for (const [name, step] of Object.entries(steps)) {
    await study.show(first);
    await step(study, first);
    await study.settle();
    study.history.commitAnyUnfinishedAction(true);
    const { shown } = study;
    const numBlocks = shown.dataset.blockLengths.length;
    if (!shown.deviceManager.deviceProxies.length) await shown.deviceManager.addAnyDefaultDevices(false);
    await study.record(shown);
    expect(shown.dataset.blockLengths.length, name).toBe(numBlocks + 1);
    const position = study.history.currentPositionIndex;
    const newest = Math.max(...study.data.keys());
    all.set(newest, study.data.get(newest));
    expect(all.get(newest), name).toContain('mark at 40');
    await study.history.undo();
    await study.settle();
    expect(study.history.currentPositionIndex, name).toBe(position - 1);
    expect(study.data, name).toEqual(all);
  }
  expect(mainWindow.getReports()).toEqual([]);
  const copy = `${folder} killed`;
  await engine.settle();
  fs.cpSync(folder, copy, { recursive: true });
  await study.project.uaSetTimeMode(SysTimeMode.kTimeOfDay);
  await study.workspace.save();
  await study.workspace.close({ isSaved: true });
  for (const place of [folder, copy]) {
    study = await Study.open(mainWindow, place);
    await study.settle();
    expect(study.data, place).toEqual(all);
    await study.workspace.close();
  }
});

test('a recording that was brought in with its data leaves when that is undone later, or was before a kill', async () => {
  const folder = `${getHost().facts.documents}/Brought in`;
  let study = await Study.open(mainWindow, folder, true);
  const [first] = study.opened as [Recording];
  await study.settle();
  await study.record(first);
  await steps['imported recording']?.(study, first);
  await steps['recording taken in']?.(study, first);
  await study.workspace.saveDuringSession();
  const copy = `${folder} again`;
  await engine.settle();
  fs.cpSync(folder, copy, { recursive: true });
  const undoAll = async () => {
    await study.history.undo();
    await study.history.undo();
    await study.settle();
    expect(study.opened.map(({ name }) => name)).toEqual([first.name]);
  };
  await undoAll();
  const killed = `${folder} killed`;
  await engine.settle();
  fs.cpSync(folder, killed, { recursive: true });
  await study.workspace.close();
  study = await Study.open(mainWindow, killed);
  expect(study.opened.map(({ name }) => name)).toEqual([first.name]);
  await study.history.redo();
  await study.settle();
  expect(study.opened.map(({ dataset }) => dataset.blockLengths.length)).toEqual([1, 1]);
  await study.workspace.close();
  study = await Study.open(mainWindow, copy);
  await undoAll();
  await study.workspace.close();
});

test('a recording that a schedule makes leaves what the user has undone, also after a kill', async () => {
  const folder = `${getHost().facts.documents}/Schedule`;
  let study = await Study.open(mainWindow, folder, true);
  const subjects = () => study.opened.map(({ dataset }) => dataset.signals.recorded[0]?.subject.name);
  const [first] = study.opened as [Recording];
  await first.dataset.subjects.uaSetAllChannelsSubject('Rat');
  await study.history.undo();
  await study.project.createSessionFromRecordingAsync(first, { name: 'Block 2', leavesUndone: true });
  const copy = `${folder} killed`;
  await engine.settle();
  fs.cpSync(folder, copy, { recursive: true });
  for (const isKilled of [false, true]) {
    if (isKilled) study = await Study.open(mainWindow, copy);
    await study.settle();
    expect([subjects(), study.history.canRedo]).toEqual([['', ''], true]);
    await study.history.redo();
    expect(subjects()).toEqual(['rat', '']);
    await study.workspace.close();
  }
});

test('a rename whose old name another file has by now can be undone and done again', async () => {
  const folder = `${getHost().facts.documents}/Names`;
  let study = await Study.open(mainWindow, folder, true);
  const titles = () => study.opened.map(({ name, dataset }) => `${name} ${dataset.signals.recorded[0]?.subject.name}`);
  const [first] = study.opened as [Recording];
  const { name } = first;
  await first.dataset.subjects.uaSetAllChannelsSubject('Rat');
  await study.project.uaSetRecordingName(study.recordings.recordingHolders[0]!, 'A');
  fs.writeFileSync(`${folder}/Recordings/${name}.vtxrec`, 'put there by hand');
  await study.history.undo();
  expect(titles()).toEqual([`${name} (1) rat`]);
  const copy = `${folder} killed`;
  await engine.settle();
  fs.cpSync(folder, copy, { recursive: true });
  for (const isKilled of [false, true]) {
    if (isKilled) study = await Study.open(mainWindow, copy);
    await study.settle();
    await study.history.undo();
    expect(titles()).toEqual([`${name} (1) `]);
    while (study.history.canRedo) await study.history.redo();
    expect([titles(), mainWindow.getReports()]).toEqual([['A rat'], []]);
    await study.workspace.close();
  }
});

test('data are taken away again in sight, and no recording with new data', async () => {
  const study = await Study.open(mainWindow, `${getHost().facts.documents}/Again`, true);
  const { history, project } = study;
  const [first] = study.opened as [Recording];
  await study.settle();
  await study.record(first);
  await steps['deleted data']?.(study, first);
  await history.undo();
  const other = await project.createSessionFromRecordingAsync(first, { leavesUndone: true });
  await study.show(other.unwrap() as Recording);
  expect(study.shown).not.toBe(first);
  await history.redo();
  expect(study.shown).toBe(first);

  await project.uaDeleteSession(first.id);
  await history.undo();
  expect(history.canRedo).toBe(true);
  await study.show(first);
  await study.record(first);
  expect([history.canRedo, history.nextRedoCandidate?.blockUndoRedo]).toEqual([
    false,
    `"${first.name}" has new data. Remove it in the list of recordings if you want to`,
  ]);
  await study.workspace.close();
});

test('a removal that was undone before a kill is done again, unless the recording has got new data since', async () => {
  const folder = `${getHost().facts.documents}/Removed`;
  let study = await Study.open(mainWindow, folder, true);
  const [first] = study.opened as [Recording];
  await study.settle();
  await study.record(first);
  await study.project.uaDeleteSession(first.id);
  await study.history.undo();
  await engine.settle();
  fs.cpSync(folder, `${folder} undone`, { recursive: true });
  await study.record(first);
  await engine.settle();
  fs.cpSync(folder, `${folder} recorded`, { recursive: true });
  await study.workspace.close();
  for (const [last, isLeft] of [
    ['undone', false],
    ['recorded', true],
  ]) {
    study = await Study.open(mainWindow, `${folder} ${last}`);
    await study.history.redo();
    expect(study.opened.length > 0, `${last}`).toBe(isLeft);
    await study.workspace.close();
  }
});
