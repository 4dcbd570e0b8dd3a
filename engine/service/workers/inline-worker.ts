/*
 * Runs a `WorkerCore` that reads its samples back through this same object, which passes each
 * request on to the stored samples. A cancellation is only a flag that those requests check, so
 * work stops at its next access and not in the middle of a computation.
 */
import type { PieceRef } from 'engine/protocol/sample-messages';
import type { SampleSummary } from 'engine/samples/moments';
import { KeptResults } from './kept-results';
import type { Calculator } from './thread-worker';
import { CancelledError, type Done, type SampleAccess, type StoredSamples, type Work } from './work';
import { WorkerCore } from './worker-core';

/** Does the same work in the service's own thread, a piece in each turn: tests need no other threads. */
export class InlineWorker implements Calculator, SampleAccess {
  onProgress: (progress: number) => void = () => {};
  /**
   * Looks `onProgress` up at each call, so that one set later is heard too.
   */
  private readonly core = new WorkerCore(this, progress => this.onProgress(progress));
  private isCancelled = false;

  private readonly kept: KeptResults;

  constructor(private readonly access: StoredSamples) {
    this.kept = new KeptResults(access);
  }

  async do(work: Work): Promise<Done[Work['kind']]> {
    this.isCancelled = false;
    // Gives the caller a turn before the work begins; a `cancel` in that time is kept, as the flag
    // was reset before.
    await new Promise(resolve => setImmediate(resolve));
    try {
      // Without `await` the results would be let go before the work is over.
      return await this.core.do(work);
    } finally {
      this.kept.end();
    }
  }

  cancel(): void {
    this.isCancelled = true;
    // Work that waits in `need` reads nothing and would not see the flag: this rejects its
    // promise.
    this.kept.end();
  }

  stop(): void {}

  read(piece: PieceRef, first: number, into: Float32Array): void {
    this.throwIfCancelled();
    this.access.read(piece, first, into);
  }

  summary(piece: PieceRef, first: number, end: number): SampleSummary {
    this.throwIfCancelled();
    return this.access.summary(piece, first, end);
  }

  readMarks(piece: PieceRef, first: number, into: Uint8Array): void {
    this.throwIfCancelled();
    this.access.readMarks(piece, first, into);
  }

  async need(piece: PieceRef): Promise<void> {
    this.throwIfCancelled();
    await this.kept.need(piece);
  }

  private throwIfCancelled(): void {
    if (this.isCancelled) throw new CancelledError();
  }
}
