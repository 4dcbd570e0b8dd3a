// @vitest-environment jsdom
import { fireEvent } from '@testing-library/react';
import { expect, test } from 'vitest';
import { watchFingerDrags } from './finger-drags';

// Installed once for both cases; each new press of a finger resets what the watcher remembers.
watchFingerDrags(document);

test.each([
  ['that slides a little while it taps drags nothing', [10], []],
  [
    'that goes on drags from where it came down',
    [10, 20, 30],
    ['mousedown 0', 'mousemove 20', 'mousemove 30', 'mouseup 30'],
  ],
])('a finger %s', (_, places, expected) => {
  const lane = document.createElement('div');
  lane.setAttribute('data-dragged-by-fingers', '');
  document.body.replaceChildren(lane);
  const heard: string[] = [];
  // The watcher also sends `mouseover` and `click`, which are not recorded here.
  for (const type of ['mousedown', 'mousemove', 'mouseup'] as const) {
    lane.addEventListener(type, ({ clientX }) => heard.push(`${type} ${clientX}`));
  }
  const finger = { pointerType: 'touch', pointerId: 2, isPrimary: true };
  fireEvent.pointerDown(lane, { ...finger, clientX: 0 });
  for (const clientX of places) fireEvent.pointerMove(lane, { ...finger, clientX });
  // Carries no place of its own, so `mouseup 30` shows that the end of a drag takes the place of
  // the last move.
  fireEvent.pointerUp(lane, finger);
  expect(heard).toEqual(expected);
});
