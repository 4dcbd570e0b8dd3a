// @vitest-environment jsdom
import { cleanup, createEvent, fireEvent, screen } from '@testing-library/react';
import { startEngine, type TestEngine } from 'engine/testing/start-engine';
import { renderInTheme } from 'libs/components/testing/render-in-theme';
import { openRecordedChart, type RecordedChart } from 'libs/varn-channels/interactivity/testing/recorded-chart';
import { TestFrames } from 'libs/varn-channels/testing/frames';
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { InteractiveLanesElements } from './interactive-lanes-elements';

let engine: TestEngine;
let chart: RecordedChart;
let frames: TestFrames;
beforeEach(async () => {
  document.body.innerHTML = '<div id="portal"></div>';
  engine = startEngine();
  chart = await openRecordedChart(engine);
  frames = new TestFrames();
  vi.stubGlobal(
    'ResizeObserver',
    class {
      observe() {}
      disconnect() {}
    },
  );
  // The lanes begin at 10, 20 and are 300 x 400.
  vi.spyOn(Element.prototype, 'getBoundingClientRect').mockReturnValue(new DOMRect(10, 20, 300, 400));
  renderInTheme(<InteractiveLanesElements channels={chart.lanes} />);
});
afterEach(async () => {
  cleanup();
  await engine.stop();
  vi.restoreAllMocks();
  vi.unstubAllGlobals();
});

const area = () => screen.getByTestId('with-lanes-events');
const at = (x: number, y: number, more = {}) => ({ clientX: x + 10, clientY: y + 20, ...more });
const press = (x: number, y: number, more = {}) => {
  fireEvent.mouseOver(area());
  fireEvent.mouseDown(area(), at(x, y, more));
};
function moveWithinFrame(x: number, y: number, movementX = 1): void {
  const event = createEvent.mouseMove(area(), at(x, y));
  fireEvent(area(), Object.defineProperties(event, { movementX: { value: movementX }, movementY: { value: 0 } }));
}
function move(x: number, y: number, movementX = 1): void {
  moveWithinFrame(x, y, movementX);
  frames.show();
}
function release(x: number, y: number, more = {}): void {
  fireEvent.mouseUp(area(), at(x, y, more));
  fireEvent.click(area(), at(x, y, more));
}
const view = () => {
  const { leftEdgeVirtualPixel: left, blockPixelMap } = chart.lanes.scrollable!;
  return { left, ticksPerPixel: blockPixelMap.ticksPerPixel };
};
const selected = () => {
  const { selection } = chart.lanes;
  if (!selection) return undefined;
  const channels = selection.isAllChannels ? 'all' : selection.channelsInSelection.map(({ id }) => id).join('');
  return `${selection.leftTickPos.offsetInBlock} to ${selection.rightTickPos.offsetInBlock} in ${channels}`;
};

it('a drag selects time, Shift extends the selection, and the click that ends a drag counts for nothing', () => {
  press(50, 150);
  move(80, 150);
  release(80, 150);
  expect(selected()).toBe('500 to 800 in 1');
  press(120, 250, { shiftKey: true });
  release(120, 250, { shiftKey: true });
  expect(selected()).toBe('500 to 1200 in 0123');
  const click = vi.spyOn(chart.lanes, 'mouseClick');
  press(50, 150);
  move(60, 150);
  release(60, 150);
  expect(click).not.toHaveBeenCalled();
  press(60, 150);
  release(60, 150);
  expect(click).toHaveBeenCalledOnce();
});

it('a drag that is over within a frame selects as well, and a click right after a move still counts', () => {
  const show = vi.spyOn(frames, 'show').mockImplementation(() => {});
  press(50, 150);
  move(60, 150);
  move(80, 150);
  release(80, 150);
  expect(selected()).toBe('500 to 800 in 1');
  const click = vi.spyOn(chart.lanes, 'mouseClick');
  move(100, 150);
  press(100, 150);
  show.mockRestore();
  frames.show();
  release(100, 150);
  expect(click).toHaveBeenCalledOnce();
});

it.each([
  ['within a frame', moveWithinFrame, 70, '700 to 1200 in 1'],
  ['beyond the border', moveWithinFrame, -20, '0 to 1200 in 1'],
  ['beyond the border, a frame later', move, -20, '0 to 1200 in 1'],
])('a drag that is let go while it moves ends where the pointer is: %s', (_where, lastMove, x, expected) => {
  press(120, 150);
  move(90, 150);
  moveWithinFrame(80, 150);
  lastMove(x, 150);
  release(x, 150);
  expect(selected()).toBe(expected);
});

it('a drag held beyond the border scrolls with each frame until it comes back', () => {
  press(50, 150);
  move(310, 150);
  frames.show();
  const { left } = view();
  frames.show();
  expect([left > 0, view().left > left]).toEqual([true, true]);
  move(290, 150);
  const before = view();
  frames.show();
  frames.show();
  expect(view()).toEqual(before);
  release(290, 150);
  expect(selected()).toMatch(/^500 to /);
});

it('of several moves within a frame the last one counts', () => {
  fireEvent.mouseOver(area());
  fireEvent.mouseMove(area(), at(50, 150));
  move(80, 150);
  expect(chart.lanes.blocksView.cursorPosition).toEqual({ x: 80, y: 150 });
});

it('an annotation is pointed at only while the pointer is over the lanes', () => {
  const annotation = chart.annotations.add(500);
  const pointedAt = () => chart.lanes.annotations?.hoveredAnnotation;
  fireEvent.mouseOver(area());
  move(50, 150);
  expect(pointedAt()).toBe(annotation);
  fireEvent.mouseMove(area(), at(51, 150)); // its frame would come after the pointer has left
  fireEvent.mouseLeave(area());
  frames.show();
  expect(pointedAt()).toBeUndefined();
});

it('a press at a separator changes the height of the lane above it', () => {
  press(50, 104);
  expect(document.body.style.cursor).toBe('row-resize');
  move(50, 134);
  release(50, 134);
  expect([chart.lanes.lanes[0]?.height, document.body.style.cursor, selected()]).toEqual([130, 'default', undefined]);
});

it.each<[taken: string, x: number, y: number]>([
  ['an annotation beside its line', 54, 150],
  ['a separator', 50, 104],
])(
  'a click on %s selects its point and moves nothing, though the hand shakes and the view scrolls; a drag takes it along',
  (_, x, y) => {
    const { annotations, lanes } = chart;
    const annotation = annotations.add(500);
    annotations.setActive(annotation);
    const now = () => [lanes.lanes[0]?.height, ...annotation.moves];
    press(x, y);
    lanes.scrollable?.setLeftEdge(20);
    move(x + 3, y + 2);
    release(x + 3, y + 2);
    const tick = (x + 3 + 20) * 10;
    expect([...now(), selected(), annotations.active]).toEqual([100, `${tick} to ${tick} in 1`, annotation]);
    lanes.scrollable?.setLeftEdge(0);
    press(x, y);
    move(x + 20, y + 20);
    move(x + 2, y + 1);
    release(x + 2, y + 1);
    expect(now()).toEqual(y === 104 ? [101] : [100, '0:520']);
    expect(selected(), 'a drag leaves the selection').toBe(`${tick} to ${tick} in 1`);
  },
);

it('with Ctrl a drag moves the view, and the secondary button does nothing', () => {
  press(50, 150, { ctrlKey: true, shiftKey: true });
  move(60, 150, 10);
  expect([view().left, chart.lanes.scrollable?.userDragging, selected()]).toEqual([10, true, undefined]);
  release(60, 150);
  expect(chart.lanes.scrollable?.userDragging).toBe(false);
  press(50, 150, { button: 2 });
  move(80, 150);
  expect(selected()).toBeUndefined();
});

it('a component that goes away ends the drag', () => {
  const end = vi.spyOn(chart.lanes, 'endDrag');
  press(50, 150);
  cleanup();
  expect(end).toHaveBeenCalledOnce();
});

it.each<[what: string, wheel: WheelEventInit, left: number, zoom: number]>([
  ['zooms about the pointer', { deltaY: -100, deltaX: 3 }, 13, 10 / 1.125],
  ['scrolls with Shift', { deltaY: 20, shiftKey: true }, 20, 10],
  ['scrolls when it is turned sideways', { deltaX: 40, deltaY: 3 }, 40, 10],
  ['leaves the view alone with Ctrl', { deltaY: 20, ctrlKey: true }, 0, 10],
])('the wheel %s', (_what, wheel, left, ticksPerPixel) => {
  const event = createEvent.wheel(area(), at(100, 150, wheel));
  fireEvent(area(), event);
  expect(event.defaultPrevented).toBe(true);
  expect(view().ticksPerPixel).toBeCloseTo(ticksPerPixel);
  expect(view().left).toBeCloseTo(left, 0);
});

it('a click with Alt tells of the signals of a lane, and the menu offers what can be done there', async () => {
  fireEvent.mouseOver(area());
  fireEvent.click(area(), at(50, 150, { altKey: true }));
  expect(chart.lanes.signalsPanelChannelIndex).toBe(1);
  fireEvent.contextMenu(area(), at(50, 150));
  expect(await screen.findByText('Maximize channel height')).toBeTruthy();
  expect(selected()).toBe('500 to 500 in 1');
});
