// @vitest-environment jsdom
import { expect, it, vi } from 'vitest';
import { PointerAim } from './pointer-aim';

it('lets the pointer cross other items on its way to a submenu, unless it rests on one', () => {
  vi.useFakeTimers();
  const submenu = { left: 100, right: 200, top: 0, bottom: 120 } as DOMRect;
  const aim = new PointerAim();
  const highlighted: string[] = [];
  const move = (x: number, y: number, item: string) => aim.follow({ x, y }, submenu, () => highlighted.push(item));
  move(20, 10, 'owner');
  // A quarter of the way from x = 20 to the edge at 100, so the line arrives at y = 10 + 20 / 0.25
  // = 90, inside the submenu, and the highlight waits. The next move cancels it.
  move(40, 30, 'crossed');
  move(60, 50, 'also crossed');
  expect(highlighted).toEqual(['owner']);
  vi.runAllTimers();
  expect(highlighted).toEqual(['owner', 'also crossed']);
  // Going from x = 60 back to 58 leads away from the submenu, so this one counts at once.
  move(58, 80, 'meant');
  move(58, 80, 'moved under the resting pointer');
  expect(highlighted.slice(2)).toEqual(['meant']);
  vi.useRealTimers();
});
