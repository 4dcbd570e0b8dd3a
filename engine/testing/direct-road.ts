import type { Road } from 'engine/objects/connection';
import type { Service } from 'engine/service/service';

/**
 * Joins both halves in one process. As on the real road, a message is taken in a later turn, but before any question that
 * the page waits for.
 */
export class DirectRoad implements Road {
  onFrame: (frame: Uint8Array) => void = () => {};
  onClosed: (reason: string) => void = () => {};
  service: Service;
  private readonly sent: Uint8Array[] = [];
  private isOpen = true;

  constructor(
    private readonly startService: () => Service,
    service = startService(),
  ) {
    this.service = service;
    this.connect();
  }

  get isEmpty(): boolean {
    return this.sent.length === 0;
  }

  send(frame: Uint8Array): void {
    this.sent.push(frame);
    setImmediate(() => this.flush());
  }

  ask(frame: Uint8Array): Uint8Array {
    if (!this.isOpen) throw new Error('The page at this end is gone, or the service.');
    this.flush();
    let answer: Uint8Array | undefined;
    this.service.receive(frame, bytes => {
      answer = bytes;
    });
    if (!answer) throw new Error('The service did not answer at once.');
    return answer;
  }

  /** As if the service had died. */
  cut(reason: string): void {
    this.isOpen = false;
    this.sent.length = 0;
    this.onClosed(reason);
  }

  /** As if the page had died: what it has sent arrives. */
  leave(): void {
    this.flush();
    this.isOpen = false;
    this.sent.length = 0;
  }

  reopen(): void {
    this.isOpen = true;
    this.service = this.startService();
    this.connect();
  }

  private connect(): void {
    this.service.connect({ send: frame => this.isOpen && this.onFrame(frame) });
  }

  private flush(): void {
    while (this.isOpen) {
      const frame = this.sent.shift();
      if (!frame) return;
      this.service.receive(frame, () => {});
    }
  }
}
