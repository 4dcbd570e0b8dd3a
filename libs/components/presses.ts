/**
 * What somebody sees is what he presses. Who gets a press is settled as the hand comes down. Of the rest of it, up to the click, the
 * browser asks each time anew what lies under the hand: by then a menu may have closed, a list moved up, or a button come up that
 * shows only under the pointer. As long as what was pressed is there, all of it goes there, or to nobody.
 *
 * The second half of a double click is meant for what the first half has pressed. Another thing gets nothing of it, unless it was
 * aimed at beside the first, which is still there then. Who clicks on means it, as to remove one row after the other.
 */
import { isStill } from 'libs/varn-dom/still-hand';
import { findActingButton, kActsAtPressButtons } from './acts-at-press';

/**
 * For buttons that mean something else the next time, as one that starts and stops, and for those that make something, of which
 * nobody wants two at once: a double click is one click. It is so with all buttons that say by `aria-expanded` that they open and
 * close something.
 */
export const kOncePerGesture = { 'data-once-per-gesture': true };

const kMeansOneClick = '[data-once-per-gesture], button[aria-expanded]';
/** However often it is pressed without a pause. Who goes on pressing what stops a stimulus does not want to wait. */
const kMeansOneGesture = `:is(${kMeansOneClick}):not(${kActsAtPressButtons})`;

/** What can be pressed. */
const kControls = [
  'a, button, input, label, li, select, textarea',
  ...['button', 'listitem', 'menuitem', 'menuitemcheckbox', 'menuitemradio', 'option', 'tab'].map(
    role => `[role="${role}"]`,
  ),
].join();

interface Press {
  /** As the hand came down. */
  readonly event: MouseEvent;
  /** What could be seen there. */
  readonly target: Element;
  /** To which that belongs: the layer, beside controls. None when nobody gets the press. */
  readonly control?: unknown;
  /** How many the hand has made here without a pause, with this one. */
  readonly count: number;
  hasClicked?: boolean;
}

/** Call it before anything else that acts on a press listens. */
export function watchPresses(page: Document, layerOf: (target: Node) => unknown): void {
  /** The latest ones. */
  let presses: readonly Press[] = [];
  /** The one that the browser tells of. */
  let press: Press | undefined;

  const controlOf = (target: Element): unknown => target.closest(kControls) ?? layerOf(target) ?? page;
  const isStillThere = ({ event, control }: Press) => {
    const seen = page.elementFromPoint(event.clientX, event.clientY);
    return !!seen && controlOf(seen) === control;
  };
  const isOtherHalf = (first: Press, target: Element, isSecond: boolean) =>
    first.control === controlOf(target)
      ? target.closest(isSecond ? kMeansOneClick : kMeansOneGesture) !== null
      : isSecond && !isStillThere(first);

  const settle = (event: MouseEvent, count: number) => {
    const former = count > 1 ? presses.slice(1 - count) : [];
    // What a disabled control got is no half of anything: the next press, when it has come to life, is its first.
    const first = former.findLast(({ control }) => control);
    const target = first?.event.target === event.target ? first.target : seenAt(event);
    const isHeard = !isDisabled(target) && !(first && isOtherHalf(first, target, former.length === 1));
    press = { event, target, control: isHeard && controlOf(target), count };
    presses = [...(count > 1 ? presses : presses.slice(-kRemembered)), press];
    const button = isHeard && event.button === 0 && findActingButton(event);
    press.hasClicked = !!button;
    if (button) button.click();
  };

  const begin = (event: PointerEvent) => {
    press = undefined;
    // Of a finger the mouse's events come once it has been lifted, and none at all when it slid or another one rests on the
    // screen. On a disabled control there is a click alone, if it comes to life before the release.
    const isSettled = isOfFinger(event) || (event.button === 0 && isDisabled(event.target as Element));
    const last = presses.at(-1);
    if (isSettled) settle(event, last && isAtOnceAndBeside(event, last.event) ? last.count + 1 : 1);
  };

  const goOn = (event: MouseEvent) => {
    if (event.type === 'mousedown') {
      // A busy page hears of the next fingers before it hears what came of the first.
      if (press && isOfFinger(press.event)) press = presses.findLast(one => one.event.timeStamp <= event.timeStamp);
      else settle(event, event.detail);
    }
    // Keys and scripts click without a press, and count no clicks.
    if (!press || (event.detail === 0 && event.button !== kSecondaryButton)) return;
    const { target, control } = press;
    const here = event.target as Element;
    if (!control || (press.hasClicked && event.type === 'click')) return stop(event);
    // A label clicks its control by itself.
    if (here === target || here === target.closest('label')?.control) return;
    const isOther = isOfFinger(press.event) && controlOf(here) !== control;
    const isMeant = target.isConnected && (target.contains(here) ? isOther : hasMoved(press, event));
    if (isMeant) passOn(event, press);
    else if (isOther) stop(event);
  };

  page.addEventListener('pointerdown', begin, true);
  for (const type of ['mousedown', 'mouseup', 'click', 'auxclick', 'dblclick', 'contextmenu'] as const) {
    page.addEventListener(type, goOn, true);
  }
}

function stop(event: Event): void {
  event.stopImmediatePropagation();
  event.preventDefault();
}

function passOn(event: MouseEvent, press: Press): void {
  event.stopImmediatePropagation();
  // The press still takes the focus from a field.
  if (event.type !== 'mousedown') event.preventDefault();
  send(event.type, event, press);
  if (event.type !== 'mouseup' || event.button !== 0 || press.hasClicked) return;
  // The browser has no click for what was taken out of the page and put in at its new place.
  send('click', event, press);
  press.hasClicked = true;
}

function send(type: string, event: MouseEvent, { target }: Press): void {
  const SameKind = event.constructor as typeof MouseEvent;
  const sent = new SameKind(type, event);
  // It was pressed when it was, and not when it is passed on.
  Object.defineProperty(sent, 'timeStamp', { value: event.timeStamp });
  target.dispatchEvent(sent);
}

/**
 * From under a still hand. A press ends the typing elsewhere, and forms and lists may change their places with what was typed, or by
 * a command that was waiting.
 */
function hasMoved({ event, target }: Press, { clientX: x, clientY: y }: MouseEvent): boolean {
  const { left, right, top, bottom } = target.getBoundingClientRect();
  return (x < left || x > right || y < top || y > bottom) && isStill(x - event.clientX, y - event.clientY);
}

/** A finger comes without a pointer, under which some buttons show. What such a button lies on gets the press. */
function seenAt(press: MouseEvent): Element {
  const target = press.target as Element;
  const button = isOfFinger(press) ? target.closest('button') : undefined;
  if (!button?.parentElement || button.checkVisibility({ opacityProperty: true })) return target;
  return button.parentElement.closest(kControls) ?? button.parentElement;
}

const isDisabled = (target: Element): boolean => target.closest(kControls)?.matches(':disabled') ?? false;

export const isOfFinger = (event: MouseEvent): boolean => 'pointerType' in event && event.pointerType === 'touch';

const kSecondaryButton = 2;
/** Those whose events may still come from a busy page. */
const kRemembered = 9;
const kAtOnceMs = 500;
/** A finger comes down less exactly than the mouse. */
const kBesidePixels = 20;

const isAtOnceAndBeside = (press: MouseEvent, last: MouseEvent): boolean =>
  press.timeStamp - last.timeStamp < kAtOnceMs &&
  Math.hypot(press.clientX - last.clientX, press.clientY - last.clientY) < kBesidePixels;
