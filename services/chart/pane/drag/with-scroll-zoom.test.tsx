// @vitest-environment jsdom
import { createEvent, fireEvent, render, screen } from '@testing-library/react';
import { expect, test, vi } from 'vitest';
import { withScrollZoom } from './with-scroll-zoom';

type Move = [dx: number, dy: number];

/**
 * Plays one drag on a fresh surface and returns the calls between its start and its end. A move
 * before the press and another after the release surround the drag; as "start" must come first and
 * "end" last, neither may cause a call.
 */
function drag(orientation: 'horizontal' | 'vertical', moves: Move[]): string[] {
  const calls: string[] = [];
  const Surface = withScrollZoom(orientation)((props: { title: string }) => <p {...props}>surface</p>);
  const { unmount } = render(
    <Surface
      title="a strip"
      onVarnDragStart={() => calls.push('start')}
      onVarnDragEnd={() => calls.push('end')}
      onVarnDragScroll={movement => calls.push(`scroll ${movement}`)}
      onVarnDragZoom={movement => calls.push(`zoom ${movement}`)}
    />,
  );
  const surface = screen.getByTitle('a strip');
  const move = ([dx, dy]: Move) => {
    const event = createEvent.mouseMove(surface);
    fireEvent(surface, Object.defineProperties(event, { movementX: { value: dx }, movementY: { value: dy } }));
  };
  move([9, 9]);
  fireEvent.mouseDown(surface);
  moves.forEach(move);
  fireEvent.mouseUp(surface);
  move([9, 9]);
  unmount();
  expect([calls.shift(), calls.pop()]).toEqual(['start', 'end']);
  return calls;
}

// In "the mind may change" the 5 decides for scrolling at once. The first 8 brings the filtered y
// to 1.6, within the dead zone of 2, so it still scrolls, by 0; the second brings it to 2.88 and
// zooms. While the hand counts as still, moves are added up and not reported, hence 0 + 1 + 19 =
// 20 in one step.
test.each<[string, 'horizontal' | 'vertical', Move[], string[]]>([
  [
    'the first move decides',
    'horizontal',
    [
      [5, 1],
      [0, 3],
    ],
    ['scroll 5', 'scroll 0'],
  ],
  [
    'up and down zooms',
    'horizontal',
    [
      [0, -5],
      [3, -2],
    ],
    ['zoom -5', 'zoom -2'],
  ],
  [
    'the other way round',
    'vertical',
    [
      [0, 5],
      [0, -2],
    ],
    ['scroll -5', 'scroll 2'],
  ],
  ['sideways zooms then', 'vertical', [[5, 0]], ['zoom 5']],
  [
    'a hand that is still decides nothing',
    'horizontal',
    [
      [0, 0],
      [1, 3],
      [19, -3],
    ],
    ['scroll 20'],
  ],
  [
    'a jump is no movement',
    'horizontal',
    [
      [-400, 0],
      [0, 5],
    ],
    ['zoom 5'],
  ],
  [
    'the mind may change',
    'horizontal',
    [
      [5, 0],
      [0, 8],
      [0, 8],
      [0, 8],
    ],
    ['scroll 5', 'scroll 0', 'zoom 8', 'zoom 8'],
  ],
])('%s', (_, orientation, moves, calls) => {
  expect(drag(orientation, moves)).toEqual(calls);
});

test('the pointer is locked while dragging, and a refusal does no harm', async () => {
  // The rejection must be caught where the lock is asked for, and the moves must still arrive.
  const lock = vi.fn(() => Promise.reject(new Error('refused')));
  const unlock = vi.fn();
  Object.assign(HTMLElement.prototype, { requestPointerLock: lock });
  Object.assign(document, { exitPointerLock: unlock });
  expect(
    drag('horizontal', [
      [5, 0],
      [5, 0],
    ]),
  ).toEqual(['scroll 5', 'scroll 5']);
  // One lock at the press and one unlock at the release. Unmounting adds no second unlock, because
  // the release has already cleared the listeners that the cleanup looks for.
  expect([lock.mock.calls.length, unlock.mock.calls.length]).toEqual([1, 1]);
});
