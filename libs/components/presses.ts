/**
 * Tells of each press as it is made, and how many of them the hand has made at this place without a pause.
 *
 * Mouse events alone would not do: the browser sends them for a finger only once it has been lifted, and none at all when it slid
 * or another finger rested on the screen.
 */
export function watchPresses(page: Document, press: (event: MouseEvent, count: number) => void): void {
  let isFinger = false;
  let last: PointerEvent | undefined;
  let count = 0;
  const touch = (event: PointerEvent) => {
    isFinger = isOfFinger(event);
    if (!isFinger) return;
    count = last && isAtOnceAndBeside(event, last) ? count + 1 : 1;
    last = event;
    press(event, count);
  };
  page.addEventListener('pointerdown', touch, true);
  page.addEventListener('mousedown', event => isFinger || press(event, event.detail), true);
}

export const isOfFinger = (event: MouseEvent): boolean => 'pointerType' in event && event.pointerType === 'touch';

const kAtOnceMs = 500;
/** A finger comes down less exactly than the mouse. */
const kBesidePixels = 20;

const isAtOnceAndBeside = (press: PointerEvent, last: PointerEvent): boolean =>
  press.timeStamp - last.timeStamp < kAtOnceMs &&
  Math.hypot(press.clientX - last.clientX, press.clientY - last.clientY) < kBesidePixels;
