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

/** The one that a press is meant for. */
export function findActingButton(press: MouseEvent): HTMLElement | undefined {
  const pressed = press.target as Element;
  if (!pressed.matches(kCovers)) {
    const control = pressed.closest('label')?.control ?? pressed;
    return control.closest<HTMLElement>(kActsAtPressButtons) ?? undefined;
  }
  const buttons = [...pressed.ownerDocument.querySelectorAll<HTMLElement>(kActsAtPressButtons)];
  const button = buttons.find(one => isSeenAt(one, press));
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
