// @vitest-environment jsdom
import { act, cleanup, createEvent, fireEvent, screen, within } from '@testing-library/react';
import { startEngine, type TestEngine } from 'engine/testing/start-engine';
import { BlocksViewScrollbar } from 'libs/blocks-view/blocks-view-scrollbar';
import { renderInTheme } from 'libs/components/testing/render-in-theme';
import { openRecordedChart, type RecordedChart } from 'libs/varn-channels/interactivity/testing/recorded-chart';
import { TestFrames } from 'libs/varn-channels/testing/frames';
import { Profiler } from 'react';
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { handleKeyDown } from './chart-keyboard';
import { ChartPane } from './chart-pane';
import { kInitialDelay, kRepeatInterval } from './repeatable-navigation-button';

let engine: TestEngine;
let chart: RecordedChart;
/** How often a component of the pane was. */
let drawn: number;
beforeEach(async () => {
  // Replaces whatever the test before has left in the document.
  document.body.innerHTML = '<div id="portal"></div>';
  engine = startEngine();
  chart = await openRecordedChart(engine);
  new TestFrames();
  vi.stubGlobal(
    'ResizeObserver',
    class {
      /**
       * The pane makes an observer when it is mounted. This one never reports, so the lanes keep
       * the size that is measured once at the start.
       */
      observe() {}
      disconnect() {}
    },
  );
  // 300 pixels for the traces.
  vi.spyOn(Element.prototype, 'getBoundingClientRect').mockReturnValue(new DOMRect(0, 0, 430, 400));
  // There is nothing to draw with.
  chart.lanes.data = undefined;
  chart.lanes.events = undefined;
  const scrollbar = new BlocksViewScrollbar(chart.lanes.blocksView);
  // The first drawing counts too, so a test has to compare with a number that it took itself.
  drawn = 0;
  renderInTheme(
    <Profiler id="pane" onRender={() => drawn++}>
      <ChartPane lanes={chart.lanes} scrollable scrollbar={scrollbar} />
    </Profiler>,
  );
});
// The test of the held buttons leaves fake timers behind, so the real ones come back before
// anything is awaited. The components go before the engine whose chart they show.
afterEach(async () => {
  vi.useRealTimers();
  cleanup();
  await engine.stop();
  vi.restoreAllMocks();
  vi.unstubAllGlobals();
});

const left = () => chart.lanes.scrollable!.leftEdgeVirtualPixel;
/**
 * Ticks per pixel: a smaller number means closer in. The charts here start at 10.
 */
const zoom = () => chart.lanes.scrollable!.blockPixelMap.ticksPerPixel;
const lane = (index: number) => screen.getAllByTestId('Lane')[index]!;
/**
 * One digit for each lane, the number of its signals. Four lanes with one signal each give 1111.
 */
const signals = () => chart.channelDescriptors.all.map(({ signalIds }) => signalIds.length).join('');

it('shows each lane with its signal, and scales that a drag moves and stretches', () => {
  const names = screen.getAllByTestId('ui-test-signal').map(({ textContent }) => textContent);
  expect(names).toEqual(chart.dataset.signals.all.map(({ displayName }) => displayName));

  const scale = within(lane(1)).getByTitle(/^Scale:/);
  const move = vi.spyOn(chart.lanes.lanes[1]!.scale, 'scaleAndScrollYRange');
  const drag = (movementX: number, movementY: number) => {
    const surface = scale.firstElementChild!;
    fireEvent.mouseDown(surface);
    // The movements are defined on the event itself, so that the handler finds them whatever the
    // DOM of the test takes over from initial values.
    const event = createEvent.mouseMove(surface);
    fireEvent(
      surface,
      Object.defineProperties(event, { movementX: { value: movementX }, movementY: { value: movementY } }),
    );
    fireEvent.mouseUp(surface);
  };
  drag(0, 10);
  drag(1, 0); // a click
  drag(11, 0);
  drag(-11, 0);
  // Three calls for four drags, as a sideways movement of one pixel changes nothing. Up and down
  // gives an offset with the factor 1, sideways the offset 0 with a factor. The factors for right
  // and left are inverse, so that equal drags there and back restore the range.
  expect(move.mock.calls).toEqual([
    [10, 1],
    [0, 1.2],
    [0, 1 / 1.2],
  ]);
});

it('double clicks on a scale fit it to the data and bring the default back in turn', () => {
  const { scale } = chart.lanes.lanes[0]!;
  // One list for both spies, because the order between the two methods is what counts. As both are
  // mocked the scale never changes, so the turn cannot depend on its range.
  const done: string[] = [];
  vi.spyOn(scale, 'autoscale').mockImplementation(() => void done.push('autoscale'));
  vi.spyOn(scale, 'setDefault').mockImplementation(() => void done.push('default'));
  const surface = within(lane(0)).getByTitle(/^Scale:/).firstElementChild!.firstElementChild!;
  for (const _ of [1, 2, 3]) fireEvent.doubleClick(surface);
  expect(done).toEqual(['autoscale', 'default', 'autoscale']);
});

it('a double click on the line between two lanes marks its own place, whatever is selected elsewhere', () => {
  const { lanes, annotations } = chart;
  const layer = screen.getByTestId('interactive-lane-elements-container').firstElementChild!;
  // A selection elsewhere, at pixel 200 of the first lane. If the double click used it, the
  // annotation would stand at tick 2000; its own place is pixel 50, which at 10 ticks per pixel is
  // tick 500.
  lanes.selections.beginDrag(200, 10);
  lanes.selections.endDrag();
  // One pixel above the second lane, which is within the hit zone of the separator.
  const clientY = lanes.lanes[1]!.topPixel - 1;
  fireEvent.mouseDown(layer, { clientX: 50, clientY });
  fireEvent.mouseUp(layer, { clientX: 50, clientY });
  fireEvent.doubleClick(layer, { clientX: 50, clientY });
  // The annotation is made where the selection begins.
  expect([annotations.created, lanes.selection?.leftTickPos.offsetInBlock]).toEqual([1, 500]);
});

it.each([
  ['moved', false, '0211'],
  ['copied with Ctrl', true, '1211'],
])('a signal is %s to another lane', (_what, ctrlKey, after) => {
  const source = within(lane(0)).getByTestId('ui-test-signal');
  const dataTransfer = {};
  const begin = createEvent.dragStart(source, { dataTransfer });
  // Ctrl is given only here. The later events carry no key, so whether the signal is copied is
  // settled when the drag begins.
  fireEvent(source, Object.defineProperty(begin, 'ctrlKey', { value: ctrlKey }));
  // The layer above the lanes lets the drag through.
  const layer = screen.getByTestId('interactive-lane-elements-container').parentElement?.parentElement;
  expect(layer?.style.pointerEvents).toBe('none');
  // Over the lane that the signal comes from, no drop is offered.
  fireEvent.dragOver(lane(0), { dataTransfer });
  expect(document.body.textContent).not.toContain('signal to this channel');
  fireEvent.dragOver(lane(1), { dataTransfer });
  expect(document.body.textContent).toContain(
    `${ctrlKey ? 'Add' : 'Move'} the ${source.textContent} signal to this channel`,
  );
  fireEvent.drop(lane(1), { dataTransfer });
  // From 1111, a move empties the first lane and gives the second two signals, 0211. A copy leaves
  // the first as it was, 1211.
  expect(signals()).toBe(after);
});

it('a maximised lane has a button over its traces that restores the heights', () => {
  const heights = () => chart.lanes.lanes.map(({ height }) => height).join(' ');
  fireEvent.click(within(lane(2)).getByTitle('Maximize channel height'));
  // The maximised lane gets the full 400 pixels of the pane and the others keep theirs. The lanes
  // are then 700 pixels high together and have to be scrolled.
  expect(heights()).toBe('100 100 400 100');
  const buttons = screen.getAllByTitle('Restore channel heights');
  expect(buttons).toHaveLength(2);
  fireEvent.click(buttons[1]!);
  expect(heights()).toBe('100 100 100 100');
});

it('a low lane has its badges in one row, whatever its neighbours are', () => {
  const labels = (heights: number[]) => {
    act(() => chart.lanes.layoutInteractivity.setChannelHeights(heights));
    return [0, 1].map(index => within(lane(index)).getByTestId('ui-test-signal').textContent);
  };
  const [first, second] = chart.dataset.signals.all.map(({ displayName }) => displayName);
  // Both sets add up to the 400 pixels of the pane. At 37 pixels a lane shows no name, at 38 it
  // does, and the first lane keeps its name beside the lower neighbour.
  expect(labels([38, 37, 100, 225])).toEqual([first, '']);
  expect(labels([38, 38, 100, 224])).toEqual([first, second]);
});

it('the buttons step and zoom, and go on stepping while they are held', () => {
  // Before the press, so that the timer which the button starts is a fake one.
  vi.useFakeTimers();
  const step = screen.getByTitle('Step right');
  fireEvent.mouseDown(step);
  expect(left()).toBe(60);
  // Back to the start, so that the next 60 can only come from the repetition: one step after the
  // delay and one interval.
  chart.lanes.scrollable!.setLeftEdge(0);
  vi.advanceTimersByTime(kInitialDelay + kRepeatInterval);
  expect(left()).toBe(60);
  fireEvent.mouseLeave(step);
  // Long enough for further steps, which would move the edge beyond 60 if leaving the button did
  // not end them.
  vi.advanceTimersByTime(1000);
  expect(left()).toBe(60);
  fireEvent.click(screen.getByTitle('Zoom in'));
  expect(zoom()).toBeLessThan(10);
  fireEvent.click(screen.getByTitle('One tick per pixel'));
  expect(zoom()).toBe(1);
});

// With 300 pixels in view, 105 is the last place of the left edge, so the recording is 405 pixels
// long. Alt with ArrowLeft finds no block before the first, and Alt with Equal has no selection to
// zoom around.
it.each<[keys: string, from: number, to: number]>([
  ['ArrowRight', 0, 60],
  ['Shift ArrowRight', 0, 105],
  ['ArrowLeft', 10, 0],
  ['Control ArrowRight', 0, 105],
  ['Control ArrowLeft', 80, 0],
  ['Alt ArrowRight', 0, 105],
  ['Alt ArrowLeft', 0, 0],
  ['Alt Equal', 50, 50],
])('%s leads from %d to %d', (keys, from, to) => {
  const { blocksView, scrollable } = chart.lanes;
  scrollable!.setLeftEdge(from);
  const event = {
    code: keys.split(' ').at(-1)!,
    altKey: keys.includes('Alt'),
    ctrlKey: keys.includes('Control'),
    shiftKey: keys.includes('Shift'),
  };
  // True also in the rows where nothing moves: the key belongs to the chart and must not reach the
  // browser.
  expect(handleKeyDown(event, blocksView, undefined)).toBe(true);
  expect(left()).toBe(to);
});

it('zooms around the selection, and leaves other keys alone', () => {
  const { blocksView, selections } = chart.lanes;
  act(() => {
    selections.beginDrag(140, 50);
    selections.drag(180, 50);
    selections.endDrag();
  });
  const keys = { altKey: true, ctrlKey: false, shiftKey: false };
  handleKeyDown({ ...keys, code: 'Equal' }, blocksView, chart.lanes.selection);
  const middle =
    (blocksView.tickPosToClientPix(chart.lanes.selection!.leftTickPos) +
      blocksView.tickPosToClientPix(chart.lanes.selection!.rightTickPos)) /
    2;
  // The selection from 140 to 180 had its middle at 160. After the zoom it stands at 150, the
  // middle of the 300 pixels.
  expect([zoom() < 10, Math.round(middle)]).toEqual([true, 150]);
  expect(handleKeyDown({ ...keys, code: 'KeyA' }, blocksView, undefined)).toBe(false);
});

it('no component is drawn again while the view scrolls', () => {
  act(() => {
    chart.lanes.selections.beginDrag(40, 50);
    chart.lanes.selections.drag(120, 50);
    chart.lanes.selections.endDrag();
  });
  // Taken after the selection is made, since making it may draw components. The selection is there
  // so that the parts which show it are on the screen during the scrolls.
  const before = drawn;
  for (const edge of [10, 20, 30]) act(() => chart.lanes.scrollable?.setLeftEdge(edge));
  // The 30 proves that the scrolls took place, without which the 0 would say nothing.
  expect([left(), drawn - before]).toEqual([30, 0]);
});
