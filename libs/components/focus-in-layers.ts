/** How the keyboard focus gets into what opens above the page, stays there, and comes back. */
import { type RefObject, useEffect, useLayoutEffect, useState } from 'react';
import { tabbable } from 'tabbable';
import { layersOf } from './layers';

/** Tab goes round within the container while the focus is in it. Only the user's own keys count. */
export function constrainTab(container: Element, event: KeyboardEvent): void {
  const { activeElement } = container.ownerDocument;
  if (event.key !== 'Tab' || !event.isTrusted || !activeElement || !container.contains(activeElement)) return;
  const stops = tabbable(container);
  const at = stops.indexOf(activeElement as HTMLElement);
  const next = event.shiftKey ? stops.at(at <= 0 ? -1 : at - 1) : stops[(at + 1) % stops.length];
  event.preventDefault();
  if (!next) return;
  next.focus();
  if (next.matches('input')) (next as HTMLInputElement).select();
}

/**
 * For a component that exists only while its box is open. `takes` moves the focus to the box unless its content has it.
 * In either case the element that had the focus before gets it back, when it would be lost with the box.
 */
export function useFocusOfBox(box: RefObject<HTMLElement | null>, takes: boolean, page: Document = document): void {
  const [former] = useState(() => page.activeElement);
  useLayoutEffect(() => {
    const element = box.current;
    if (takes && element && !element.contains(page.activeElement)) element.focus({ preventScroll: true });
  }, []);
  useEffect(() => {
    if (!takes) return;
    // A control that went away has left the focus to the page. Tab must not go on from there, behind the box.
    const bringBack = (event: KeyboardEvent) => {
      const element = box.current;
      if (event.key !== 'Tab' || !element || page.activeElement !== page.body) return;
      if (!layersOf(page).isTopmost(element)) return;
      element.focus({ preventScroll: true });
      constrainTab(element, event);
    };
    page.addEventListener('keydown', bringBack);
    return () => page.removeEventListener('keydown', bringBack);
  }, [takes]);
  useEffect(() => {
    const element = box.current;
    return () => {
      const active = page.activeElement;
      const isLost = !active || active === page.body || element?.contains(active);
      if (isLost && former?.isConnected) (former as HTMLElement).focus({ preventScroll: true });
    };
  }, []);
}

/**
 * For content that takes the place of other content, as in tabs. When that had the focus, the focus would be lost with it, and
 * the keyboard would start again from the top of the page: the new content gets it, unless a field of it has taken it. All that
 * follow each other in one place share `hadFocus`.
 */
export function usePassedOnFocus(content: RefObject<HTMLElement | null>, hadFocus: RefObject<boolean>): void {
  useLayoutEffect(() => {
    const element = content.current;
    if (!element) return;
    const page = element.ownerDocument;
    if (hadFocus.current && page.activeElement === page.body) focusOnce(element);
    hadFocus.current = false;
    return () => {
      hadFocus.current = element.contains(page.activeElement);
    };
  }, []);
}

/** Later presses in it do not focus it: shortcuts of the page do not hear of keys that are pressed in something. */
function focusOnce(element: HTMLElement): void {
  element.tabIndex = -1;
  element.focus({ preventScroll: true });
  element.addEventListener('blur', () => element.removeAttribute('tabindex'), { once: true });
}
