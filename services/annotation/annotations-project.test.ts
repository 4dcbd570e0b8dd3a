// Annotations in a whole project over the real engine: quick ones, presets, the list.
import 'libs/varn-recordings/all-recording-parts';
import fs from 'node:fs';
import { WorkspaceProject } from 'app/projects/workspace-project';
import { RecordMode } from 'engine/protocol/enums';
import type { TestEngine } from 'engine/testing/start-engine';
import { Signal } from 'libs/chart-dataset/signal';
import { makeTickPosition } from 'libs/chart-dataset/types';
import { ServiceEvents } from 'libs/service-api/service-api-interfaces';
import { getAnnotations } from 'libs/varn-annotations/annotations-access';
import type { StandardAnnotations } from 'libs/varn-annotations/standard-annotations';
import type { ChannelsMenuContext } from 'libs/varn-channels/channels-interfaces';
import { TestFrames } from 'libs/varn-channels/testing/frames';
import { startEngineWithDevices } from 'libs/varn-devices/testing/find-hardware';
import { makeProjectFilePath } from 'libs/varn-projects/projects-util';
import type { Recording } from 'libs/varn-recordings/recording';
import { getDatasetRegions } from 'libs/varn-regions/dataset-regions-access';
import { getLightNotificationStore } from 'libs/varn-state/light-notification-store';
import { partialImpl } from 'libs/varn-testing/partial-impl';
import { autorun } from 'mobx';
import {
  getAnnotationPresetsModel,
  kAnnotationPresetsModelId,
} from 'services/annotation-presets/annotation-presets-interfaces';
import { AnnotationPresetsProjectModel } from 'services/annotation-presets/annotation-presets-project-model';
import { ChartProjectModel } from 'services/chart/chart-project-model';
import { getChartViewAccess } from 'services/chart/models/chart-view-access';
import { kChartViewId } from 'services/chart/models/chart-view-interfaces';
import type { Recordings } from 'services/device-recording/recordings';
import { openProjectWindow } from 'services/device-recording/testing/project-window';
import { getHost } from 'shell/host/current-host';
import { setShell } from 'shell/page/current-shell';
import type { Shell } from 'shell/page/shell';
import { afterAll, afterEach, beforeAll, beforeEach, expect, test, vi } from 'vitest';
import { getAnnotationServiceContextMenu } from './annotation-context-menu';
import { getProjectAnnotationsModel, kAnnotationsModelId } from './annotation-interfaces';
import { ViewState, ViewStateWithPreview } from './annotation-properties-state';
import { getAnnotationAndRecordingIndex, getRecordingOffsets } from './annotations-list-model';
import { AnnotationsProjectModel } from './annotations-project-model';

// Vitest hoists this call above the imports, so the models load with a log that writes nothing.
vi.mock('libs/varn-log/log', () => ({ log: () => '', logToFileAndConsole: () => {} }));

/**
 * One window definition serves the whole suite. Its `getReports` must stay empty: `open` checks
 * that after loading a project and `afterEach` before closing it, so a report fails a test even
 * when its own expectations hold.
 */
const { getReports } = openProjectWindow({
  models: [
    { id: kChartViewId, modelFactory: () => new ChartProjectModel() },
    { id: kAnnotationsModelId, modelFactory: () => new AnnotationsProjectModel(), priority: 110 },
    { id: kAnnotationPresetsModelId, modelFactory: () => new AnnotationPresetsProjectModel() },
  ],
});
const frames = new TestFrames();
/** The combinations that the shell was asked for. */
const keys: string[] = [];
/**
 * Shared by the whole suite and started once. Samples arrive when a test advances `engine.clock`,
 * so two calls with no advance between them see the same live end.
 */
let engine: TestEngine;
beforeAll(async () => {
  engine = await startEngineWithDevices();
  const shortcuts = {
    // Array `push` returns the new length, so the comparison is true and the registration counts
    // as successful. Bits 2 with key K are kept as '2 K', which is the form the expectations on
    // `keys` use.
    registerLocalShortcut: (bits: number, key: string) => keys.push(`${bits} ${key}`) > 0,
    unregisterLocalShortcut: (bits: number, key: string) => void keys.splice(keys.indexOf(`${bits} ${key}`), 1),
    disposeAllLocalShortcuts: () => void keys.splice(0),
    registerAcceleratorShortcutsAsLocal: () => {},
    unregisterAcceleratorShortcutsAsLocal: () => {},
  };
  // The shell has to be set before a project is opened, which `beforeEach` does later. Subscribing
  // to a message gives back an unsubscribe function that does nothing.
  setShell(partialImpl<Shell>({ shortcuts, messages: { on: () => () => {}, send: () => {} } }));
});
afterAll(() => engine.stop());

let workspace: WorkspaceProject;
/**
 * Read by `open` for both the folder and the project file. The crash test assigns a new value to
 * open its copied folder, so this can't be a constant.
 */
let name: string;
let nextProject = 1;
/**
 * With `isNew` false nothing is created, so the folder and project file for the current `name`
 * must already exist. The result replaces `workspace`, so a test that reopens has to close the
 * former one itself first.
 */
async function open(isNew: boolean): Promise<void> {
  const folder = `${getHost().facts.documents}/${name}`;
  if (isNew) getHost().makeFolder(folder, 'make');
  workspace = new WorkspaceProject(makeProjectFilePath(folder, name), isNew);
  await workspace.init();
  expect(getReports()).toEqual([]);
}
beforeEach(async () => {
  // The counter gives each test a folder of its own, 'Annotations 1', 'Annotations 2' and so on,
  // so that no test finds the files of an earlier one.
  name = `Annotations ${nextProject++}`;
  await open(true);
});
afterEach(async () => {
  expect(getReports()).toEqual([]);
  await workspace.close();
});

/**
 * These helpers are functions because reopening replaces `workspace`. A model kept in a constant
 * would still belong to the closed project.
 */
const project = () => workspace.projectModel!;
const model = () => getProjectAnnotationsModel(project())!;
const presets = () => getAnnotationPresetsModel(project())!;
/**
 * This stays the first opened recording even after a test has created another session, whichever
 * of them the chart shows.
 */
const recording = () => project().recordings.openedRecordings[0] as Recording;
const annotations = () => recording().dataset.annotations.unwrap() as StandardAnnotations;
const listed = () => model().list.orderedAnnotations.map(({ displayName }) => displayName);

/**
 * The start is requested first, then the clock is advanced by 0, and only then is the promise
 * awaited, so that the engine gets a turn before the test waits on it. With 0 seconds the
 * recording is sampling but has no data, a state that several tests rely on.
 */
async function start(seconds: number, recordMode?: RecordMode): Promise<void> {
  const started = recording().setSampling(true, recordMode);
  await engine.clock.advance(0);
  await started;
  await engine.clock.advance(seconds);
}

test('a key marks the live end while there is data, and once when it is struck twice', async () => {
  // Before sampling, adding is refused by returning undefined, without an exception.
  expect([model().canAddNextAnnotation(), model().addNextAnnotation()]).toEqual([false, undefined]);
  await start(0);
  expect([model().canAddNextAnnotation(), model().refusal]).toEqual([false, expect.stringContaining('no data yet')]);
  await engine.clock.advance(1);
  expect([model().canAddNextAnnotation(), model().refusal]).toEqual([true, undefined]);
  // The autorun subscribes to whatever the answer depends on. The spy is installed after its first
  // run, so a later call of `hasDataInRange` would mean that arriving samples make the answer be
  // worked out again.
  const stopWatching = autorun(() => model().canAddNextAnnotation());
  const look = vi.spyOn(Signal.prototype, 'hasDataInRange');
  await engine.clock.advance(1);
  expect(look, 'what arrives later changes nothing').not.toHaveBeenCalled();
  stopWatching();
  model().setNextAnnotationName('Grip');
  // The clock stands still between the two calls, so both aim at the same tick and the second one
  // must add nothing.
  model().addNextTimeLimitedAnnotation();
  model().addNextTimeLimitedAnnotation();
  // The live end is the length of block 0 in ticks, so the mark sits just behind the last recorded
  // tick.
  const length = recording().dataset.datasetSys.getBlockLengthTicks(0);
  expect(annotations().sorted.map(({ tickPos }) => tickPos)).toEqual([makeTickPosition(0, length)]);
  expect(model().getLastAddedAnnotationPayload().data).toMatchObject({
    lastAddedAnnotationName: 'Grip',
    lastAddedAnnotationSignal: 'All Signals',
  });
  const [signal] = recording().dataset.signals.recorded;
  // The spy sits on the prototype, so from here until `mockRestore` no signal has data. That makes
  // a single chosen signal unusable while another one can still be chosen.
  vi.mocked(look).mockReturnValue(false);
  model().updateNextAnnotation({
    nextAnnotationName: 'Grip',
    nextAnnotationColorIndex: 0,
    nextAnnotationSignal: signal!.displayName,
  });
  expect([model().canAddNextAnnotation(), model().canChooseSignal()], 'a signal without data').toEqual([false, true]);
  expect(model().refusal).toContain('signal');
  look.mockRestore();
  expect(model().isAnotherRecorded).toBe(false);
  // The first recording goes on sampling while the project moves to a new session. Marking is then
  // refused because the data arrives in a recording other than the current one.
  await project().createSessionAsync();
  expect([model().canAddNextAnnotation(), model().isAnotherRecorded]).toEqual([false, true]);
  // The stop is deliberately not awaited yet: the other recording must cease to count as recorded
  // as soon as the stop is requested.
  const stopped = recording().setSampling(false);
  expect(model().isAnotherRecorded).toBe(false);
  await stopped;
  // With nothing being recorded, marking is impossible but there is no refusal to show, unlike in
  // the cases above.
  expect([model().canAddNextAnnotation(), model().canChooseSignal()]).toEqual([false, false]);
  expect(model().refusal).toBeUndefined();
});

test('the keys of a preset mark the live end each time, and a selection once', async () => {
  const keysOfPreset = { keyCode: 'K', modifierKey: 2 };
  const press = () => project().onEvent({ type: 'ShortcutKeyEvent', data: keysOfPreset });
  presets().addNewPreset();
  presets().updateAnnotationName('Release', 0);
  presets().addNewTag({ name: 'left' }, 0);
  // While this popup is on, a key press is taken as the choice of keys for the preset and marks
  // nothing. `setPresetKeys` then assigns the pressed combination, and after the popup is off it
  // is registered with the shell exactly once.
  presets().enableKeyPressPopup(0);
  press(); // chosen, and nothing else
  expect(presets().keyState).toMatchObject({ keyCode: 'K', modifierKeyCode: 2, isShortcutKey: true });
  presets().setPresetKeys(0);
  presets().disableKeyPressPopup();
  expect(keys).toEqual(['2 K']);

  await start(1);
  expect(listed()).toEqual([]);
  // Two presses at the same live tick give two marks here, whereas the time-limited call in the
  // test above adds one.
  press();
  press();
  await recording().setSampling(false);
  press(); // there is no selection
  expect(listed()).toEqual(['Release', 'Release']);
  const { chartView } = getChartViewAccess(project())!;
  chartView!.main.resize(500, 400);
  // The selection runs from tick 100 to 200 of block 0, and the mark goes to its left edge. The
  // second press finds the same mark already there, so the total rises from 2 to 3.
  chartView!.setSelectionAPI(0, 100, 0, 200, 'ALL');
  press();
  press();
  // Just the first entry is pinned to a tick. The live ends depend on how much was sampled, so
  // their offsets are taken from the result itself and only their tag is checked.
  expect(annotations().sorted.map(({ tickPos, tags }) => `${tickPos.offsetInBlock} ${tags[0]!.name}`)).toEqual([
    '100 left',
    ...annotations()
      .sorted.slice(1)
      .map(({ tickPos }) => `${tickPos.offsetInBlock} left`),
  ]);
  expect(listed()).toHaveLength(3);

  // What was selected may be out of sight since.
  presets().updateAnnotationName('Rest', 0);
  // Without lanes the selection still exists but nothing shows it, so the press must add nothing.
  const outOfSight = vi.spyOn(chartView!.main, 'lanes', 'get').mockReturnValue([]);
  press();
  outOfSight.mockRestore();
  expect(listed()).toHaveLength(3);
});

test('a preset marks nothing, and says why, where the mark would be among former data or go with what is only monitored', async () => {
  presets().addNewPreset();
  presets().updateAnnotationName('Release', 0);
  const notifications = getLightNotificationStore();
  // Clearing the former notification first ensures that the returned message comes from this
  // press. The result is the number of annotations followed by that message, or undefined if there
  // was none.
  const press = () => {
    notifications.clearNotification(notifications.currentNotificationId ?? '');
    project().onEvent({ type: 'ShortcutKeyEvent', data: { keyCode: '', modifierKey: 0 } });
    return [listed().length, notifications.data?.message];
  };
  await start(1);
  // Between the request to stop and its completion the refusal must already say that the recording
  // had ended.
  const stopped = recording().setSampling(false);
  expect(model().refusal).toContain('had ended');
  await stopped;
  const { chartView } = getChartViewAccess(project())!;
  chartView!.main.resize(500, 400);
  const other = vi.spyOn(project().recordings as Recordings, 'otherThatRecords').mockReturnValue(recording());
  expect(press()).toEqual([0, expect.stringContaining('Another recording is being made')]);
  other.mockRestore();

  // A monitored run samples without recording, so `otherThatSamples` finds it and
  // `otherThatRecords` does not. Marks at its live end would vanish with its data.
  await start(1, RecordMode.kMonitor);
  const recordings = project().recordings as Recordings;
  expect([recordings.otherThatSamples(undefined), recordings.otherThatRecords(undefined)]).toEqual([
    recording(),
    undefined,
  ]);
  expect([model().canAddNextAnnotation(), model().refusal]).toEqual([false, expect.stringContaining('only monitored')]);
  expect(press()).toEqual([0, expect.stringContaining('only monitored')]);
  // A selection lies in data that was recorded, so it can be marked while monitoring goes on. The
  // second press is a repeat and stays silent.
  chartView!.setSelectionAPI(0, 100, 0, 200, 'ALL');
  expect([press(), press()]).toEqual([
    [1, undefined],
    [1, undefined],
  ]);
  await recording().setSampling(false);

  // Before its first samples there are only those of an earlier run.
  await start(0);
  expect(press()).toEqual([1, expect.stringContaining('no data yet')]);
  await engine.clock.advance(1);
  expect(press()).toEqual([2, undefined]);
  // The selection was marked in block 0 and the live end in block 1, so the monitored run in
  // between has left no block behind.
  expect(annotations().sorted.map(({ tickPos }) => tickPos.blockIndex)).toEqual([0, 1]);
  await recording().setSampling(false);
});

test('the keys of a preset mark the place to which the user has gone last, and none that is out of sight', async () => {
  presets().addNewPreset();
  presets().updateAnnotationName('Release', 0);
  // Returns the message if the press was refused, otherwise the offsets of the 'Release' marks in
  // order. The filter keeps out 'Grip', which is there as a place to go to.
  const press = () => {
    project().onEvent({ type: 'ShortcutKeyEvent', data: { keyCode: '', modifierKey: 0 } });
    const { data, currentNotificationId = '' } = getLightNotificationStore();
    getLightNotificationStore().clearNotification(currentNotificationId);
    const marks = annotations().sorted.filter(({ displayName }) => displayName === 'Release');
    return data?.message ?? marks.map(({ tickPos }) => tickPos.offsetInBlock);
  };
  await start(20);
  model().setNextAnnotationName('Grip');
  // With 20 seconds before and 20 after it, this mark lies about halfway through the data, so that
  // scrolling to the left edge later takes it out of view.
  model().addNextAnnotation();
  await engine.clock.advance(20);
  await recording().setSampling(false);
  const chart = getChartViewAccess(project())!;
  const { main } = chart.chartView!;
  main.resize(500, 400);
  main.scrollable!.zoomTo(2);
  chart.chartView!.setSelectionAPI(0, 100, 0, 100, 'ALL');
  const [grip] = annotations().sorted;
  const { offsetInBlock } = grip!.tickPos;

  // Going to the annotation is more recent than the selection at tick 100, so the preset marks the
  // offset of 'Grip'. 'Grip' stays the active one.
  model().navigateToAnnotation(grip!);
  expect([press(), annotations().active?.displayName]).toEqual([[offsetInBlock], 'Grip']);
  // Scrolling is not going to a new place. The last place is now out of sight, so the press is
  // refused with advice.
  main.scrollable!.setLeftEdge(0);
  expect(press()).toContain('Click into the chart first');
  const { dataset } = recording();
  const regions = getDatasetRegions(dataset);
  const [left, right] = [makeTickPosition(0, 300), makeTickPosition(0, 900)];
  // Going to a region from tick 300 to 900 marks its left edge, which sorts before the mark made
  // at 'Grip'.
  chart.uaNavigateToRegion(regions.createRegionAcrossChannels('rest', left, right));
  expect(press()).toEqual([300, offsetInBlock]);
  main.clearSelection();
  expect(press()).toContain('Click into the chart first');
});

test('a name marks the recording in which it was begun, also when the chart shows another one', async () => {
  await start(1);
  const { id: recordingId } = recording();
  await project().createSessionAsync();
  model().setNextAnnotationName('Grip');
  // The id decides where the mark goes. Without it the current recording would be meant, which is
  // now the one of the new session.
  model().addNextAnnotation({ recordingId });
  expect([annotations().sorted.length, model().lastAddedRecordingId]).toEqual([1, recordingId]);
  await recording().setSampling(false);

  // It is only monitored by the time the name is ended, as after a scheduled block.
  const end = recording().dataset.datasetSys.getBlockLengthTicks(0);
  await start(1, RecordMode.kMonitor);
  model().addNextAnnotation({ recordingId });
  await recording().setSampling(false);
  expect(
    annotations()
      .sorted.map(({ tickPos }) => tickPos)
      .at(-1),
  ).toEqual(makeTickPosition(0, end));
  expect(annotations().sorted).toHaveLength(2);
});

test('presets and the next annotation stay with their signal or subject when that is renamed, and go back with undo', async () => {
  const { dataset } = recording();
  const history = workspace.actionsHistory!;
  const [first, second] = dataset.signals.recorded as [Signal, Signal];
  await dataset.subjects.uaSetMultiSubject(true);
  await first.uaSetSubject('Ann');
  await second.uaSetSubject('Bea');
  // Both signals get the same name on purpose: an option then needs the subject to be unique, as
  // in 'ECG (ann)'. The options show subjects in lower case.
  await first.uaSetSignalName('ECG');
  await second.uaSetSignalName('ECG');
  for (const [place, option] of ['ECG (ann)', 'ECG (bea)', 'Subject: ann', 'All Signals'].entries()) {
    presets().addNewPreset();
    presets().updateSignalName(option, place);
  }
  model().setNextAnnotationSignal('ECG (ann)');
  // Lists the signal of each preset in order, followed by that of the next annotation, so four
  // presets give five entries.
  const kept = () => [...presets().presetAnnotationsData.map(({ signalName }) => signalName), model().signalOption];
  const before = kept();

  await first.uaSetSignalName('Heart');
  expect(kept(), 'the other one needs its subject no longer').toEqual([
    'Heart',
    'ECG',
    'Subject: ann',
    'All Signals',
    'Heart',
  ]);
  // 'Heart' is unique and doesn't mention its subject, so the subject option is the one entry that
  // changes.
  await first.uaSetSubject('Cleo');
  expect(kept()).toEqual(['Heart', 'ECG', 'Subject: cleo', 'All Signals', 'Heart']);
  // This preset is made after both renames. Adding it is no step in the history, so two undos take
  // back the subject and then the name, and the new preset follows to 'ECG (ann)' although it
  // never had that option before.
  presets().addNewPreset();
  presets().updateSignalName('Heart', 4);
  await history.undo();
  await history.undo();
  expect(kept()).toEqual([...before.slice(0, 4), 'ECG (ann)', 'ECG (ann)']);
  // One redo brings back the signal name but not yet the subject, which is why 'Subject: ann'
  // remains.
  await history.redo();
  expect(kept()).toEqual(['Heart', 'ECG', 'Subject: ann', 'All Signals', 'Heart', 'Heart']);
});

test('annotations and presets are there when the project is opened again, and the presets have their keys', async () => {
  await start(1);
  model().addNextAnnotation();
  await recording().setSampling(false);
  const [annotation] = annotations().sorted;
  annotation!.uaSetName('Grip');
  annotation!.uaAddTag('left');
  // The stored record is compared as a whole after reopening, so name, tag and position are
  // covered together.
  const record = annotation!.sys;
  presets().addNewPreset();
  presets().updateKeyState({ eventCode: 'F2', eventKeyModifier: 0, isShortcutKey: false, isNoModifier: true });
  presets().setPresetKeys(0);
  await workspace.save();
  await workspace.close({ isSaved: true });
  await open(false);
  expect(annotations().sorted.map(({ sys }) => sys)).toEqual([record]);
  expect(presets().presetAnnotationsData.map(({ annotationName }) => annotationName)).toEqual(['New Annotation']);
  // After this pair of events the key must be registered once, neither lost nor doubled. The exact
  // match also shows that closing the first project released its registration.
  presets().onServiceEvent(ServiceEvents.kProjectWillChange);
  presets().onServiceEvent(ServiceEvents.kProjectHasChanged);
  expect(keys).toEqual(['0 F2']);
});

test('a session that ended without a save is as it was, with what was deleted gone', async () => {
  await start(1);
  for (const next of ['A', 'B', 'C']) {
    model().setNextAnnotationName(next);
    model().addNextAnnotation();
  }
  await recording().setSampling(false);
  await workspace.save();
  // Deleting A moves B to index 0, where it is renamed to 'Grip', and C to index 1, where it is
  // deleted. One annotation is left.
  annotations().uaDelete(annotations().sorted[0]!);
  annotations().sorted[0]!.uaSetName('Grip');
  annotations().uaDelete(annotations().sorted[1]!);
  // This waits in real time, not on the engine's clock. No save follows the edits, yet they must
  // be found after reopening.
  await new Promise(done => setTimeout(done, 1600));
  await workspace.close({ isSaved: true });
  await open(false);
  expect(listed()).toEqual(['Grip']);
  expect(await workspace.save()).not.toBe(false);
});

test('after a crash, no step brings marks of lost data onto new data in a recording put back from a backup', async () => {
  // Each call records one block, marks its live end and saves while the session is open. Two calls
  // therefore give two blocks with one mark each.
  const recordWithMark = async (mark: string) => {
    await start(1);
    model().setNextAnnotationName(mark);
    model().addNextAnnotation();
    await recording().setSampling(false);
    await workspace.saveDuringSession();
    await engine.settle();
  };
  const folder = `${getHost().facts.documents}/${name}`;
  const backup = `${folder}.backup`;
  await recordWithMark('yesterday');
  // The recording's file is named by its id. This copy holds the first block and 'yesterday', but
  // nothing of the second run.
  fs.copyFileSync(`${folder}/${recording().id}`, backup);
  await recordWithMark('today');
  const crashed = `${folder} crashed`;
  // The folder is copied while the project is still open, so it is in the state a crash would
  // leave. Its recording is then replaced by the older backup, while the project file still knows
  // of both runs.
  fs.cpSync(folder, `${crashed}/`, { recursive: true });
  fs.copyFileSync(backup, `${crashed}/${recording().id}`);
  await workspace.close();
  // `makeProjectFilePath` is given the folder and the same name, so the project file has to be
  // renamed along with its folder before `open` can find it.
  fs.renameSync(`${crashed}/${name}.vtxproj`, `${crashed}/${name} crashed.vtxproj`);

  name = `${name} crashed`;
  await open(false);
  const history = workspace.actionsHistory!;
  expect(listed()).toEqual(['yesterday']);
  // Going through the entire history both ways gives the step that added 'today' its chance to run
  // again. The recording after it makes a new second block, on which that mark must not turn up.
  while (history.canUndo) await history.undo();
  expect(listed()).toEqual([]);
  while (history.canRedo) await history.redo();
  await start(1);
  await recording().setSampling(false);
  expect([...recording().dataset.blockLengths]).toHaveLength(2);
  expect(listed()).toEqual(['yesterday']);
});

test('the list is searched and stepped through', async () => {
  await start(1);
  for (const next of ['Grip', 'Release', 'Grip again']) {
    model().setNextAnnotationName(next);
    model().addNextAnnotation();
  }
  await recording().setSampling(false);
  const { list } = model();
  annotations().sorted[1]!.uaAddTag('regrip');
  // The search ignores case and looks at tags too, so 'Release' is found through 'regrip'. The
  // trailing space in the next search counts, which leaves 'Grip again'.
  list.search.setSearch('GRIP');
  expect(listed()).toEqual(['Grip', 'Release', 'Grip again']);
  list.search.setSearch('grip ');
  expect(listed()).toEqual(['Grip again']);
  list.search.setSearch('');
  const [grip, release] = annotations().sorted;
  // With no active annotation there is nothing to step from, so this does nothing.
  list.gotoNextAnnotation();
  expect(annotations().active).toBeUndefined();
  annotations().setActive(grip);
  list.gotoNextAnnotation();
  expect([annotations().active, list.activeAnnotationListIndex]).toEqual([release, 1]);
  // The first step goes from index 1 to 0 and the second stays there: the list does not wrap
  // round.
  list.gotoPreviousAnnotation();
  list.gotoPreviousAnnotation();
  expect([annotations().active, model().activeEditAnnotation]).toEqual([grip, grip]);
});

test('of two recordings the panel has the annotation that the list marks, whichever the chart shows', async () => {
  await start(1);
  model().addNextAnnotation();
  await recording().setSampling(false);
  const first = annotations().sorted[0];
  await project().uaCreateSession();
  const second = project().recordings.openedRecordings[1] as Recording;
  const others = getAnnotations(second.dataset);
  const other = others?.add(others.create('7', makeTickPosition(0, 0)));
  others?.setActive(other);
  // Pairs the annotation marked in the list with the one the panel edits. The two must agree.
  const say = () => {
    const { list, activeEditAnnotation } = model();
    return [list.orderedAnnotations[list.activeAnnotationListIndex], activeEditAnnotation];
  };
  expect(say()).toEqual([other, other]);
  // Stepping back crosses from the second recording into the first, but the chart's dataset
  // remains that of the second.
  model().list.gotoPreviousAnnotation();
  expect([model().dataset, ...say()]).toEqual([second.dataset, first, first]);
});

test('a typed time outside the block changes nothing but the message', async () => {
  await start(2);
  model().addNextAnnotation();
  await recording().setSampling(false);
  const [annotation] = annotations().sorted;
  annotations().setActive(annotation);
  const state = new ViewState(model());
  state.setTime(0.5);
  expect([annotation!.secondsFromStartOfBlock, state.timeInputValidity.valid]).toEqual([0.5, true]);
  // The block is about 2 seconds long, so 60 is beyond its end. The annotation keeps 0.5, and the
  // pattern asks for some digit as the limit because the exact length may vary.
  state.setTime(60);
  expect(annotation!.secondsFromStartOfBlock).toBe(0.5);
  expect(state.timeInputValidity.message).toMatch(/^Start time must be less than \d/);
  state.onDeleteAnnotation();
  expect([listed(), state.annotation]).toEqual([[], undefined]);
});

test('the preview keeps the annotation in its middle, also when it has moved', async () => {
  await start(5);
  model().addNextAnnotation();
  await recording().setSampling(false);
  const [annotation] = annotations().sorted;
  annotation!.uaSetTickPos(makeTickPosition(0, 2000));
  annotations().setActive(annotation);
  const state = new ViewStateWithPreview(model());
  state.createPreview();
  const { main } = state.preview!;
  // The header's width is added so that 200 pixels remain for the plot, whose middle is then
  // converted back to a tick.
  state.preview!.resize(200 + main!.headerWidth, 200);
  const middle = () => Math.round(main!.scrollable!.clientPixToTickPos(main!.scrollable!.width / 2).offsetInBlock);
  expect(middle()).toBe(2000);
  annotation!.uaSetTickPos(makeTickPosition(0, 2500));
  // The preview follows the move when frames are shown, so each attempt shows some before looking
  // again.
  await vi.waitFor(() => {
    frames.show();
    expect(middle()).toBe(2500);
  });
  state.dispose();
  expect(state.preview).toBeUndefined();
});

test('the menu of the lanes makes one at a point, and removes what may be removed', () => {
  // A selection whose two ends are equal is a point and offers creation. Ticks 1 to 9 form a
  // range, which does not.
  const labels = (lastTick: number, canBeDeleted: boolean) =>
    getAnnotationServiceContextMenu(
      partialImpl<ChannelsMenuContext>({
        type: 'channels',
        channels: { dataset: recording().dataset },
        selectionUnderCursor: { leftTickPos: makeTickPosition(0, 1), rightTickPos: makeTickPosition(0, lastTick) },
        annotationUnderCursor: { canBeDeleted },
      }),
    ).map(({ label }) => label);
  expect(labels(1, true)).toEqual(['Create annotation', 'Remove annotation']);
  expect(labels(9, false)).toEqual([]);
});

test('rows are headers and the annotations below them', () => {
  // Each recording takes one header row plus its annotations, so the second starts at 1 + 2 = 3
  // and the third at 3 + 1 + 3 = 7. Row 5 belongs to the recording at 3, and 5 - 3 - 1 gives
  // annotation 1. A header row has no annotation index.
  const offsets = getRecordingOffsets([{ annotations: [1, 2] }, { annotations: [1, 2, 3] }, { annotations: [1] }]);
  expect(offsets).toEqual([0, 3, 7]);
  expect([0, 5, 7].map(row => Object.values(getAnnotationAndRecordingIndex(row, offsets)))).toEqual([
    [0, undefined],
    [1, 1],
    [2, undefined],
  ]);
  expect(getAnnotationAndRecordingIndex(0, [])).toEqual({ recordingIndex: undefined, annotationIndex: undefined });
});
