import { getShell } from 'shell/page/current-shell';

/** Ends all its listening at once. */
export class ChannelListeners {
  private readonly stops: (() => void)[] = [];

  registerListener(channel: string, callback: (...args: unknown[]) => unknown): void {
    this.stops.push(getShell().messages.on(channel, callback));
  }

  dispose(): void {
    for (const stop of this.stops.splice(0)) stop();
  }
}
