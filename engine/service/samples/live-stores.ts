import path from 'node:path';
import { ZorbelError } from 'engine/protocol/error';
import { kMakeRecording } from 'engine/protocol/file-messages';
import { kCloseMemory, kOpenMemory, kReadAround, kReadItems, kSetNextUnits } from 'engine/protocol/sample-messages';
import { joinItems } from 'engine/samples/join-items';
import type { FromFiles } from '../files-thread/messages';
import { kOnward, type Service } from '../service';
import type { SamplingStores } from './block-writer';
import { type HandOver, LiveStore, type StoredFile } from './live-store';

/**
 * The stores as devices and whoever follows them see them: nothing here waits for a drive. Everything sampled is handed over to
 * the files' half, which has the same stores and keeps what belongs into files; the newest samples stay here, too.
 */
export class LiveStores implements SamplingStores {
  private readonly stores = new Map<number, LiveStore>();
  private readonly questions = new Map<number, (refusal: string | undefined) => void>();
  private lastQuestion = 0;
  private lastEnded: { store: LiveStore; block: number } | undefined;

  constructor(
    private readonly service: Service,
    /** Where the page's messages go now. */
    private readonly present: () => HandOver,
  ) {
    service.hear(kOpenMemory, ({ store }) => this.add(store));
    service.hear(kCloseMemory, ({ store }) => this.remove(store));
    // It can be sampled into at once: what is handed over comes behind the making of its file.
    service.hear(kMakeRecording, ({ folder, id, number, last = { block: 0, comment: -1 } }) =>
      this.add(number, this.present(), { path: path.join(folder, id), last: { ...last } }),
    );
    service.take(kSetNextUnits, ({ store, units }) => {
      const live = this.stores.get(store);
      if (live) live.units = units;
    });
    service.answerFirst(kReadItems, ({ reads }) => {
      const found = reads.map(({ piece, level, first, count }) =>
        this.stores.get(piece.store)?.read(piece, level, first, count),
      );
      if (!found.every(items => items !== undefined)) return kOnward;
      return {
        items: joinItems(found),
        counts: found.map(({ length }) => length),
        hitDiscarded: found.map(() => false),
      };
    });
    service.answerFirst(kReadAround, ({ places, reach }) => {
      const found = places.map(({ piece, sample }) => this.stores.get(piece.store)?.readAround(piece, sample, reach));
      if (!found.every(part => part !== undefined)) return kOnward;
      return { starts: found.map(({ start }) => start), samples: found.map(({ samples }) => samples) };
    });
    // The page that numbered them is gone.
    service.onPageGone(() => {
      for (const store of [...this.stores.keys()]) if (store < 0) this.remove(store);
    });
  }

  get(number: number): LiveStore {
    const store = this.stores.get(number);
    if (!store) throw new ZorbelError('The recording is not open.', 'CLOSED');
    return store;
  }

  find(number: number): LiveStore | undefined {
    return this.stores.get(number);
  }

  /** The way to who has files of this folder open. */
  findRoad(folder: string): HandOver | undefined {
    const isInside = ({ filePath }: LiveStore) => filePath?.startsWith(folder + path.sep);
    return [...this.stores.values()].find(isInside)?.owner.handOver;
  }

  /** News of the half that has the files. What is sampled into a store that it opens is handed over there. */
  take(message: FromFiles, handOver = this.present()): void {
    switch (message.kind) {
      case 'opened':
        this.add(message.store, handOver, message);
        return;
      case 'closed':
        this.remove(message.store);
        return;
      case 'moved':
        this.get(message.store).filePath = message.path;
        return;
      case 'warning':
        this.find(message.store)?.warn(message.message, message.takesBack);
        return;
      case 'not written':
        // Whoever hands something over goes on first.
        queueMicrotask(() => this.find(message.store)?.onWriteFailure?.(message.message));
        return;
      case 'why not to begin':
        this.questions.get(message.question)?.(message.refusal);
        this.questions.delete(message.question);
    }
  }

  private add(number: number, handOver = this.present(), file?: StoredFile): void {
    if (this.stores.has(number)) return;
    const { service } = this;
    const whyNotToBegin = () =>
      new Promise<string | undefined>(resolve => {
        const question = ++this.lastQuestion;
        this.questions.set(question, resolve);
        handOver({ kind: 'why not to begin', store: number, question });
      });
    this.stores.set(number, new LiveStore(number, { service, handOver, whyNotToBegin, ended: this.ended }, file));
  }

  /** People look at the end of what they have just stopped. The newest samples of all recordings together would fill the memory. */
  private readonly ended = (store: LiveStore, block: number): void => {
    this.lastEnded?.store.forgetNewest(this.lastEnded.block);
    this.lastEnded = { store, block };
  };

  private remove(number: number): void {
    if (this.lastEnded?.store.number === number) this.lastEnded = undefined;
    this.stores.delete(number);
  }
}
