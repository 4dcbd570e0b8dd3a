/** Tells the user that the main window hangs. Runs in a process of its own, so it works while the window does not. */
import { spawn } from 'node:child_process';
import { report } from 'shell/host/report';
import { type BrowserSetup, browserArguments } from './browser';
import type { BrowserConnection } from './browser-connection';
import type { BrowserWindows } from './browser-windows';
import type { EngineServiceRoad } from './engine-road';
import { pressedButton } from './pressed-button';

const size = { width: 460, height: 240 };

export class NoticeWindow {
  private targetId: string | undefined;
  private closed = false;

  constructor(
    private readonly browser: { setup: BrowserSetup; connection: BrowserConnection; windows: BrowserWindows },
    private readonly address: string,
    private readonly engine: Pick<EngineServiceRoad, 'isStimulating' | 'stopStimuli'>,
  ) {}

  /** False when the user wants to wait, also when the notice is closed; true for its other button, which ends the main window. */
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
    const answer = await this.answer(targetId);
    this.close();
    return answer === 'restart' || answer === 'close';
  }

  /** Nobody can reach the stimuli in a window that hangs. To stop them is no answer yet. */
  private async answer(targetId: string): Promise<string | undefined> {
    const { windows } = this.browser;
    for (;;) {
      const pressed = await pressedButton(
        () => windows.sessionOf(targetId),
        () => !this.closed && windows.isOpen(targetId),
        (await this.engine.isStimulating()) ? ['stop stimuli'] : [],
      );
      if (pressed !== 'stop stimuli') return pressed;
      this.engine.stopStimuli();
    }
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
