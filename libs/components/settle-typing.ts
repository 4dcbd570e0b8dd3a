/**
 * What is typed is taken before anything else happens. A click sees to that, since it takes the focus. Whatever acts without one, such as
 * a command by key, calls this first. It tells the field only what leaving it would, so that each takes, refuses or gives up its text as
 * it always does; the focus stays.
 */
export function settleTyping(page: Window = window): void {
  const field = page.document.activeElement;
  if (!field?.matches('input, textarea, [role="spinbutton"]')) return;
  const { FocusEvent } = page as Window & typeof globalThis;
  field.dispatchEvent(new FocusEvent('focusout', { bubbles: true }));
}

/** Settles, and gives the keyboard back, so that the next keys are no more text. */
export function endTyping(page: Window = window): void {
  const field = page.document.activeElement as HTMLElement | null;
  if (field?.matches('input, textarea, [role="spinbutton"]')) field.blur();
}
