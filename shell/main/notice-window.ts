/** Tells the user that the main window hangs. Runs in a process of its own, so it works while the window does not. */
import { spawn } from 'node:child_process';
import { setTimeout as wait } from 'node:timers/promises';
import { report } from 'shell/host/report';
import { type BrowserSetup, browserArguments } from './browser';
import type { BrowserConnection } from './browser-connection';
import type { BrowserWindows } from './browser-windows';

const size = { width: 420, height: 180 };

/** The value of the button that the user presses. The page needs no script of its own. */
const awaitAnswer = `new Promise(answered => {
  const listen = () => {
    for (const button of document.querySelectorAll('button')) button.onclick = () => answered(button.value);
    document.querySelector('button').focus();
  };
  if (document.readyState === 'complete') listen();
  else addEventListener('load', listen);
})`;

export class NoticeWindow {
  private targetId: string | undefined;
  private closed = false;

  constructor(
    private readonly browser: { setup: BrowserSetup; connection: BrowserConnection; windows: BrowserWindows },
    private readonly address: string,
  ) {}

  /** True when the user wants the main window restarted; false also when the notice is closed. */
  async ask(): Promise<boolean> {
    const { connection, setup, windows } = this.browser;
    if (setup.headless) {
      await connection.send('Target.createTarget', { url: this.address, newWindow: true });
    } else {
      // A browser that is started again only hands the address over to the running one.
      const child = spawn(setup.program, [`--app=${this.address}`, ...browserArguments(setup)], { stdio: 'ignore' });
      child.on('error', error => report('The notice could not be shown:', error.message));
    }
    const { targetId } = await windows.waitFor(target => target.url === this.address);
    this.targetId = targetId;
    await this.place(targetId).catch(() => {}); // closed again already
    while (!this.closed && windows.isOpen(targetId)) {
      try {
        const session = await windows.sessionOf(targetId);
        const request = { expression: awaitAnswer, awaitPromise: true, returnByValue: true };
        const { result } = await session.send('Runtime.evaluate', request);
        this.close();
        return result.value === 'restart';
      } catch {
        await wait(50); // the window still had its first, empty page
      }
    }
    this.close();
    return false;
  }

  /** Over the middle of the window that it speaks of. */
  private async place(targetId: string): Promise<void> {
    const { windows } = this.browser;
    const main = await windows.readBounds();
    const x = Math.round(main.x + (main.width - size.width) / 2);
    const y = Math.round(main.y + (main.height - size.height) / 3);
    await windows.setBounds({ x, y, ...size }, false, targetId);
  }

  close(): void {
    this.closed = true;
    if (!this.targetId) return;
    this.browser.connection.send('Target.closeTarget', { targetId: this.targetId }).catch(() => {});
  }
}
