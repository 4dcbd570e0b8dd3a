import type { Service } from '../service';
import type { FilesThread } from './files-thread';
import type { ToFiles } from './messages';

/**
 * One thread has all files, as a rule. A page that comes while that waits for a drive which may never answer gets another one, so that
 * other projects can be opened; the first goes on with what it has, also with a recording.
 */
export class FilesThreads {
  private readonly threads: [FilesThread, ...FilesThread[]];

  constructor(service: Service, start: (isFirst: boolean) => FilesThread) {
    this.threads = [start(true)];
    service.passOthersTo(message => this.present.pass(message));
    service.onPageCome(page => {
      if (this.present.isStuck) this.threads.unshift(start(false));
      this.present.turnTo(page);
    });
    service.onPageGone(() => this.present.turnTo(undefined));
  }

  private get present(): FilesThread {
    return this.threads[0];
  }

  readonly handOver = (message: ToFiles, transferred?: ArrayBuffer[]): void =>
    this.present.handOver(message, transferred);

  whenGettingOn(): Promise<void> {
    return this.present.whenGettingOn();
  }

  /** Resolves when everything is written, or with false when some of it could not be for `patience` milliseconds. */
  async end(patience: number): Promise<boolean> {
    const areWritten = await Promise.all(this.threads.map(thread => thread.end(patience)));
    return areWritten.every(Boolean);
  }
}
