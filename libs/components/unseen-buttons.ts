import { kControls } from './double-clicks';
import { isOfFinger } from './presses';

/**
 * Some buttons show only under the pointer, and a finger comes without one: it would press what nobody could see. What such a
 * button lies on gets the press instead. The button shows from then on, for the next one.
 */
export function watchUnseenButtons(page: Document): void {
  let unseen: ReadonlySet<Element> = new Set();
  const look = (press: PointerEvent) => {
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
  page.addEventListener('pointerdown', look, true);
  for (const type of ['pointerdown', 'pointerup', 'mousedown', 'mouseup', 'click', 'dblclick'] as const) {
    page.addEventListener(type, passOn, true);
  }
}
