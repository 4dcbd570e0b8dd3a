import { kControls } from './double-clicks';
import { isOfFinger, watchPresses } from './presses';

/**
 * Some buttons show only under the pointer, and a finger comes without one: it would press what nobody could see. What such a
 * button lies on gets the press instead, and the second one of a double tap. The button shows from then on, for the next one.
 */
export function watchUnseenButtons(page: Document): void {
  let unseen: ReadonlySet<Element> = new Set();
  const look = (press: MouseEvent, count: number) => {
    if (count > 1) return;
    const buttons = isOfFinger(press) ? [...page.querySelectorAll('button')] : [];
    unseen = new Set(buttons.filter(button => !button.checkVisibility({ opacityProperty: true })));
  };
  const passOn = (event: MouseEvent) => {
    const button = (event.target as Element).closest('button');
    if (!button || !unseen.has(button)) return;
    event.stopImmediatePropagation();
    const SameKind = event.constructor as typeof MouseEvent;
    const { parentElement } = button;
    (parentElement?.closest(kControls) ?? parentElement)?.dispatchEvent(new SameKind(event.type, event));
  };
  watchPresses(page, look);
  for (const type of ['pointerdown', 'pointerup', 'mousedown', 'mouseup', 'click', 'dblclick'] as const) {
    page.addEventListener(type, passOn, true);
  }
}
