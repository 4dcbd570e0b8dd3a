/**
 * What somebody sees is what he presses. The second half of a double click is meant for what the first half has pressed. By then
 * a menu may have closed, a popup opened or a list moved up, and something else lies under the pointer: that gets nothing of the
 * second half, neither press nor release nor click. Who clicks on means it, as to remove one row after the other, and so does
 * who presses at another place.
 */

/**
 * For buttons that mean something else the next time, as one that starts and stops: a double click is one click. It is so with
 * all buttons that say by `aria-expanded` that they open and close something.
 */
export const kOncePerGesture = { 'data-once-per-gesture': true };

const kMeansOneClick = '[data-once-per-gesture], button[aria-expanded]';

const kControls = [
  'a, button, input, label, li, select, textarea',
  ...['button', 'listitem', 'menuitem', 'menuitemcheckbox', 'menuitemradio', 'option', 'tab'].map(
    role => `[role="${role}"]`,
  ),
].join();

/** Beside a control, a press is one on the layer that it lies in. */
export function watchDoubleClicks(page: Document, layerOf: (target: Node) => unknown): void {
  let pressed: unknown;
  /** A disabled control hears of no press. The next one, when it has come to life, is its first. */
  let pressedInVain: Element | null = null;
  let isSwallowed = false;
  const swallow = (event: Event) => {
    event.stopImmediatePropagation();
    event.preventDefault();
  };
  const press = (event: MouseEvent) => {
    const target = event.target as Element;
    const underPointer = target.closest(kControls) ?? layerOf(target);
    const isFirst = event.detail <= 1 || underPointer === pressedInVain;
    const isOnSame = underPointer === pressed;
    isSwallowed = !isFirst && (isOnSame ? target.closest(kMeansOneClick) !== null : event.detail === 2);
    pressedInVain = null;
    if (isSwallowed) swallow(event);
    else pressed = underPointer;
  };
  const follow = (event: MouseEvent) => {
    // Keys and scripts click without a press, and count no clicks.
    const hasPress = event.detail > 0 || event.button === kSecondaryButton;
    if (isSwallowed && hasPress) swallow(event);
  };
  page.addEventListener(
    'pointerdown',
    ({ target }) => {
      const control = (target as Element).closest(kControls);
      if (control?.matches(':disabled')) pressedInVain = control;
    },
    true,
  );
  page.addEventListener('mousedown', press, true);
  for (const type of ['mouseup', 'click', 'auxclick', 'dblclick', 'contextmenu'] as const) {
    page.addEventListener(type, follow, true);
  }
}

const kSecondaryButton = 2;
