/**
 * Buttons that stop a stimulus act as they go down, before the press does anything else. It takes the focus from a field, and what
 * is typed there, such as half a number, would be given until the stop comes. And a message may open over the window at any
 * moment: the press that closes it must not be lost on them.
 */
export const kActsAtPress = { 'data-acts-at-press': true };
const kButtons = '[data-acts-at-press]';

/** For each layer that takes the presses beside its content. Nothing beneath gets them but these buttons. */
export const kCoversPage = { 'data-covers-page': true };
const kCovers = '[data-covers-page]';

/** Call it before anything else that acts on a press listens. */
export function watchActsAtPress(page: Document): void {
  let hasActed = false;
  const press = (event: MouseEvent) => {
    const button = event.button === 0 ? buttonAt(event, page) : undefined;
    hasActed = button !== undefined;
    button?.click();
  };
  const follow = (event: MouseEvent) => {
    // Keys and scripts click without a press, and count no clicks.
    if (!hasActed || event.detail === 0) return;
    hasActed = false;
    event.stopImmediatePropagation();
    event.preventDefault();
  };
  page.addEventListener('mousedown', press, true);
  page.addEventListener('click', follow, true);
}

function buttonAt({ target, clientX, clientY }: MouseEvent, page: Document): HTMLElement | undefined {
  const pressed = target as Element;
  if (!pressed.matches(kCovers)) {
    const control = pressed.closest('label')?.control ?? pressed;
    return control.closest<HTMLElement>(kButtons) ?? undefined;
  }
  const buttons = [...page.querySelectorAll<HTMLElement>(kButtons)];
  if (buttons.length === 0) return undefined;
  // The browser finds nothing in what is inert, as all is that lies below a popover.
  const inert = [...page.querySelectorAll('[inert]')];
  for (const one of inert) one.removeAttribute('inert');
  const below = page.elementsFromPoint(clientX, clientY);
  for (const one of inert) one.setAttribute('inert', '');
  return buttons.find(one => below.includes(one));
}
