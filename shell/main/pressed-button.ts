import { setTimeout as wait } from 'node:timers/promises';
import type { BrowserSpeaker } from './browser-connection';

const awaitButton = (offered: readonly string[]) => `new Promise(answered => {
  const listen = () => {
    for (const button of document.querySelectorAll('button')) {
      button.onclick = () => answered(button.value);
      if (button.matches('[data-offered]')) button.hidden = !${JSON.stringify(offered)}.includes(button.value);
    }
    document.querySelector('button').focus();
  };
  if (document.readyState === 'complete') listen();
  else addEventListener('load', listen);
})`;

/**
 * The value of the button that the user presses in a page without scripts of its own; nothing when its window closes first. Buttons
 * with `data-offered` are hidden unless they are among those offered.
 */
export async function pressedButton(
  sessionOfPage: () => Promise<BrowserSpeaker>,
  isOpen: () => boolean,
  offered: readonly string[] = [],
): Promise<string | undefined> {
  while (isOpen()) {
    try {
      const session = await sessionOfPage();
      const request = { expression: awaitButton(offered), awaitPromise: true, returnByValue: true };
      const { result } = await session.send('Runtime.evaluate', request);
      if (result.type === 'string') return result.value;
    } catch {
      // Below: the window still had its former page.
    }
    await wait(50);
  }
  return undefined;
}
