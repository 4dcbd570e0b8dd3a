import { isStill } from 'libs/varn-dom/still-hand';

/**
 * What is pressed gets the click, also when it has moved from under the pointer by the release. A press ends the typing
 * elsewhere, and forms and lists may change their places with what was typed.
 */
export function installMovedClicks(view: Window): void {
  let redirect: ((event: MouseEvent) => void) | undefined;
  const forget = () => {
    if (redirect) view.removeEventListener('click', redirect, true);
    redirect = undefined;
  };
  view.addEventListener(
    'pointerdown',
    pressed => {
      forget();
      const { target, button, clientX: x, clientY: y } = pressed;
      if (button !== 0 || !target || !('getBoundingClientRect' in target)) return;
      const element = target as Element;
      const before = element.getBoundingClientRect();
      redirect = click => {
        forget();
        const now = element.getBoundingClientRect();
        const hasMoved = before.x !== now.x || before.y !== now.y;
        const isClick = isStill(click.clientX - x, click.clientY - y);
        if (!hasMoved || !isClick || !element.isConnected || element.contains(click.target as Node)) return;
        click.stopImmediatePropagation();
        click.preventDefault();
        const { bubbles, cancelable, composed, detail, clientX, clientY, ctrlKey, shiftKey, altKey, metaKey } = click;
        const keys = { ctrlKey, shiftKey, altKey, metaKey };
        const options = { bubbles, cancelable, composed, detail, clientX, clientY, ...keys };
        element.dispatchEvent(new MouseEvent('click', options));
      };
      view.addEventListener('click', redirect, true);
    },
    true,
  );
}
