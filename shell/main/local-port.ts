/** The address from which the windows are served. */
import { createHash } from 'node:crypto';
import http from 'node:http';
import type { AddressInfo } from 'node:net';
import type { Path } from 'shell/host/host';

/** Where the first window begins: it is led to the main page as soon as the browser holds the run's secret. */
export const entrance = '/enter';

/**
 * The same in each run of a data folder: the browser keeps scripts, and what it has compiled of them, by address. Outside
 * the ranges from which systems give ports to whoever asks for any.
 */
export function usualPort(dataFolder: Path): number {
  return 20_000 + (createHash('sha256').update(dataFolder).digest().readUInt32BE() % 12_000);
}

/**
 * Open before the program is loaded, so that the browser can start at once: what it asks for until the server is there to
 * answer waits.
 */
export class LocalPort {
  readonly server = http.createServer();
  private readonly early: Parameters<http.RequestListener>[] = [];

  private constructor() {
    this.server.on('request', this.keep);
  }

  /** Reached from this computer alone, on any free port when the wanted one is taken. */
  static async open(wanted = 0): Promise<LocalPort> {
    const port = new LocalPort();
    await port.listen(wanted).catch(() => port.listen(0));
    return port;
  }

  get host(): string {
    return `127.0.0.1:${(this.server.address() as AddressInfo).port}`;
  }

  get origin(): string {
    return `http://${this.host}`;
  }

  answerWith(answer: http.RequestListener): void {
    this.server.off('request', this.keep).on('request', answer);
    for (const request of this.early.splice(0)) answer(...request);
  }

  private readonly keep = (...request: Parameters<http.RequestListener>): void => void this.early.push(request);

  private listen(port: number): Promise<void> {
    return new Promise((done, fail) => {
      this.server.once('error', fail);
      this.server.listen(port, '127.0.0.1', () => {
        this.server.off('error', fail);
        done();
      });
    });
  }
}
