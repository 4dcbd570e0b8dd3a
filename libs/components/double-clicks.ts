import { kActsAtPressButtons } from './acts-at-press';
import { watchPresses } from './presses';

/**
 * What somebody sees is what he presses. The second half of a double click is meant for what the first half has pressed. By then
 * a menu may have closed, a popup opened or a list moved up, and something else lies under the pointer: that gets nothing of the
 * second half, neither press nor release nor click. Who clicks on means it, as to remove one row after the other, and so does
 * who presses at another place.
 */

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
export const kControls = [
  'a, button, input, label, li, select, textarea',
  ...['button', 'listitem', 'menuitem', 'menuitemcheckbox', 'menuitemradio', 'option', 'tab'].map(
    role => `[role="${role}"]`,
  ),
].join();

/** Beside a control, a press is one on the layer that it lies in. */
export function watchDoubleClicks(page: Document, layerOf: (target: Node) => unknown): void {
  const pressable = (target: Element) => target.closest(kControls) ?? layerOf(target);
  let pressed: unknown;
  let pressedAt: MouseEvent | undefined;
  /** Who presses something else beside it has aimed at that. */
  const isStillThere = () => {
    const seen = pressedAt && page.elementFromPoint(pressedAt.clientX, pressedAt.clientY);
    return !!seen && pressable(seen) === pressed;
  };
  let isSwallowed = false;
  let presses = 0;
  /** The last one that did not meet a disabled control. */
  let lastHeard = 0;
  const swallow = (event: Event) => {
    event.stopImmediatePropagation();
    event.preventDefault();
  };
  const press = (event: MouseEvent, count: number) => {
    const target = event.target as Element;
    const underPointer = pressable(target);
    // What a disabled control got is no half of anything: the next press, when it has come to life, is its first.
    const isFirst = count <= 1 || lastHeard <= presses - count;
    const isOnSame = underPointer === pressed;
    const isSecond = count === 2;
    const isOne = isSecond ? kMeansOneClick : kMeansOneGesture;
    isSwallowed = !isFirst && (isOnSame ? target.closest(isOne) !== null : isSecond && !isStillThere());
    if (isSwallowed) swallow(event);
    if (isDisabled(target)) isSwallowed = true;
    else lastHeard = presses;
    if (isSwallowed) return;
    pressed = underPointer;
    pressedAt = event;
  };
  const follow = (event: MouseEvent) => {
    // Keys and scripts click without a press, and count no clicks.
    const hasPress = event.detail > 0 || event.button === kSecondaryButton;
    if (isSwallowed && hasPress) swallow(event);
  };
  const begin = ({ target, button }: PointerEvent) => {
    presses++;
    // The browser tells of no press of the mouse there, but of its click when the control comes to life before the release.
    isSwallowed = button === 0 && isDisabled(target as Element);
  };
  page.addEventListener('pointerdown', begin, true);
  watchPresses(page, press);
  for (const type of ['mousedown', 'mouseup', 'click', 'auxclick', 'dblclick', 'contextmenu'] as const) {
    page.addEventListener(type, follow, true);
  }
}

const isDisabled = (target: Element): boolean => target.closest(kControls)?.matches(':disabled') ?? false;

const kSecondaryButton = 2;
