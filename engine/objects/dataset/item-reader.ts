import type { ZorbelError } from 'engine/protocol/error';
import { kReadItems, type PieceRef } from 'engine/protocol/sample-messages';
import type { Level } from 'engine/samples/levels';
import { getConnection } from '../current-connection';
import { turns } from '../turns';

interface Read {
  piece: PieceRef;
  level: Level;
  first: number;
  count: number;
}
type Done = (error: ZorbelError | null, items: Float32Array | undefined, hitDiscarded: boolean) => void;

/** So many bytes at least keep the service from sampling for only some milliseconds. */
const kMostItems = 1 << 20;

/** Fetches the items of a dataset's channels. Who follows a recording does not wait for the drive with who looks back. */
export class ItemReader {
  private readonly live = new Lane();
  private readonly stored = new Lane();

  read(read: Read, isLive: boolean, done: Done): void {
    (isLive ? this.live : this.stored).read(read, done);
  }
}

/**
 * A view asks for each of its signals, and each message passes through four
 * processes: so all that is asked for in one turn, or while an answer is awaited, goes out as one question. Only one is on its
 * way, which leaves a page that falls behind with fewer and larger answers, not with a queue of outdated ones. When there is
 * more than one question can hold, what was asked for last comes first, as that is what is looked at.
 */
class Lane {
  private waiting: { read: Read; done: Done }[] = [];
  private isAsking = false;

  read(read: Read, done: Done): void {
    this.waiting.push({ read, done });
    if (this.isAsking) return;
    this.isAsking = true;
    queueMicrotask(() => this.ask());
  }

  private ask(): void {
    const asked = this.takeNewest();
    this.isAsking = asked.length > 0;
    if (!this.isAsking) return;
    getConnection().request(kReadItems, { reads: asked.map(({ read }) => read) }, (error, answer) => {
      this.ask();
      let offset = 0;
      asked.forEach(({ done }, i) => {
        const start = offset;
        offset += answer?.counts[i] ?? 0;
        try {
          done(error, answer?.items.subarray(start, offset), answer?.hitDiscarded[i] ?? false);
        } catch (thrown) {
          // As if each had been answered by itself.
          turns.add(() => {
            throw thrown;
          });
        }
      });
    });
  }

  private takeNewest(): { read: Read; done: Done }[] {
    let start = this.waiting.length;
    for (let items = 0; start > 0 && items < kMostItems; start--) items += this.waiting[start - 1]?.read.count ?? 0;
    return this.waiting.splice(start);
  }
}
