import type { Service } from '../service';
import type { FilesThread } from './files-thread';
import type { ToFiles } from './messages';

/**
 * One thread has all files, as a rule. A page that comes while that waits for a drive which may never answer gets another one, so that
 * other projects can be opened; the first goes on with what it has, also with a recording.
 */
export class FilesThreads {
  private readonly threads: [FilesThread, ...FilesThread[]];
  /** By the numbers of the stores: what is sampled goes on in the thread in which the run has begun. */
  private readonly sampledIn = new Map<number, FilesThread>();

  constructor(service: Service, start: (isFirst: boolean) => FilesThread) {
    this.threads = [start(true)];
    service.passOthersTo(message => this.present.pass(message));
    service.onPageCome(page => {
      if (this.areStuck) this.threads.unshift(start(false));
      this.present.turnTo(page);
    });
    service.onPageGone(() => this.present.turnTo(undefined));
  }

  private get present(): FilesThread {
    return this.threads[0];
  }

  /** A page that came now would get another thread. */
  get areStuck(): boolean {
    return this.present.isStuck;
  }

  readonly handOver = (message: ToFiles, transferred?: ArrayBuffer[]): void => {
    if (message.kind === 'hold') this.sampledIn.set(message.store, this.present);
    const thread = 'store' in message ? this.sampledIn.get(message.store) : undefined;
    (thread ?? this.present).handOver(message, transferred);
  };

  whenGettingOn(): Promise<void> {
    return this.present.whenGettingOn();
  }

  /** Resolves when everything is written, or with false when some of it could not be for `patience` milliseconds. */
  async end(patience: number): Promise<boolean> {
    const areWritten = await Promise.all(this.threads.map(thread => thread.end(patience)));
    return areWritten.every(Boolean);
  }
}
