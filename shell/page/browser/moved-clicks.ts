import { isStill } from 'libs/varn-dom/still-hand';

/**
 * What is pressed gets the click, also when it has moved from under the pointer by the release. A press ends the typing
 * elsewhere, and forms and lists may change their places with what was typed.
 */
export function installMovedClicks(view: Window): void {
  let press: { element: Element; x: number; y: number; before: DOMRect } | undefined;
  let sendClick: (() => void) | undefined;
  const onPress = ({ target, button, clientX: x, clientY: y }: PointerEvent) => {
    sendClick?.(); // a busy page gets the next press before the task that would send it
    const element = button === 0 && target && 'getBoundingClientRect' in target ? (target as Element) : undefined;
    press = element && { element, x, y, before: element.getBoundingClientRect() };
  };
  const onRelease = (release: MouseEvent) => {
    if (!press || release.button !== 0) return;
    const { element, x, y, before } = press;
    press = undefined;
    const now = element.getBoundingClientRect();
    const hasMoved = before.x !== now.x || before.y !== now.y;
    const { bubbles, cancelable, composed, detail, clientX, clientY, ctrlKey, shiftKey, altKey, metaKey } = release;
    if (!hasMoved || !isStill(clientX - x, clientY - y)) return;
    if (!element.isConnected || element.contains(release.target as Node)) return;
    const keys = { ctrlKey, shiftKey, altKey, metaKey };
    const options = { bubbles, cancelable, composed, detail, clientX, clientY, ...keys };
    sendClick = () => {
      sendClick = undefined;
      element.dispatchEvent(new MouseEvent('click', options));
    };
    // The browser has no click for what was taken out of the page and put in at its new place.
    setTimeout(() => sendClick?.());
  };
  const onClick = (click: MouseEvent) => {
    if (!sendClick) return;
    click.stopImmediatePropagation();
    click.preventDefault();
    sendClick();
  };
  view.addEventListener('pointerdown', onPress, true);
  view.addEventListener('mouseup', onRelease, true);
  view.addEventListener('click', onClick, true);
}
