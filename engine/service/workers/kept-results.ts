import type { PieceRef } from 'engine/protocol/sample-messages';
import { CancelledError, type StoredSamples } from './work';

/** The results that a piece of work needs at the time: those of one calculated signal, until it needs the next one. */
export class KeptResults {
  private letGo = () => {};

  constructor(private readonly access: Pick<StoredSamples, 'need'>) {}

  need(piece: PieceRef): Promise<void> {
    this.end();
    return new Promise((resolve, reject) => {
      const until = new Promise<void>(done => {
        this.letGo = () => {
          done();
          reject(new CancelledError());
        };
      });
      this.access.need(piece, until).then(resolve, reject);
    });
  }

  /** Whoever still waits for some is told that the work was cancelled. */
  end(): void {
    this.letGo();
  }
}
