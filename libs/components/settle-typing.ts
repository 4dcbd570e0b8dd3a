/**
 * What is typed is taken before anything else happens. A click sees to that, since it takes the focus. Whatever acts without
 * one, such as a command by key, or before the focus moves, as the press that closes a popup, calls this first. It tells the
 * field only what leaving it would, so that each takes, refuses or gives up its text as it always does; the focus stays.
 */
export function settleTyping(page: Document | undefined = globalThis.document): void {
  const field = findField(page);
  const { FocusEvent = globalThis.FocusEvent } = field?.ownerDocument.defaultView ?? {};
  field?.dispatchEvent(new FocusEvent('focusout', { bubbles: true }));
}

/** Settles, and gives the keyboard back, so that the next keys are no more text. */
export const endTyping = (page: Document): void => findField(page)?.blur();

/** The one that has the keyboard. Models also work without a page. */
function findField(page: Document | undefined): HTMLElement | undefined {
  const element = page?.activeElement;
  return element?.matches('input, textarea, [role="spinbutton"]') ? (element as HTMLElement) : undefined;
}
