/** Whatever is done in a project: undo gives the very state from before, redo the one from after, and a kill loses nothing. */
import 'app/region-generators/time-generator';
import 'libs/varn-recordings/all-recording-parts';
import fs from 'node:fs';
import { defaultGenerator } from 'app/region-generators/region-generator';
import { RegionGeneratorList } from 'app/region-generators/region-generator-list';
import type { TestEngine } from 'engine/testing/start-engine';
import { appliedCalculations } from 'libs/applied-signal-calculation/applied-calculations-access';
import { kPrototypeBlock } from 'libs/chart-dataset/dataset-interfaces';
import type { Signal } from 'libs/chart-dataset/signal';
import { SignalSet } from 'libs/chart-dataset/signal-set';
import { SubjectDescriptor } from 'libs/chart-dataset/subject-descriptor';
import { SubjectSet } from 'libs/chart-dataset/subject-set';
import { makeTickPosition } from 'libs/chart-dataset/types';
import { defineSignalCalculation } from 'libs/signal-calculation-api/signal-calculation-builder';
import { requireExists } from 'libs/utility/assert';
import type { StandardAnnotations } from 'libs/varn-annotations/standard-annotations';
import { TestFrames } from 'libs/varn-channels/testing/frames';
import type { DeltaStart } from 'libs/varn-delta/delta-start';
import { getDevices } from 'libs/varn-devices/devices';
import { startEngineWithDevices } from 'libs/varn-devices/testing/find-hardware';
import type { Recording } from 'libs/varn-recordings/recording';
import { getDatasetRegions } from 'libs/varn-regions/dataset-regions-access';
import { Selection } from 'libs/varn-selection/selection';
import { makeRandom } from 'libs/varn-testing/make-random';
import { ServiceImpl as CalculationsService } from 'services/channel-signal-calculations/channel-signal-calculations-service';
import { OpenedProject } from 'services/device-recording/testing/opened-project';
import { openProjectWindow } from 'services/device-recording/testing/project-window';
import { kGroupsService } from 'services/groups/groups-interfaces';
import { GroupsProjectModel } from 'services/groups/groups-project-model';
import { RegionsProjectModel } from 'services/regions-view/regions-project-model';
import { kRegionsViewService } from 'services/regions-view/regions-view-interfaces';
import { TableDatasetSubject } from 'services/table-view/table/table-dataset-subject';
import { TableProjectModel } from 'services/table-view/table-project-model';
import { getTableViewAccess } from 'services/table-view/table-view-access';
import { kTableViewId } from 'services/table-view/table-view-interfaces';
import { getHost } from 'shell/host/current-host';
import { afterAll, afterEach, beforeAll, expect, test, vi } from 'vitest';
import { ChartProjectModel } from './chart-project-model';
import { getChartViewAccess } from './models/chart-view-access';
import { kChartViewId } from './models/chart-view-interfaces';

// The service of calculations looks for the page as it loads.
vi.hoisted(() => Object.assign(globalThis, { window: globalThis }));
// The log is swapped for functions that do nothing, and Vitest lifts this call above the imports,
// so modules that log while they load get these as well.
vi.mock('libs/varn-log/log', () => ({ log: () => '', logToFileAndConsole: () => {} }));
/**
 * One window serves all the walks. The four models registered here are those that `look` and the
 * steps reach through the project, so a step on another view needs its model in this list too.
 */
const mainWindow = openProjectWindow(new CalculationsService('ChannelSignalCalculations'), {
  models: [
    { id: kChartViewId, modelFactory: () => new ChartProjectModel() },
    { id: kGroupsService, modelFactory: () => new GroupsProjectModel() },
    { id: kRegionsViewService, modelFactory: project => new RegionsProjectModel(project) },
    { id: kTableViewId, modelFactory: () => new TableProjectModel() },
  ],
});
new TestFrames(); // nothing is drawn here
let engine: TestEngine;
beforeAll(async () => {
  engine = await startEngineWithDevices();
});
afterAll(() => engine.stop());
let study: Study;
// Closes whichever study is current: a walk puts a reopened copy into `study` after closing the
// one before, so just the last is left open here.
afterEach(() => study.workspace.close());

/**
 * The subject is part of the name because two signals of different subjects can share a display
 * name, and a mix-up between them would otherwise go unnoticed.
 */
const nameOf = ({ displayName, subject }: Signal) => `${displayName}/${subject.name}`;
const annotationsOf = ({ dataset }: Recording) => dataset.annotations.unwrap() as StandardAnnotations;

class Study extends OpenedProject {
  get table() {
    return requireExists(getTableViewAccess(this.project)?.dataAccess);
  }
  get generators() {
    return requireExists(RegionGeneratorList.instance);
  }
  get types() {
    return (this.project.getProjectModelById(kRegionsViewService) as RegionsProjectModel).prototypes;
  }
  channelsOf({ id }: Recording) {
    return requireExists(getChartViewAccess(this.project)?.getViewForDataset(id)).channelDescriptors;
  }

  /** What there is, each thing with what it refers to. */
  async look(): Promise<string[]> {
    // Effects of recordings and work of the engine can set each other off, so both are waited for
    // twice before anything is read. Read too early, a state would differ from the same one read
    // later.
    for (let round = 0; round < 2; round++) {
      for (const recording of this.opened) await recording.completeEffects();
      await engine.settle();
    }
    const { project, table, generators, types } = this;
    return [
      ...this.opened.flatMap(recording => this.describe(recording)),
      ...project.groups.savedGroups.map(({ name, subjects }) => `group ${name}: ${subjects.map(one => one.name)}`),
      ...generators.generators.map(({ signals, recordings }) => `generator ${signals} in ${recordings}`),
      ...types.items.map(({ type }) => `type ${type}`),
      ...table.calculatedColumns.map(column => `column ${column.calculationExpression}`),
    ];
  }
  private describe(recording: Recording): string[] {
    const { dataset, id } = recording;
    const { signals, subjects, deltaStart } = dataset;
    // The table is asked by names, not by the signal itself. A signal that loses its exclusion
    // through a rename therefore shows up as a difference.
    const isLeftOut = ({ displayName, subject }: Signal) => !this.table.cellsAreIncluded(id, subject.name, displayName);
    const unitOf = (signal: Signal) => signal.getUnit(kPrototypeBlock).unwrapOrUndefined()?.unitName;
    // Signals are sorted, as are the names within a region or annotation, so their order may
    // differ between two looks. Lanes and regions stay in the order they have, and a change of
    // that order fails the comparison.
    return [
      `${id}, several subjects: ${subjects.multiSubject}, delta ${JSON.stringify(deltaStart.position)}`,
      ...signals.all.map(one => `${nameOf(one)} in ${unitOf(one)}${isLeftOut(one) ? ', left out' : ''}`).toSorted(),
      ...this.channelsOf(recording).all.map(lane => `lane ${lane.signals(dataset).map(nameOf)}`),
      ...getDatasetRegions(dataset).items.map(
        ({ type, signalSet }) => `region ${type}: ${signalSet.signals.map(nameOf).toSorted()}`,
      ),
      ...annotationsOf(recording).sorted.map(
        ({ signalSet }) => `annotation ${signalSet.signals.map(nameOf).toSorted()}`,
      ),
    ];
  }
}

// The seed decides each pick, so a walk that fails can be run again with the same steps. It also
// names the folder, which keeps the walks from sharing files.
test.each([1, 25, 49, 74])('walk %d', async seed => {
  vi.spyOn(console, 'warn').mockImplementation(() => {});
  const { below, pick } = makeRandom(seed);
  const folder = `${getHost().facts.documents}/Steps ${seed}`;
  study = await Study.open(mainWindow, folder, true);
  await study.look();
  // The start is awaited only after the clock has been advanced by 0 while it was pending.
  // Advancing by 1 before the stop then gives the recording time to take in data, without which
  // `region`, `annotate` and `setDelta` do nothing.
  const started = study.opened[0]!.setSampling(true);
  await engine.clock.advance(0);
  await started;
  await engine.clock.advance(1);
  await study.opened[0]!.setSampling(false);
  // The test itself saves here and not again during the walk, so what a later copy of the folder
  // holds beyond this was written as the steps went along.
  await study.workspace.save();

  const anySubject = () => pick(['Rat', 'Cow', '']);
  const anySignal = ({ dataset }: Recording) => pick(dataset.signals.all);
  const hasData = ({ dataset }: Recording) => dataset.blockLengths.length > 0;
  // Shared by the steps that make or name things, so no number comes twice within a walk.
  let count = 0;
  // A step that cannot apply returns false or undefined, and the checks after it run all the same.
  // Steps are picked by their place among the keys, so adding, removing or reordering one changes
  // what each seed does.
  const steps: Record<string, (recording: Recording) => unknown> = {
    rename: recording => anySignal(recording).uaSetSignalName(pick(['EMG', 'O2', 'EMG (1)', ''])),
    type: ({ dataset }) => dataset.subjects.uaSetAllChannelsSubject(anySubject()),
    separate: ({ dataset }) => dataset.subjects.uaSetMultiSubject(!dataset.subjects.multiSubject),
    typeForOne: ({ dataset }) =>
      dataset.subjects.multiSubject && pick(dataset.signals.recorded).uaSetSubject(anySubject()),
    // Copying stops at three open recordings and removing stops at one, since each step needs a
    // recording to be picked for it.
    copy: recording => study.opened.length < 3 && study.project.createSessionFromRecordingAsync(recording, {}),
    remove: ({ id }) => study.opened.length > 1 && study.project.uaDeleteSession(id),
    renameRecording: () => study.project.uaSetRecordingName(pick(study.recordings.recordingHolders), pick(['A', 'B'])),
    swap: ({ deviceManager }) => {
      const serial = pick(['Q8-0001', 'Q4-0001']);
      const { info } = requireExists(getDevices().all.find(one => one.info.serial === serial));
      return deviceManager.uaSwitchHardwareForDevice(deviceManager.deviceProxies[0]!.id, info);
    },
    filter: recording => {
      const channels = study.channelsOf(recording);
      const { definition } = defineSignalCalculation().simple('LowPass', [anySignal(recording)], [40]);
      const operation = { channel: pick(channels.all), includeSourceSignalsInChannel: false };
      return appliedCalculations(channels).uaApplySignalCalculation(definition, operation);
    },
    // The start is drawn from 0 up and the end from 500 up. With draws of 120 and 30 the region
    // runs from 120 to 530, so as long as draws stay below 400 the end comes after the start.
    region: recording => {
      if (!hasData(recording)) return;
      const { dataset } = recording;
      const lanes = study.channelsOf(recording);
      const ends = [makeTickPosition(0, below(400)), makeTickPosition(0, 500 + below(400))] as const;
      const selection = new Selection(dataset, lanes, ...ends, pick(['ALL', [pick(lanes.all)]]));
      return getDatasetRegions(dataset).uaCreateRegionFromSelection(
        `${++count}`,
        { selection },
        pick(study.types.types).id,
      );
    },
    annotate: recording => {
      const set = SignalSet.create(recording.dataset, pick([undefined, anySignal(recording).subject]));
      return (
        hasData(recording) && annotationsOf(recording).uaCreateAtEnd(makeTickPosition(0, below(900)), set, 'Grip', 3)
      );
    },
    makeType: () => study.types.uaCreate(`type ${++count}`, `Type ${count}`),
    renameType: () => study.types.items.length > 0 && pick(study.types.items).uaUpdateName(`Phase ${++count}`),
    group: () => study.project.groups.uaCreateGroup({ groupId: `group ${++count}`, showProperties: false }),
    // Takes the first group that lacks the subject. With an empty subject name, no groups, or the
    // subject in each of them, nothing is found and the step does nothing.
    join: recording => {
      const { savedGroups } = study.project.groups;
      const { name } = anySignal(recording).subject;
      const group = savedGroups.find(({ subjects }) => name && !subjects.some(one => one.name === name));
      return group?.uaAddSubjectToGroup(new SubjectDescriptor(name));
    },
    generate: recording =>
      study.generators.uaAddGenerator({ ...defaultGenerator(), signals: [anySignal(recording).displayName] }),
    // Only ever leaves cells out. They come back through undo, or through what other steps do to
    // the names.
    leaveOut: recording => {
      const { displayName, subject } = anySignal(recording);
      return study.table.uaSetCellInclusion(new TableDatasetSubject(subject.name, recording.id), [displayName], false);
    },
    makeColumn: () => study.table.uaCreateCalculatedColumn(),
    // Works on the newest column, and does nothing while there is none. The expression holds a
    // signal's name, and `look` lists the expression, so whatever a later rename does to it has to
    // be undone and redone too.
    calculate: recording =>
      study.table.calculatedColumns
        .at(-1)
        ?.uaSetCalculationExpression(`\`Type 1::${anySignal(recording).displayName}::V::Mean\``),
    addLane: recording => study.channelsOf(recording).uaAdd(below(4)),
    setDelta: recording =>
      hasData(recording) && (recording.dataset.deltaStart as DeltaStart).uaSetPosition(makeTickPosition(0, below(900))),
  };

  const done: string[] = [];
  // Maps a position in the history to the state seen there. The position before the first step is
  // entered at once, so that this step has something to be undone to.
  const known = new Map([[study.history.currentPositionIndex, await study.look()]]);
  for (let i = 0; i < 20; i++) {
    const name = pick(Object.keys(steps));
    done.push(name);
    await steps[name]?.(pick(study.opened));
    study.history.commitAnyUnfinishedAction(true); // as it is a moment later
    const after = await study.look();
    const { history } = study;
    const position = history.currentPositionIndex;
    // Some steps become one with those before them.
    const [before = position] = [...known.keys()].filter(one => one < position).toSorted((a, b) => b - a);
    // With 3 and 4 known, a step that ends at 5 is undone to 4. One that merged into the step
    // before stays at 4, so both are undone to 3 and compared with that state. If no lower
    // position is known, nothing is undone.
    while (history.currentPositionIndex > before) await history.undo();
    if (before < position) expect(await study.look(), `undone: ${done}`).toEqual(known.get(before));
    // Redoing to the very end must lead back to `after`. This holds because each round leaves the
    // history fully redone before the next step.
    while (history.canRedo) await history.redo();
    expect(await study.look(), `done again: ${done}`).toEqual(after);
    // For a merged step this replaces the state stored at the same position, which no longer
    // exists in the history.
    known.set(position, after);
    // Goes on to the kill only when i is 6 or 13.
    if (i % 7 < 6) continue;
    const copy = `${folder} ${i}`;
    // The copy is made while the project is still open, so it holds just what had reached the
    // disk, as after a kill. Closing first could write more and hide a loss.
    fs.cpSync(study.project.getProjectFolderPath(), copy, { recursive: true });
    await study.workspace.close();
    // The steps read `study` when they run, so they go on in the copy. `known` is kept as well:
    // undoing the next step must lead to a state recorded before the reopening, at the same
    // position.
    study = await Study.open(mainWindow, copy);
    // Only a recording that is shown has its devices.
    for (const { id } of study.opened) {
      getChartViewAccess(study.project)?.navigateToSubjectSet(new SubjectSet({ recordingId: id }));
      await study.look();
    }
    expect(await study.look(), `killed: ${done}`).toEqual(after);
  }
  // Equal states are not enough: no step may have led to a report either.
  expect(mainWindow.getReports()).toEqual([]);
});
