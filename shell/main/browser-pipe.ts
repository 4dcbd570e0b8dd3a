import type { Readable, Writable } from 'node:stream';

/** Carries the browser's debugging messages over its two pipes; each ends with a zero byte. */
export class BrowserPipe {
  onmessage?: (message: string) => void;
  onclose?: () => void;
  private begun: Buffer[] = [];

  constructor(
    private readonly toBrowser: Writable,
    fromBrowser: Readable,
  ) {
    fromBrowser.on('data', (part: Buffer) => this.receive(part));
    fromBrowser.on('close', () => this.onclose?.());
    // The browser may end at any moment; whoever waits for an answer is told by the close event.
    for (const pipe of [fromBrowser, toBrowser]) pipe.on('error', () => {});
  }

  send(message: string): void {
    this.toBrowser.write(`${message}\0`);
  }

  private receive(part: Buffer): void {
    let begin = 0;
    for (let end = part.indexOf(0); end >= 0; end = part.indexOf(0, begin)) {
      const message = Buffer.concat([...this.begun, part.subarray(begin, end)]).toString();
      this.begun = [];
      begin = end + 1;
      this.onmessage?.(message);
    }
    if (begin < part.length) this.begun.push(part.subarray(begin));
  }
}
