/**
 * Follows one key at a time through capturing listeners on the window. A keydown remembers Alt or
 * F10 if no other modifier is held and no dialog is open, and the matching keyup calls `focusBar`.
 * Another key, a pointer press, the wheel or a blur forgets it.
 */
export interface AccessKeyNeeds {
  /** While Alt is held, menus show their access letters. */
  showLetters(shown: boolean): void;
  focusBar(): void;
}

const interruptions = ['pointerdown', 'wheel', 'blur'];

/** Notices Alt or F10 pressed and released with nothing between. Returns what ends it. */
export function watchAccessKeys(target: Window, { showLetters, focusBar }: AccessKeyNeeds): () => void {
  let pressed: string | undefined;
  const down = (event: KeyboardEvent) => {
    if (event.repeat && event.key === pressed) return;
    const alone = !event.ctrlKey && !event.shiftKey && !event.metaKey && (event.key === 'Alt' || !event.altKey);
    const counts = alone && (event.key === 'Alt' || event.key === 'F10');
    pressed = counts && !target.document.querySelector('dialog[open]') ? event.key : undefined;
    if (pressed === 'Alt') showLetters(true);
  };
  const up = (event: KeyboardEvent) => {
    const released = pressed === event.key;
    pressed = undefined;
    // Before `focusBar`, which may show the letters again.
    if (event.key === 'Alt') showLetters(false);
    if (!released) return;
    event.preventDefault();
    focusBar();
  };
  // If the wheel turns while Alt is held, `pressed` is undefined when Alt comes up, so that keyup
  // neither focuses the bar nor is prevented.
  const interrupt = () => {
    if (pressed === 'Alt') showLetters(false);
    pressed = undefined;
  };
  target.addEventListener('keydown', down, true);
  target.addEventListener('keyup', up, true);
  for (const type of interruptions) target.addEventListener(type, interrupt, { capture: true, passive: true });
  return () => {
    target.removeEventListener('keydown', down, true);
    target.removeEventListener('keyup', up, true);
    for (const type of interruptions) target.removeEventListener(type, interrupt, true);
  };
}
