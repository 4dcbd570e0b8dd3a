/**
 * Enter says that a field is finished, and Escape gives up what was typed: both give the keyboard back. The next keys may be
 * those of preset annotations, which mark what happens this moment, and would be text instead. In what lies open above the page
 * they answer that, and the keyboard stays. So it does in a field that keeps Enter to itself (`stopPropagation`): it refuses the
 * text, takes one entry after the other, or hears of the key as it comes up.
 */
import { giveUpTyping } from './typed-text';

const kNothingTyped = ['button', 'checkbox', 'color', 'file', 'radio', 'range'].map(type => `[type="${type}"]`).join();
const kLines = `input:not(${kNothingTyped}), [role="spinbutton"]`;
const kFields = `${kLines}, textarea`;

/** Call it before anything opens in the page. */
export function watchFinishedTyping(page: Document, isInLayer: (field: Element) => boolean): void {
  const findField = (): HTMLElement | undefined => {
    const { activeElement } = page;
    return activeElement?.matches(kFields) && !isInLayer(activeElement) ? (activeElement as HTMLElement) : undefined;
  };
  // What came of the key is drawn first.
  const leave = (field: HTMLElement) => queueMicrotask(() => field.blur());

  /** Where Escape went down, unless it closes something. */
  let givenUp: HTMLElement | undefined;
  const press = (event: KeyboardEvent) => {
    if (event.isComposing) return;
    const field = findField();
    givenUp = event.key === 'Escape' && !event.defaultPrevented ? field : undefined;
    if (event.key === 'Enter' && field?.matches(kLines)) leave(field);
  };
  // Some fields take the key themselves as it comes up.
  const release = (event: KeyboardEvent) => {
    const field = findField();
    if (event.key !== 'Escape' || event.defaultPrevented || !field || field !== givenUp) return;
    giveUpTyping();
    leave(field);
  };
  // Whoever else wants these keys has had them by then.
  page.defaultView?.addEventListener('keydown', press);
  page.defaultView?.addEventListener('keyup', release);
}
