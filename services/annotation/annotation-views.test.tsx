// @vitest-environment jsdom
// What the user sees of annotations, over the real engine.
import { act, cleanup, fireEvent, screen, within } from '@testing-library/react';
import userEvent from '@testing-library/user-event';
import { startEngine, type TestEngine } from 'engine/testing/start-engine';
import { SignalSet } from 'libs/chart-dataset/signal-set';
import { makeTickPosition } from 'libs/chart-dataset/types';
import { fakeLayout } from 'libs/components/testing/fake-layout';
import { preparePageForPopups } from 'libs/components/testing/prepare-page-for-popups';
import { renderInTheme } from 'libs/components/testing/render-in-theme';
import { type AnnotatedChart, openAnnotatedChart } from 'libs/varn-annotations/testing/annotated-chart';
import { TestFrames } from 'libs/varn-channels/testing/frames';
import { getProject, setGlobalProjectInstance } from 'libs/varn-project/project-access';
import type { FullProject } from 'libs/varn-project/project-interfaces';
import { cast } from 'libs/varn-testing/partial-impl';
import { QuickAnnotationsWidget } from 'modules/sampling/sampling-control/quick-annotations-widget';
import { AnnotationPresetsModal } from 'services/annotation-presets/annotation-presets-modal';
import { AnnotationPresetsProjectModel } from 'services/annotation-presets/annotation-presets-project-model';
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { AnnotationProperties } from './annotation-properties';
import { ViewStateWithPreview } from './annotation-properties-state';
import { AnnotationsList } from './annotations-list';
import { AnnotationsListModel } from './annotations-list-model';

/**
 * Assigned anew before each test, so annotations made in one do not show up in the next. Helpers
 * and `access` objects read `chart` when they are called, not when they are defined.
 */
let engine: TestEngine;
let chart: AnnotatedChart;
let endLayout: () => void;
preparePageForPopups();
beforeEach(async () => {
  endLayout = fakeLayout();
  new TestFrames();
  engine = startEngine();
  chart = await openAnnotatedChart(engine);
});
// Components are unmounted first, while the layout and the engine they were rendered over still
// exist.
afterEach(async () => {
  cleanup();
  endLayout();
  await engine.stop();
  vi.unstubAllGlobals();
});

/**
 * Adds a mark in block 0, `offset` ticks from its start, for a signal set made from the whole
 * dataset and with colour index 3. It runs inside act so that mounted observers have rendered
 * again before the next line, and `void` keeps the callback from returning anything to act.
 */
function add(name: string, offset: number) {
  const { annotations, dataset } = chart;
  act(() => void annotations.uaCreateAtEnd(makeTickPosition(0, offset), SignalSet.create(dataset), name, 3));
  return annotations.mostRecentlyAddedAnnotation!;
}

it('the properties name, tag and remove the active annotation', async () => {
  const annotation = add('', 500);
  chart.annotations.setActive(annotation);
  const navigateToAnnotation = vi.fn();
  const access = {
    // A getter, so that the panel sees whichever annotation is active at that moment. With a plain
    // value the last check would fail, as the removed annotation would still be shown.
    get activeEditAnnotation() {
      return chart.annotations.active;
    },
    tagSuggestions: [],
    navigateToAnnotation,
  };
  renderInTheme(<AnnotationProperties model={{ state: new ViewStateWithPreview(access) }} />);
  const name = screen.getByLabelText('Annotation name');
  expect(document.activeElement).toBe(name); // just made
  await userEvent.type(name, 'Grip{Enter}');
  expect(document.activeElement).toBe(document.body); // the next keys may be those of presets
  await userEvent.type(screen.getByPlaceholderText('Add tags describing the annotation'), 'left{Enter}');
  // The select offers signals by their display name, while the annotation stores a channel id:
  // choosing the signal at index 1 must end as channelId '1'.
  const signals = screen.getByLabelText('Signals of the annotation') as HTMLSelectElement;
  await userEvent.selectOptions(signals, chart.dataset.signals.at(1)!.displayName);
  expect([annotation.name, annotation.tags, annotation.sys.channelId]).toEqual([
    'Grip',
    [{ name: 'left', type: 'GENERAL' }],
    '1',
  ]);
  fireEvent.click(screen.getByLabelText('go to annotation button'));
  expect(navigateToAnnotation).toHaveBeenCalledWith(annotation);
  fireEvent.click(screen.getByLabelText('remove annotation button'));
  // queryByLabelText answers null for a missing field where getByLabelText would throw, so the
  // absence can be compared along with the count.
  expect([chart.annotations.length, screen.queryByLabelText('Annotation name')]).toEqual([0, null]);
});

it('a time that is typed belongs to its annotation, also when another one becomes active meanwhile', async () => {
  // The offsets differ, so a time written to the wrong annotation shows up in either number.
  const [first, second] = [add('A', 500), add('B', 900)];
  chart.annotations.setActive(first);
  const access = {
    get activeEditAnnotation() {
      return chart.annotations.active;
    },
    tagSuggestions: [],
    navigateToAnnotation: () => {},
  };
  const state = new ViewStateWithPreview(access);
  renderInTheme(<AnnotationProperties model={{ state }} />);
  screen.getByLabelText('Time from the start of the block').focus();
  // No Enter follows: the change of the active annotation while the field has the focus is what
  // must commit the text. The 0.2 s go to the first annotation as 200 ticks, that is 1000 ticks to
  // the second, and the second stays at 900.
  await userEvent.keyboard('{End}{ArrowLeft}{ArrowLeft}2'); // 0.2 s
  act(() => chart.annotations.setActive(second));
  expect([first.tickPos.offsetInBlock, second.tickPos.offsetInBlock]).toEqual([200, 900]);

  // The second annotation is active now. 5 s lies beyond the limit of 2 s, so the state holds a
  // message. That message belongs to the annotation it was entered for, and turning to the first
  // one must clear it.
  act(() => state.setTime(5));
  expect(state.timeInputValidity.message).toBe('Start time must be less than 2 s');
  act(() => chart.annotations.setActive(first));
  expect(state.timeInputValidity.valid).toBe(true);
});

it('what a stimulus made cannot be removed, and the button says why', () => {
  const annotation = add('Pulse', 5);
  // The other fields of `sys` are kept by the spread, while `properties` is replaced as a whole.
  // The source 'stimulator' is what the title of the remove button is expected to explain, and the
  // metadata supplies the row for the amplitude.
  annotation.initSys({
    ...annotation.sys,
    properties: {
      tags: [],
      colorIndex: 1,
      source: 'stimulator',
      metadata: { stimulator: { Amplitude: { prefixedValue: 5, units: 'V' } } },
    },
  });
  // A plain value is enough here, as the active annotation does not change during the test.
  const access = { activeEditAnnotation: annotation, tagSuggestions: [], navigateToAnnotation: () => {} };
  renderInTheme(<AnnotationProperties model={{ state: new ViewStateWithPreview(access) }} />);
  expect(screen.getByLabelText('remove annotation button').title).toContain('This is a stimulator annotation');
  // textContent joins name and value without a gap, hence "Amplitude5". `\s+` also accepts a
  // non-breaking space before the unit.
  expect(screen.getByText('Amplitude').parentElement?.textContent).toMatch(/Amplitude5\s+V/);
});

it('the list shows each recording with its annotations, chooses one, and steps with the arrow keys', () => {
  // All three are added, in this order, but just the first is kept by name. The unnamed one is
  // listed as "Untitled annotation", which is how the rows are found below.
  const [grip] = [add('Grip', 500), add('', 900), add('Rest', 950)];
  const recordings = { allRecordings: [chart.recording] };
  const model = new AnnotationsListModel();
  // `project` is private in the model, so the cast writes it directly and passes by the check in
  // onLoad. Recordings and the time display are all that this list needs from a project.
  cast<{ project: unknown }>(model).project = { recordings, timeDisplayMode: 2 };
  const navigated = vi.fn();
  model.onNavigateToAnnotation = navigated;
  renderInTheme(<AnnotationsList model={model} />);
  // The tooltip spells out the word, while the visible header has just the number in brackets.
  expect(screen.getByTitle('Rat 1 (3 annotations)').textContent).toBe('Rat 1 (3)');
  fireEvent.click(screen.getByLabelText('Grip'));
  // The nested arrays read as one call with one argument: the click navigates once to Grip, and
  // also makes it active.
  expect([navigated.mock.calls, chart.annotations.active]).toEqual([[[grip]], grip]);
  // Steps from index 0 to 1, the unnamed annotation. fireEvent sends the key without focusing the
  // row, so the focus is still on the body, and the list must not take it from there.
  fireEvent.keyDown(screen.getByLabelText('Grip'), { key: 'ArrowDown' });
  expect(chart.annotations.active?.name).toBe('');
  // Who is in the list with the keyboard goes along with the active one, also from a button of a row.
  const row = (name: string) => screen.getByLabelText(name);
  expect(document.activeElement).toBe(document.body);
  // The focus is now inside the list, on a button of a row rather than on the row itself. From
  // here each step must carry it to the row that becomes active.
  within(row('Untitled annotation')).getByTitle('Remove annotation').focus();
  fireEvent.keyDown(document.activeElement!, { key: 'ArrowUp' });
  expect(document.activeElement).toBe(row('Grip'));
  fireEvent.keyDown(row('Grip'), { key: 'ArrowDown' });
  expect(document.activeElement).toBe(row('Untitled annotation'));
  // The removed row held the focus and was the active one. Grip takes over as active, and the
  // keyboard must land there instead of falling back to the body.
  fireEvent.click(within(screen.getByLabelText('Untitled annotation')).getByTitle('Remove annotation'));
  expect(screen.getByTitle('Rat 1 (2 annotations)')).toBeDefined();
  expect(document.activeElement, 'the one that is active now').toBe(row('Grip'));
});

it('a double click in the list begins to name the annotation, and one on a button of the row does not', async () => {
  add('', 500);
  const model = new AnnotationsListModel();
  cast<{ project: unknown }>(model).project = { recordings: { allRecordings: [chart.recording] }, timeDisplayMode: 2 };
  const access = {
    get activeEditAnnotation() {
      return chart.annotations.active;
    },
    tagSuggestions: [],
    navigateToAnnotation: () => {},
  };
  // Just Date is replaced, so the timers that user-event waits on still run. The clock is put a
  // minute ahead because a new annotation gets its name field focused by itself, which would hide
  // what the double click does.
  vi.useFakeTimers({ toFake: ['Date'], now: Date.now() + 60_000 }); // not just made
  renderInTheme(
    <>
      <AnnotationsList model={model} />
      <AnnotationProperties model={{ state: new ViewStateWithPreview(access) }} />
    </>,
  );
  const row = screen.getByLabelText('Untitled annotation');
  await userEvent.click(row);
  // The row is already active from the click before, so the properties are on show and the name
  // field could take the focus. A double click on the button must not make it do so.
  await userEvent.dblClick(within(row).getByTitle('Jump to annotation in recording'));
  expect(document.activeElement).not.toBe(screen.getByLabelText('Annotation name'));
  // The keys go to whatever has the focus, so the name can only arrive if the double click on the
  // row moved the focus into the name field.
  await userEvent.dblClick(row);
  await userEvent.keyboard('start of exercise{Enter}');
  expect(chart.annotations.active?.name).toBe('start of exercise');
  vi.useRealTimers();
});

// Goes through the whole life of a preset in one dialog, and checks the outcome in what the model
// writes as well as on the page.
it('presets are made, named and given keys in their dialog', async () => {
  const model = new AnnotationPresetsProjectModel();
  renderInTheme(<AnnotationPresetsModal model={model} />);
  fireEvent.click(screen.getByTitle('Add a new annotation preset'));
  const name = screen.getByLabelText('annotation name input');
  expect(document.activeElement).toBe(name);
  // Typing is appended to the default name "New Annotation", which gives "New AnnotationGrip"
  // below.
  await userEvent.type(name, 'Grip');
  fireEvent.click(screen.getByTitle('Click on input box to edit key combination'));
  const popup = await screen.findByText('Press the keys for this preset');
  // Sent to the popup, which collects the combination. It reaches the preset once "Set" is
  // clicked.
  fireEvent.keyDown(popup, { key: 'K', code: 'KeyK', ctrlKey: true, shiftKey: true });
  fireEvent.click(screen.getByText('Set'));
  // A click beside the rows ends the editing, and what was typed is kept.
  fireEvent.click(screen.getByLabelText('Presets').parentElement!);
  // Ctrl and Shift together are stored as modifierKey 6. toMatchObject leaves further fields of
  // the preset unchecked.
  expect(model.write().presetAnnotationsData).toMatchObject([
    { annotationName: 'New AnnotationGrip', presetKey: { keyCode: 'K', modifierKey: 6 }, signalName: 'All Signals' },
  ]);
  expect([...document.querySelectorAll('kbd')].map(({ textContent }) => textContent)).toEqual(['Ctrl', 'Shift', 'K']);
  // The edit was ended by the click beside the rows, so row 0 must become active again before the
  // preset is deleted.
  fireEvent.doubleClick(screen.getByLabelText('New AnnotationGrip'));
  expect(model.activeRow).toBe(0);
  fireEvent.click(screen.getByTitle('Delete preset'));
  expect(model.presetAnnotationsData).toEqual([]);
});

it('the widget of the sampling window adds what is typed, and sends what a preset has', async () => {
  // Stands in for the model's state. The spread below copies these values once, and
  // updateNextAnnotation writes to `next` alone, so the checks read `next` and not
  // `annotationsModel`.
  const next = { nextAnnotationName: '', nextAnnotationSignal: 'All Signals', nextAnnotationColorIndex: 4 };
  const updateNextAnnotation = vi.fn(change => Object.assign(next, change));
  const annotationsModel = {
    ...next,
    canAddNextAnnotation: () => true,
    canChooseSignal: () => true,
    updateNextAnnotation,
    addNextAnnotation: vi.fn(),
    addNextTimeLimitedAnnotation: vi.fn(),
  };
  const presets = new AnnotationPresetsProjectModel();
  const onEvent = vi.fn();
  // Read by getActiveRecording at each call, so assigning it later is how the test turns the chart
  // to another recording.
  let shown: object = chart.recording;
  const before = getProject() as FullProject;
  // Keeps what the opened project has and replaces just what the widget is to meet here. Each id
  // other than 'Annotations' gets the presets model.
  setGlobalProjectInstance({
    ...before,
    onEvent,
    getActiveRecording: () => shown,
    getProjectModelById: (id: string) => (id === 'Annotations' ? annotationsModel : presets),
  });
  // First without presets: no key has a meaning of its own yet, so the name field may take the
  // focus at once.
  renderInTheme(<QuickAnnotationsWidget />);
  expect(document.activeElement).toBe(screen.getByPlaceholderText('Annotation name'));
  cleanup();

  // The order matters: the row must exist, and the key state must be filled, before setPresetKeys
  // gives that key to row 0.
  presets.addNewPreset();
  presets.updateKeyState({ eventCode: 'A', eventKeyModifier: 4, isShortcutKey: false, isNoModifier: false });
  presets.setPresetKeys(0);
  renderInTheme(<QuickAnnotationsWidget />);
  expect(document.activeElement).toBe(document.body); // the next keys may be those of presets
  await userEvent.type(screen.getByPlaceholderText('Annotation name'), 'Grip{Enter}');
  expect([next.nextAnnotationName, annotationsModel.addNextAnnotation.mock.calls.length]).toEqual(['Grip', 1]);
  // Typed without a click in between. The result is "Rest" and not "GripRest", so Enter must keep
  // the field focused and let the next key begin a new name.
  await userEvent.keyboard('Rest{Enter}');
  expect([next.nextAnnotationName, annotationsModel.addNextAnnotation.mock.calls.length]).toEqual(['Rest', 2]);
  // F4 inside the field goes to the time-limited method, whose count is 1, and the text after it
  // again begins a new name.
  await userEvent.keyboard('{F4}Cough');
  expect([next.nextAnnotationName, annotationsModel.addNextTimeLimitedAnnotation.mock.calls.length]).toEqual([
    'Cough',
    1,
  ]);
  // The button of the preset sends the same data that its key stands for: key 'A' with modifier 4.
  // pressedAt comes from the clock, so just its type is checked.
  fireEvent.click(screen.getByTitle('Click to create annotation'));
  expect(onEvent).toHaveBeenCalledWith({
    type: 'ShortcutKeyEventButtonAction',
    data: {
      annotationName: 'New Annotation',
      color: 0,
      signalName: 'All Signals',
      tags: [],
      keyCode: 'A',
      modifierKey: 4,
      pressedAt: expect.any(Number),
    },
  });

  // The chart turns to another recording while a name is being typed.
  await userEvent.type(screen.getByPlaceholderText('Annotation name'), 'Li');
  // Swapped in the middle of "Light". The dataset is the same, so the two recordings differ by id
  // alone.
  shown = { id: 'Recordings/Night.vtxrec', dataset: chart.dataset };
  // The first Enter ends the name begun over the earlier recording, so it must carry that
  // recording's id. The second has no name begun elsewhere and passes undefined, which means the
  // recording in the chart.
  await userEvent.keyboard('ght{Enter}{Enter}');
  const [first, second] = annotationsModel.addNextAnnotation.mock.calls.slice(-2);
  expect([first![0].recordingId, second![0].recordingId]).toEqual([chart.recording.id, undefined]);
  // Choosing a colour counts as beginning an annotation too. It happens while the Night recording
  // is shown, so Enter still names that one after the chart has turned back.
  await userEvent.click(screen.getByLabelText('Open color selector'));
  await userEvent.click(screen.getAllByLabelText('Select color for signal')[0]!);
  shown = chart.recording;
  await userEvent.keyboard('{Enter}');
  expect(annotationsModel.addNextAnnotation.mock.lastCall![0].recordingId).toBe('Recordings/Night.vtxrec');
});
