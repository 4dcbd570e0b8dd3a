import { kWaitForFiles } from 'engine/protocol/file-messages';
import type { HandOver } from '../samples/live-store';
import type { LiveStores } from '../samples/live-stores';
import type { Client, Service } from '../service';
import type { FilesThread } from './files-thread';

/**
 * One thread has all files, as a rule. A page that comes while that waits for a drive which may never answer gets another one, so that
 * other projects can be opened; the first goes on with what it has, also with a recording. Who opens a project of which a thread still
 * has files gets that one, and waits with it.
 */
export class FilesThreads {
  private readonly threads: FilesThread[] = [];
  /** That of the page. */
  private present: FilesThread;
  private page: Client | undefined;

  constructor(
    service: Service,
    stores: Pick<LiveStores, 'findRoad'>,
    private readonly start: (isFirst: boolean) => FilesThread,
  ) {
    this.present = this.begin();
    service.hear(kWaitForFiles, ({ folder }) => {
      const road = folder === undefined ? undefined : stores.findRoad(folder);
      const thread = this.threads.find(({ handOver }) => handOver === road);
      if (thread) this.turnTo(thread);
    });
    service.passOthersTo(message => this.present.pass(message));
    service.onPageCome(page => {
      this.page = page;
      if (this.areStuck) this.present = this.threads.find(({ isStuck }) => !isStuck) ?? this.begin();
      this.present.turnTo(page);
    });
    service.onPageGone(() => this.present.turnTo(undefined));
  }

  /** A page that came now would get another thread. */
  get areStuck(): boolean {
    return this.present.isStuck;
  }

  get handOver(): HandOver {
    return this.present.handOver;
  }

  whenGettingOn(): Promise<void> {
    return this.present.whenGettingOn();
  }

  /** Resolves when everything is written, or with false when some of it could not be for `patience` milliseconds. */
  async end(patience: number): Promise<boolean> {
    const areWritten = await Promise.all(this.threads.map(thread => thread.end(patience)));
    return areWritten.every(Boolean);
  }

  private begin(): FilesThread {
    const thread = this.start(this.threads.length === 0);
    this.threads.push(thread);
    return thread;
  }

  private turnTo(thread: FilesThread): void {
    if (thread === this.present) return;
    this.present.turnTo(undefined);
    this.present = thread;
    thread.turnTo(this.page);
  }
}
