/**
 * Enter says that a field is finished, and Escape gives up what was typed: both give the keyboard back. The next keys may be
 * those of preset annotations, which mark what happens this moment, and would be text instead. In what lies open above the page
 * they answer that, and the keyboard stays. So it does in a field that keeps Enter to itself (`stopPropagation`): it refuses the
 * text, takes one entry after the other, or hears of the key as it comes up. One that does something else with Escape as that
 * comes up prevents its default as it goes down.
 */
import { giveUpTyping } from './typed-text';

const kNothingTyped = ['button', 'checkbox', 'color', 'file', 'radio', 'range'].map(type => `[type="${type}"]`).join();
const kLines = `input:not(${kNothingTyped}), [role="spinbutton"]`;
const kFields = `${kLines}, textarea`;

/** Call it before anything opens in the page. */
export function watchFinishedTyping(page: Document, isInLayer: (field: Element) => boolean): void {
  const press = (event: KeyboardEvent) => {
    const { activeElement: field } = page;
    // What the key has opened may have the keyboard by now, and keeps it.
    if (event.isComposing || !field || field !== event.target || isInLayer(field)) return;
    const isGivenUp = event.key === 'Escape' && !event.defaultPrevented && field.matches(kFields);
    const isFinished = event.key === 'Enter' && field.matches(kLines);
    if (isGivenUp) giveUpTyping();
    // What came of the key is drawn first.
    if (isGivenUp || isFinished) queueMicrotask(() => (field as HTMLElement).blur());
  };
  // Whoever else wants these keys has had them by then.
  page.defaultView?.addEventListener('keydown', press);
}
