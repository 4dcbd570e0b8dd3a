import fs from 'node:fs';
import { WorkspaceProject } from 'app/projects/workspace-project';
import type { TestEngine } from 'engine/testing/start-engine';
import type { Signal } from 'libs/chart-dataset/signal';
import { SignalSet } from 'libs/chart-dataset/signal-set';
import { SubjectDescriptor } from 'libs/chart-dataset/subject-descriptor';
import { SubjectSet } from 'libs/chart-dataset/subject-set';
import { kChartViewExtensionId, type MenuItemTemplate, ServiceEvents } from 'libs/service-api/service-api-interfaces';
import { getServicesAccess } from 'libs/service-api/services';
import { TestFrames } from 'libs/varn-channels/testing/frames';
import { getDevices } from 'libs/varn-devices/devices';
import { findHardware, startEngineWithDevices } from 'libs/varn-devices/testing/find-hardware';
import { startOrStop } from 'libs/varn-recordings/active-recording';
import type { Recording } from 'libs/varn-recordings/recording';
import { resetNotificationsStore } from 'libs/varn-state/notifications-store';
import { AppStatus } from 'libs/varn-state/varn-state-interfaces';
import { reaction } from 'mobx';
import { ServiceImpl as DeviceRecordingService } from 'services/device-recording/device-recording-service';
import { OpenedProject } from 'services/device-recording/testing/opened-project';
import { openProjectWindow } from 'services/device-recording/testing/project-window';
import { openRecording } from 'services/export-import-recording/add-recordings';
import { getRecordingButtonInfo } from 'services/toggle-sampling-view-button/recording-button-info';
import { SamplingButtonVM } from 'services/toggle-sampling-view-button/sampling-button-vm';
import { getHost } from 'shell/host/current-host';
import { afterAll, afterEach, beforeAll, beforeEach, expect, test, vi } from 'vitest';
import { chartMenu } from './chart-menu';
import { ChartProjectModel } from './chart-project-model';
import { ChartViewImpl } from './chart-view-impl';
import { getChartViewAccess } from './models/chart-view-access';
import { kChartViewId } from './models/chart-view-interfaces';
import { getUsableChartView } from './opened-chart-views';

vi.mock('libs/varn-log/log', () => ({ log: () => '', logToFileAndConsole: () => {} }));

const events: ServiceEvents[] = [];
const mainWindow = openProjectWindow({
  models: [{ id: kChartViewId, modelFactory: () => new ChartProjectModel() }],
  onEvent: event => void events.push(event),
});
new TestFrames(); // nothing is drawn here
let engine: TestEngine;
beforeAll(async () => {
  engine = await startEngineWithDevices();
});
afterAll(() => engine.stop());

class Session extends OpenedProject {
  get chart() {
    return getChartViewAccess(this.project)!;
  }
  get shown(): string | undefined {
    return this.chart.chartView?.recording?.name;
  }
}

let nextProject = 1;
let session: Session;
let folder: string;
beforeEach(async () => {
  folder = `${getHost().facts.documents}/Chart ${nextProject++}`;
  session = await Session.open(mainWindow, folder, true);
});
afterEach(async () => {
  expect(mainWindow.getReports()).toEqual([]);
  await session.workspace.close();
});

async function sample(recording: Recording, seconds: number): Promise<void> {
  const started = recording.setSampling(true);
  await engine.clock.advance(0);
  await started;
  await engine.clock.advance(seconds);
  await recording.setSampling(false);
}

test('a new project shows its recording, and shows it again as it was when it is opened the next time', async () => {
  const { chart, opened, project } = session;
  const [recording] = opened;
  const { chartView } = chart;
  expect([session.shown, project.getActiveRecording()!.id]).toEqual([recording!.name, recording!.id]);
  const signals = recording!.dataset.signals.recorded.map(({ displayName }) => displayName);
  expect(chartView!.main.lanes.map(lane => lane.signals.map(({ displayName }) => displayName).join())).toEqual(signals);
  expect(chartView!.overview.lanes).toHaveLength(4);

  chartView!.main.resize(500, 400);
  await sample(recording!, 3);
  const { scrollable } = chartView!.main;
  expect(scrollable!.blockPixelMap.getWorldLengthInVirtualPixels()).toBe(300);
  scrollable!.zoomTo(2);
  scrollable!.setLeftEdge(700);
  chartView!.setSelectionAPI(0, 100, 0, 200, signals[1]!);
  chart.uaSetDisplayConfig('showRegions', false);
  await session.workspace.save();
  await session.workspace.close({ isSaved: true });

  session = await Session.open(mainWindow, folder);
  const again = session.chart.chartView!;
  expect(session.shown).toBe(recording!.name);
  again.main.resize(500, 400);
  const { leftEdgeVirtualPixel, blockPixelMap } = again.main.scrollable!;
  expect([leftEdgeVirtualPixel, blockPixelMap.ticksPerPixel]).toEqual([700, 2]);
  expect(again.main.selection!.channelsInSelection.map(({ id }) => id)).toEqual(['1']);
  expect(again.main.displayConfig).toEqual({
    showAnnotations: true,
    showRegions: false,
    annotationLabelState: 'vertical',
  });
});

/** As the drag of a separator leaves them. */
function setByHand(heights: readonly number[]): void {
  const { layoutInteractivity: layout, lanes } = session.chart.chartView!.main;
  layout.setChannelHeights(heights);
  layout.draggingChannel = lanes[0];
  layout.finishDrag();
}

test('lanes have their heights again when the removal of one is undone, unless they were changed since', async () => {
  const { history } = session;
  const { main, channelDescriptors } = session.chart.chartView!;
  main.resize(500, 1000);
  const getHeights = () => main.layoutInteractivity.channelHeights;
  const before = main.lanes.map((_, i) => (i === 1 ? 300 : 100));
  setByHand(before);
  await channelDescriptors.uaRemoveAt(channelDescriptors.all[1]!, 1);
  const without = getHeights();
  expect(without).not.toContain(100);
  for (let i = 0; i < 2; i++) {
    await history.undo();
    expect(getHeights()).toEqual(before);
    await history.redo();
    expect(getHeights()).toEqual(without);
  }
  const changed = without.with(0, 400);
  setByHand(changed);
  await history.undo();
  expect(main.lanes[0]!.height).toBeGreaterThan(200);
});

test('lanes that come and go leave the others as high as the user made them, also in the next session', async () => {
  const main = () => session.chart.chartView!.main;
  const getHeights = () => {
    main().resize(500, 750);
    return main().layoutInteractivity.channelHeights;
  };
  const before = [94, 94, 154, 82, 81, 82, 81, 82];
  main().resize(500, 750);
  setByHand(before);
  await session.chart.chartView!.channelDescriptors.uaSetNumberOfChannels(4);
  await session.history.undo();
  expect(getHeights()).toEqual(before);
  await session.workspace.save();
  await session.workspace.close({ isSaved: true });

  session = await Session.open(mainWindow, folder);
  expect(getHeights()).toEqual(before);
  for (let round = 0; round < 3; round++) {
    await session.chart.chartView!.channelDescriptors.uaAdd(3);
    expect(getHeights()).toHaveLength(9);
    await session.history.undo();
    expect(getHeights()).toEqual(before);
  }
  const { channelDescriptors } = session.chart.chartView!;
  const removeFirst = () => channelDescriptors.uaRemoveAt(channelDescriptors.all[0]!, 0);
  await removeFirst();
  expect(getHeights()[1]).toBe(Math.max(...getHeights()));

  // Another separator is dragged while one of the lanes is gone.
  setByHand(getHeights().with(5, 60).with(6, 120));
  await session.history.undo();
  const after = getHeights();
  expect(Math.abs(after[0]! - before[0]!), 'the lane that was gone').toBeLessThan(2);
  await removeFirst();
  await session.history.undo();
  expect(getHeights()).toEqual(after);
});

test('what is calculated on a selection outlives the program', async () => {
  session.project.setSelectionPropertiesCalc('Median');
  const { projectStorage } = session.workspace;
  await vi.waitFor(() => expect(JSON.stringify(projectStorage!.readSnapshot())).toContain('["Mean","Median"]'));
});

test('the chart goes from recording to recording as they come and leave', async () => {
  const { project, history, chart } = session;
  const [first] = session.opened;
  const copy = await project.createSessionFromRecordingAsync(first!, { name: 'Rat 2' });
  expect(copy.isOk && session.shown).toBe('Rat 2');
  const views = () => session.opened.map(recording => getUsableChartView(recording));
  expect(new Set(views().map(view => view!.channelDescriptors)).size).toBe(2);
  // Only the one that is shown hears of its recording.
  expect(session.opened.map(({ listeners }) => listeners.length)).toEqual([0, 1]);

  await project.uaSetRecordingName(project.recordings.recordingHolders[1]!, 'Rat 3');
  expect(chart.activeSubjectSet!.recordingId).toBe(session.opened[1]!.id);
  await project.uaDeleteSession(session.opened[1]!.id);
  expect(session.shown).toBe(first!.name);
  await history.undo();
  expect(session.shown).toBe('Rat 3');
  await project.uaDeleteSession(session.opened[1]!.id);
  await project.uaDeleteSession(first!.id);
  expect([chart.viewVisible, chart.canToggleViewVisible]).toEqual([false, false]);
  await history.undo();
  expect([session.shown, chart.canToggleViewVisible]).toEqual([first!.name, true]);
});

test.each([0, 1, 2])(
  'in place of recording %i of three, which is missing, the chart shows another one until its file is back',
  async missing => {
    const { project, workspace } = session;
    const [first] = session.opened;
    for (const name of ['Rat 2', 'Rat 3']) await project.createSessionFromRecordingAsync(first!, { name });
    const names = session.opened.map(({ name }) => name);
    const { id } = session.opened[missing]!;
    session.chart.uaNavigateToSubjectSet(new SubjectSet({ recordingId: id }));
    await workspace.save();
    await workspace.close({ isSaved: true });
    const file = `${folder}/${id}`;
    fs.renameSync(file, `${file}.away`);

    session = new Session(new WorkspaceProject(`${folder}/Study.vtxproj`, false));
    await session.workspace.init();
    expect(session.shown).toBe(names[missing === 0 ? 1 : missing - 1]);
    await openRecording(file, session.project);
    const notLoaded = expect.stringContaining('Recording not loaded');
    expect(mainWindow.getReports()).toEqual([notLoaded]);
    fs.renameSync(`${file}.away`, file);
    await openRecording(file, session.project);
    expect(session.shown).toBe(names[missing]);
    resetNotificationsStore();
  },
);

test('the chart goes where something is undone or done again, also while another recording samples', async () => {
  const { project, history, chart } = session;
  await project.createSessionFromRecordingAsync(session.opened[0]!, { name: 'Rat 2' });
  const [first, second] = session.opened as [Recording, Recording];
  const nameSignal = ({ dataset }: Recording, index: number, name: string) =>
    dataset.signals.recorded[index]!.uaSetSignalName(name);
  const show = ({ id }: Recording) => chart.uaNavigateToSubjectSet(new SubjectSet({ recordingId: id }));
  await nameSignal(second, 0, 'A');
  await nameSignal(second, 1, 'B');

  show(first);
  mainWindow.uiStore.showRecordingPropertiesInSidebar(first);
  const started = first.setSampling(true);
  await engine.clock.advance(0);
  await started;
  await engine.clock.advance(1);
  await history.undo();
  expect([session.shown, mainWindow.uiStore.idOfActiveProperties], 'nothing of the other recording').toEqual([
    'Rat 2',
    'Default',
  ]);
  await engine.clock.advance(1);
  await first.setSampling(false);
  expect(first.dataset.blockLengths).toEqual([2000]);
  show(first);
  await history.redo();
  expect(session.shown).toBe('Rat 2');

  await nameSignal(first, 0, 'C');
  show(first);
  const visited: unknown[] = [];
  const stop = reaction(
    () => session.shown,
    name => visited.push(name),
  );
  const last = history.currentPositionIndex;
  for (const index of [last - 2, last]) await history.doTo(index);
  expect(visited, 'each walk goes there once, at its end').toEqual(['Rat 2', first.name]);
  stop();

  show(second);
  chart.setViewVisible(false);
  await history.undo();
  expect(chart.viewVisible).toBe(false);
});

test('a recording that is being sampled leaves the chart only for what the user asks for', async () => {
  const { project, opened } = session;
  const [first] = opened as [Recording];
  const file = `${folder}/Mouse.qelcht`;
  fs.copyFileSync(`${folder}/${first.id}`, file);
  const started = first.setSampling(true);
  await engine.clock.advance(0);
  await started;
  await project.createSessionFromRecordingAsync(first, { name: 'Block', leavesUndone: true });
  await project.importFileAsync(file);
  expect([session.shown, session.opened.length]).toEqual([first.name, 3]);
  await project.createSessionFromActiveRecording();
  expect(session.shown).toBe('Recording 2');
  await first.setSampling(false);
});

test('who starts a recording just after he has asked for a new one starts that one', async () => {
  const [first] = session.opened as [Recording];
  const started: string[] = [];
  const start = () => startOrStop(first, ({ name }) => started.push(name));
  void session.project.createSession();
  await start();
  await start();
  expect(started).toEqual(['Recording 2', first.name]);
});

test.each([
  ['has pressed again', () => pressStart()],
  ['sees an error screen by then', async () => mainWindow.uiStore.onFatalError('Error', 'The drive is gone.')],
])('a start that waits for a new recording starts nothing when the user %s', async (_case, happen) => {
  const made = session.project.createSession();
  const started = pressStart();
  expect(getRecordingButtonInfo(new SamplingButtonVM(session.opened[0]!)).titleText).toBe('Stop recording');
  await happen();
  await Promise.all([made, started]);
  await engine.clock.advance(1);
  expect([session.opened.length, whatSamples()]).toEqual([2, []]);
  mainWindow.uiStore.setAppStatus(AppStatus.Ready);
});

/** The key that starts and stops, as the menu has it at that moment. */
async function pressStart(pressedAt = Date.now()): Promise<void> {
  const menu = new DeviceRecordingService('Device Recording').getMenu(session.project);
  const item = menu.flatMap(({ submenu = [] }) => submenu).find(({ accelerator }) => accelerator === 'Ctrl+Space');
  if (item?.enabled) await item.click?.(pressedAt);
}
const whatSamples = () => session.opened.filter(({ isSampling }) => isSampling).map(({ name }) => name);
const mayStart = (recording: Recording) => !getRecordingButtonInfo(new SamplingButtonVM(recording)).disabled;

test('who presses "Stop" again in front of a window that hangs starts nothing', async () => {
  await pressStart();
  await engine.clock.advance(1);
  expect(whatSamples()).toEqual(['Recording 1']);
  const whileItHangs = Date.now() - 1000;
  for (const pressedAt of [whileItHangs, whileItHangs + 500]) {
    await pressStart(pressedAt);
    await engine.clock.advance(1);
    expect(whatSamples()).toEqual([]);
  }
});

test('who stops, asks for a new recording and starts in one go records into the new one', async () => {
  const { project, opened } = session;
  const [first] = opened as [Recording];
  await pressStart();
  await engine.clock.advance(1);
  void pressStart();
  void project.createSessionFromActiveRecording();
  expect([first.isSampling, mayStart(first)], 'the engine has not answered yet').toEqual([true, true]);
  await pressStart();
  await engine.clock.advance(1);
  expect([whatSamples(), first.dataset.blockLengths.length]).toEqual([['Recording 2'], 1]);
  await pressStart();
});

test('who has forgotten to stop hears what uses the unit, and can start as soon as he has stopped that', async () => {
  const [first] = session.opened as [Recording];
  await pressStart();
  await engine.clock.advance(1);
  await session.project.createSessionFromActiveRecording();
  const second = session.opened[1] as Recording;
  await pressStart();
  await engine.clock.advance(1);
  expect([whatSamples(), mayStart(second)]).toEqual([['Recording 1'], false]);
  expect(second.sessionRecording.latestMessage).toContain('"Recording 1" is using the recording unit');

  void first.setSampling(false);
  expect([first.isSampling, mayStart(second)], 'the engine has not answered yet').toEqual([true, true]);
  await pressStart();
  await engine.clock.advance(1);
  expect([whatSamples(), second.sessionRecording.latestMessage]).toEqual([['Recording 2'], undefined]);
  await pressStart();
});

test('a chart that shows one subject stays there for steps that were done there, else it shows the whole recording', async () => {
  const { history, chart, opened } = session;
  const [{ id: recordingId, dataset }] = opened as [Recording];
  const [first, second] = dataset.signals.recorded as [Signal, Signal];
  const show = (name?: string) =>
    chart.uaNavigateToSubjectSet(
      new SubjectSet({ recordingId, subject: name ? new SubjectDescriptor(name) : undefined }),
    );
  const shown = () => chart.activeSubjectSet?.subject?.name;
  await dataset.subjects.uaSetMultiSubject(true);
  await first.uaSetSubject('Anna');
  await second.uaSetSubject('Bert');
  show('Anna');
  await first.uaSetSignalName('ECG of Anna');
  await first.uaSetSubject('Anne');
  const subjects = [shown()];
  for (const step of [history.undo, history.undo, history.redo, history.redo]) {
    await step();
    subjects.push(shown());
  }
  expect(subjects).toEqual(['anne', 'anna', 'anna', 'anna', 'anne']);
  show('Bert');
  await history.undo();
  expect(shown()).toBeUndefined();
});

test('a recording whose chart view cannot be read gets a new one', async () => {
  const [recording] = session.opened;
  const { chart } = session;
  chart.uaNavigateToSubjectSet();
  recording!.removeExtension(kChartViewExtensionId);
  recording!.addExtension(kChartViewExtensionId, { _typeId_: 'ChartViewImpl', version: 99 });
  chart.uaNavigateToSubjectSet(new SubjectSet({ recordingId: recording!.id }));
  expect([session.shown, chart.chartView!.main.lanes.length]).toEqual([recording!.name, 8]);
  // It follows the recording at once.
  expect(recording!.listeners).toHaveLength(1);
  expect(() => chart.openedViews.addToRecording(new ChartViewImpl(chart.activeSubjectSet!), recording!)).toThrow(
    'adding view that does not belong to recording',
  );
});

test('navigation brings another recording or another time into view', async () => {
  const { project, chart } = session;
  const [first] = session.opened;
  await sample(first!, 20);
  await project.createSessionFromRecordingAsync(first!, { name: 'Rat 2' });
  const dataset = first!.dataset;
  events.length = 0;
  const region = {
    dataset,
    signalSet: SignalSet.create(dataset),
    leftTickPos: { blockIndex: 0, offsetInBlock: 1000 },
    rightTickPos: { blockIndex: 0, offsetInBlock: 2000 },
  };
  chart.uaNavigateToRegion(region);
  expect([session.shown, events]).toEqual([first!.name, []]);

  const { main } = chart.chartView!;
  main.resize(1000, 400);
  main.scrollable!.zoomTo(2);
  const leftEdgeFor = (offsetInBlock: number) => {
    chart.zoomScrollToTickPos({ blockIndex: 0, offsetInBlock });
    return main.scrollable!.leftEdgeVirtualPixel;
  };
  expect([leftEdgeFor(4000), leftEdgeFor(0)]).toEqual([2000, 0]);

  const subjectSet = new SubjectSet({ recordingId: session.opened[1]!.id });
  chart.uaNavigateToSubjectSet(subjectSet);
  expect(session.shown).toBe('Rat 2');
  expect(events).toContain(ServiceEvents.kActiveChartViewChanged);
  chart.uaNavigateToSubjectSet();
  expect([chart.viewVisible, chart.activeSubjectSet]).toEqual([false, undefined]);
});

test('a subject that is chosen has the chart for itself, until the whole recording is shown again', () => {
  const { chart, opened } = session;
  const { id: recordingId, dataset } = opened[0]!;
  dataset.subjects.multiSubject = true;
  const { all } = dataset.signals;
  for (const [index, signal] of all.entries()) signal.setSubject(new SubjectDescriptor(index < 5 ? 'Rat A' : 'Rat B'));
  const { main, overview } = chart.chartView!;
  const shownLanes = () => [main, overview].map(({ lanes }) => lanes.length);
  main.resize(500, 1000);
  const heights = main.layoutInteractivity.channelHeights;
  chart.uaNavigateToSubjectSet(new SubjectSet({ recordingId, subject: all[0]!.subject }));
  expect(shownLanes()).toEqual([5, 4]);
  chart.uaNavigateToSubjectSet(new SubjectSet({ recordingId, subject: all[7]!.subject }));
  expect(main.lanes.map(({ subject }) => subject.name)).toEqual(Array(3).fill(all[7]!.subject!.name));
  expect(overview.lanes.length).toBe(4);
  chart.uaNavigateToSubjectSet(new SubjectSet({ recordingId }));
  expect(shownLanes()).toEqual([8, 4]);
  expect(main.layoutInteractivity.channelHeights).toEqual(heights);
});

test('who looks at a part of a recording still copies all of it, and gets back to the whole after a restart', async () => {
  const { project, opened } = session;
  const { id: recordingId, dataset } = opened[0]!;
  const channels = [dataset.signals.recorded[0]!.displayName];
  const main = () => session.chart.chartView!.main;
  const heights = () => {
    main().resize(500, 1000);
    return main().layoutInteractivity.channelHeights;
  };
  const all = heights();
  const show = (part: object) => session.chart.uaNavigateToSubjectSet(new SubjectSet({ recordingId, ...part }));
  show({ channels });
  expect(heights()).toEqual([1000]);
  await project.createSessionFromRecordingAsync(opened[0]!, { name: 'Rat 2' });
  expect([session.shown, heights()]).toEqual(['Rat 2', all]);
  show({ channels });
  await project.uaDeleteSession(recordingId);
  await session.history.undo();
  expect([session.shown, heights()]).toEqual([opened[0]!.name, all]);
  show({ channels });
  await session.workspace.save();
  await session.workspace.close({ isSaved: true });

  session = await Session.open(mainWindow, folder);
  expect(heights()).toEqual([1000]);
  show({});
  expect(heights()).toEqual(all);
  // The first look at it is one at a part.
  session.chart.uaNavigateToSubjectSet(new SubjectSet({ recordingId: session.opened[1]!.id, channels }));
  expect([session.shown, heights()]).toEqual(['Rat 2', [1000]]);
});

test('what has the chart for itself stays there under another name, and undo gives back what was shown', async () => {
  const { chart, history, opened } = session;
  const { id: recordingId, dataset } = opened[0]!;
  const [first, second] = dataset.signals.recorded as [Signal, Signal];
  await dataset.subjects.uaSetMultiSubject(true);
  await first.uaSetSubject('Ann');
  await second.uaSetSubject('Bea');
  const shown = () => chart.chartView!.main.lanes.flatMap(({ signals }) => signals);
  const isShowing = (...signals: Signal[]) => vi.waitFor(() => expect(shown()).toEqual(signals));

  chart.navigateToSubjectSet(new SubjectSet({ recordingId, subject: new SubjectDescriptor('Ann') }));
  await isShowing(first);
  await first.uaSetSubject('Anna');
  await isShowing(first);
  await first.uaSetSubject('Bea');
  await isShowing(first, second);
  await history.undo();
  await isShowing(first);

  chart.navigateToSubjectSet(new SubjectSet({ recordingId, channels: [second.displayName] }));
  await isShowing(second);
  await second.uaSetSignalName('Heart');
  await isShowing(second);
  await history.undo();
  await isShowing(second);
});

test('the menus follow what the chart shows', async () => {
  const { project, chart, opened } = session;
  const find = (items: readonly MenuItemTemplate[], label: string): MenuItemTemplate | undefined =>
    items.map(item => (item.label === label ? item : find(item.submenu ?? [], label))).find(Boolean);
  const states = (...labels: string[]) =>
    labels.map(label => {
      const { enabled, checked } = find(chartMenu(project), label)!;
      return checked ?? enabled;
    });
  const labels = ['Delete', '&Chart View', '&Autoscale All Channels', 'Recorded &Signal Settings...'];
  expect(states(...labels)).toEqual([true, true, true, true]);
  expect(states('&Start of Block', 'Start of &File', '&Time of Day').filter(Boolean)).toHaveLength(1);
  await find(chartMenu(project), '&Time of Day')!.click!();
  expect(states('&Start of Block', 'Start of &File', '&Time of Day')).toEqual([false, false, true]);

  const started = opened[0]!.setSampling(true);
  await engine.clock.advance(0);
  await started;
  expect(states('Delete')).toEqual([false]);
  await opened[0]!.setSampling(false);
  await find(chartMenu(project), '&Chart View')!.click!();
  expect([chart.viewVisible, ...states(...labels)]).toEqual([false, false, false, false, false]);
  expect(find(chartMenu(project), '&Chart View')!.enabled).toBe(true);
});

test('the view shows the tools of services by priority, those that can be shown', () => {
  const tool = (location: string, priority: number, canBeShown?: () => boolean) => ({
    targetViewTypes: [kChartViewId],
    location,
    priority,
    component: () => null,
    makeVM: () => ({}),
    ...(canBeShown && { canBeShown }),
  });
  const { services } = getServicesAccess();
  services.push({ name: 'a', viewPlugins: [tool('a3', 3), tool('hidden', 1, () => false), tool('a5', 5)] });
  services.push({
    name: 'b',
    viewPlugins: [tool('b1', 1), { ...tool('other', 1), targetViewTypes: [] }, tool('b3', 3)],
  });
  const chartView = session.chart.chartView!;
  chartView.refresh();
  expect(chartView.pluginViews.map(({ location }) => location)).toEqual(['b1', 'a3', 'b3', 'a5']);
  services.splice(-2);
});

test.each([[[0]], [[0, 1]]])(
  'a project opens with a recording that samples, the one that was shown if it does: %j',
  async places => {
    const { project } = session;
    expect((await project.createSessionFromRecordingAsync(session.opened[0]!, { name: 'Second' })).isOk).toBe(true);
    const { deviceManager } = session.opened[1]!;
    await findHardware(engine, getDevices()); // a page that was reloaded knows none
    await deviceManager.uaClearAllDevices();
    await deviceManager.uaAddDevices(
      deviceManager.unusedPhysicalDevices.filter(({ info }) => info.serial === 'Q4-0002'),
    );
    await session.workspace.save();
    expect(session.shown).toBe('Second');
    const started = places.map(place => session.opened[place]!.setSampling(true));
    await engine.clock.advance(0.1);
    await Promise.all(started);
    // The page dies, and leaves nothing behind but its recordings.
    session.die();
    engine.reloadPage();
    session = await Session.open(mainWindow, folder);
    const { opened, shown } = session;
    expect(opened.map(({ isSampling }) => isSampling)).toEqual([true, places.includes(1)]);
    expect(shown).toBe(opened[places.at(-1)!]!.name);
    for (const recording of opened) await recording.setSampling(false);
  },
);
