import { watchPresses } from './presses';

/**
 * Buttons that stop a stimulus act as they go down, before the press does anything else. It takes the focus from a field, and what
 * is typed there, such as half a number, would be given until the stop comes. And a message may open over the window at any
 * moment: the press that closes it must not be lost on them.
 */
export const kActsAtPress = { 'data-acts-at-press': true };
export const kActsAtPressButtons = '[data-acts-at-press]';

/** For each layer that takes the presses beside its content. Nothing beneath gets them but these buttons. */
export const kCoversPage = { 'data-covers-page': true };
const kCovers = '[data-covers-page]';

/** Call it before anything else that acts on a press listens. */
export function watchActsAtPress(page: Document): void {
  /** Where the press was that has acted. */
  let actedAt: EventTarget | null = null;
  const press = (event: MouseEvent) => {
    const button = event.button === 0 ? buttonAt(event, page) : undefined;
    actedAt = button ? event.target : null;
    button?.click();
  };
  const follow = (event: MouseEvent) => {
    // Keys and scripts click without a press, and count no clicks.
    if (!actedAt || event.detail === 0) return;
    // Of a finger it comes when that is lifted: something else may lie there by now.
    if (event.type === 'mousedown' && event.target === actedAt) return;
    event.stopImmediatePropagation();
    event.preventDefault();
    if (event.type === 'click') actedAt = null;
  };
  watchPresses(page, press);
  page.addEventListener('mousedown', follow, true);
  page.addEventListener('click', follow, true);
}

function buttonAt(press: MouseEvent, page: Document): HTMLElement | undefined {
  const pressed = press.target as Element;
  if (!pressed.matches(kCovers)) {
    const control = pressed.closest('label')?.control ?? pressed;
    return control.closest<HTMLElement>(kActsAtPressButtons) ?? undefined;
  }
  const button = [...page.querySelectorAll<HTMLElement>(kActsAtPressButtons)].find(one => isSeenAt(one, press));
  return button && !isHidden(button, press) ? button : undefined;
}

const kClips = /hidden|clip|auto|scroll/;

/** The browser itself finds nothing in what is inert, as all is that lies below a popover or a dialog. */
function isSeenAt(element: Element, press: MouseEvent): boolean {
  const { left, right, top, bottom } = element.getBoundingClientRect();
  const { clientX: x, clientY: y } = press;
  if (x < left || x >= right || y < top || y >= bottom) return false;
  let around = element.parentElement;
  while (around && !kClips.test(getComputedStyle(around).overflow)) around = around.parentElement;
  return !around || isSeenAt(around, press);
}

/** Behind the content of a layer, which the press may be meant to close. */
function isHidden(button: Element, press: MouseEvent): boolean {
  const above = button.ownerDocument.querySelectorAll(`:is(#portal, #notification-portal) :not(${kCovers})`);
  return [...above].some(
    one =>
      !one.contains(button) &&
      !button.contains(one) &&
      getComputedStyle(one).pointerEvents !== 'none' &&
      isSeenAt(one, press),
  );
}
