// @vitest-environment jsdom
import { cleanup, fireEvent, render } from '@testing-library/react';
import { useRef } from 'react';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { edgesOf, spanInSight } from './grid-window';
import { useAutoscrollOnDrag, useSelectionDrag } from './selection-drag';

const told: string[] = [];
const scrolled: [left: number | undefined, top: number | undefined][] = [];

function Cell() {
  const cell = useRef<HTMLButtonElement>(null);
  const autoscroll = useAutoscrollOnDrag(cell);
  const press = useSelectionDrag(
    () => {
      told.push('start');
      autoscroll.onDragStart();
    },
    () => {
      told.push('end');
      autoscroll.onDragEnd();
    },
  );
  return <button type="button" ref={cell} data-testid="cell" onMouseDown={press} />;
}

let press: (button: number) => void;
beforeEach(() => {
  vi.useFakeTimers();
  told.length = 0;
  scrolled.length = 0;
  const { getByTestId } = render(
    <div data-testid="table" style={{ overflowY: 'auto' }}>
      <Cell />
    </div>,
  );
  const table = getByTestId('table');
  table.getBoundingClientRect = () => new DOMRect(100, 100, 400, 400);
  table.scrollBy = ((by: ScrollToOptions) => void scrolled.push([by.left, by.top])) as typeof table.scrollBy;
  press = button => void fireEvent.mouseDown(getByTestId('cell'), { button });
});
afterEach(() => {
  fireEvent.mouseUp(window, { button: 0 });
  cleanup();
  vi.useRealTimers();
});

test('a drag with the first button ends wherever that is released', () => {
  press(2);
  expect(told).toEqual([]);
  press(0);
  fireEvent.mouseUp(window, { button: 2 });
  expect(told).toEqual(['start']);
  fireEvent.mouseUp(window, { button: 0 });
  fireEvent.mouseUp(window, { button: 0 });
  expect(told).toEqual(['start', 'end']);
});

test.each([
  { place: 'at the margin', x: 130, y: 300, by: [] },
  { place: 'one pixel into the margin', x: 129, y: 300, by: [[-0.5, 0]] },
  { place: 'beyond the right edge', x: 510, y: 300, by: [[20, 0]] },
  { place: 'near a corner', x: 490, y: 110, by: [[10, -10]] },
])('with the pointer $place the table scrolls by $by in a frame', ({ x, y, by }) => {
  press(0);
  vi.advanceTimersToNextFrame();
  expect(scrolled).toEqual([]);
  fireEvent.mouseMove(window, { clientX: x, clientY: y });
  vi.advanceTimersToNextFrame();
  expect(scrolled).toEqual(by);
  fireEvent.mouseUp(window, { button: 0 });
  vi.advanceTimersToNextFrame();
  expect(scrolled).toEqual(by);
});

test('the rows in sight have some more around them, and stay the same for small movements', () => {
  const edges = edgesOf(Array.from({ length: 1000 }, () => 24));
  const at = (offset: number) => spanInSight(edges, offset, 480, 10);
  expect([at(0), at(24 * 500), at(24 * 990)]).toEqual([
    { first: 0, last: 30 },
    { first: 490, last: 530 },
    { first: 980, last: 999 },
  ]);
  expect(at(24 * 501)).toEqual({ first: 490, last: 535 });
  expect(spanInSight(edgesOf([]), 0, 480, 10)).toEqual({ first: 0, last: -1 });
});
