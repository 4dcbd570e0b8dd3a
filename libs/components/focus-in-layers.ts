/** How the keyboard focus moves within what lies open, and on to what takes its place. */
import { type RefObject, useLayoutEffect } from 'react';
import { tabbable } from 'tabbable';

/**
 * Tab goes round within the container while the focus is in it. Only the user's own keys count, and none that a field has used
 * already, as to take a suggestion.
 */
export function constrainTab(container: Element, event: KeyboardEvent): void {
  const { activeElement } = container.ownerDocument;
  if (
    event.key !== 'Tab' ||
    event.defaultPrevented ||
    !event.isTrusted ||
    !activeElement ||
    !container.contains(activeElement)
  )
    return;
  const stops = tabbable(container);
  const at = stops.indexOf(activeElement as HTMLElement);
  const next = event.shiftKey ? stops.at(at <= 0 ? -1 : at - 1) : stops[(at + 1) % stops.length];
  event.preventDefault();
  if (next) focusForTyping(next);
}

/** What is typed next takes the place of what a field holds, as after a step with Tab. */
export function focusForTyping(element: HTMLElement | SVGElement): void {
  element.focus();
  if (element.matches('input')) (element as HTMLInputElement).select();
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

/**
 * For buttons that cannot be pressed while their own command is under way: the browser takes the keyboard from what is disabled,
 * and the next press would be lost. Who works with the keyboard gets it back there, unless they have gone on meanwhile.
 */
export function useKeyboardWhileDisabled(button: RefObject<HTMLElement | null>, isDisabled = false): void {
  useLayoutEffect(() => {
    const element = button.current;
    if (!isDisabled || !element?.matches(':focus-visible')) return;
    const page = element.ownerDocument;
    const goOn = new AbortController();
    const press = (event: Event) => (event as KeyboardEvent).repeat || goOn.abort();
    for (const type of ['keydown', 'mousedown']) {
      page.addEventListener(type, press, { capture: true, signal: goOn.signal });
    }
    return () => {
      if (!goOn.signal.aborted && page.activeElement === page.body) element.focus({ preventScroll: true });
      goOn.abort();
    };
  }, [isDisabled]);
}

/** Later presses in it do not focus it: shortcuts of the page do not hear of keys that are pressed in something. */
function focusOnce(element: HTMLElement): void {
  element.tabIndex = -1;
  element.focus({ preventScroll: true });
  element.addEventListener('blur', () => element.removeAttribute('tabindex'), { once: true });
}
