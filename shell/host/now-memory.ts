/**
 * The memory through which a page gets an answer before its next line runs. The page spins on it; the worker beside it
 * writes the answer there, in pieces when it is longer than the memory.
 */
import { HostError } from './host-error';
import { join } from './wire';

const pieceLength = 4 << 20;
const headLength = 32;

/** Stands in the place of a question's number when nobody waits. */
export const noQuestion = 0;

/** Places in the head. */
const state = 0; // 0: the worker may write, 1: a piece is there
const question = 1; // the one that the page waits for
const answered = 2; // the one that the piece belongs to
const length = 3;
const isLast = 4;
const isClosed = 5;

export const createNowMemory = () => new SharedArrayBuffer(headLength + pieceLength);

export class NowAsker {
  private readonly head: Int32Array;
  private readonly piece: Uint8Array;
  private pieces: Uint8Array[] = [];
  private last = 0;

  constructor(
    memory: SharedArrayBuffer,
    private readonly post: (question: number, message: Uint8Array<ArrayBuffer>) => void,
    private readonly patience = 60_000,
  ) {
    this.head = new Int32Array(memory, 0, headLength / 4);
    this.piece = new Uint8Array(memory, headLength);
  }

  /** Stands still until the answer is there. */
  ask(message: Uint8Array<ArrayBuffer>): Uint8Array {
    this.begin(message);
    let waited = 0;
    let last = performance.now();
    for (let round = 1; ; round++) {
      const answer = this.take();
      if (answer) return answer;
      if (round % 1024 !== 0) continue;
      const now = performance.now();
      // While the computer slept, or this thread had to wait for its turn, nobody could answer.
      waited += Math.min(now - last, 100);
      last = now;
      if (waited > this.patience) throw new HostError('The main process gave no answer.', 'EHOST');
    }
  }

  /** The worker sends it on even while the page stands still, which its own socket does not. */
  tell(message: Uint8Array<ArrayBuffer>): void {
    this.post(noQuestion, message);
  }

  begin(message: Uint8Array<ArrayBuffer>): void {
    this.pieces = [];
    Atomics.store(this.head, question, ++this.last);
    this.post(this.last, message);
  }

  /** The answer, once all of it is there. */
  take(): Uint8Array | undefined {
    if (Atomics.load(this.head, state) === 0) {
      if (Atomics.load(this.head, isClosed)) throw new HostError('The main process is gone.', 'EHOST');
      return undefined;
    }
    const isExpected = this.head[answered] === this.last; // else it is late: the page has given up on it
    if (isExpected) this.pieces.push(new Uint8Array(this.piece.subarray(0, this.head[length])));
    const isWhole = isExpected && this.head[isLast] === 1;
    Atomics.store(this.head, state, 0);
    Atomics.notify(this.head, state);
    if (!isWhole) return undefined;
    return this.pieces.length === 1 ? this.pieces[0] : join(this.pieces);
  }
}

export class NowAnswerer {
  private readonly head: Int32Array;
  private readonly piece: Uint8Array;
  private written: Promise<void> = Promise.resolve();

  constructor(memory: SharedArrayBuffer) {
    this.head = new Int32Array(memory, 0, headLength / 4);
    this.piece = new Uint8Array(memory, headLength);
  }

  answer(itsQuestion: number, message: Uint8Array): void {
    // The usual case takes no detour through a promise, which the page would wait for.
    if (message.length <= pieceLength && Atomics.load(this.head, state) === 0) this.write(itsQuestion, message, true);
    else this.written = this.written.then(() => this.writeInPieces(itsQuestion, message));
  }

  close(): void {
    Atomics.store(this.head, isClosed, 1);
  }

  private async writeInPieces(itsQuestion: number, message: Uint8Array): Promise<void> {
    for (let begin = 0; begin < message.length; begin += pieceLength) {
      while (Atomics.load(this.head, state) !== 0) await Atomics.waitAsync(this.head, state, 1).value;
      if (Atomics.load(this.head, question) !== itsQuestion) return;
      const end = begin + pieceLength;
      this.write(itsQuestion, message.subarray(begin, end), end >= message.length);
    }
  }

  private write(itsQuestion: number, content: Uint8Array, last: boolean): void {
    this.piece.set(content);
    this.head[answered] = itsQuestion;
    this.head[length] = content.length;
    this.head[isLast] = last ? 1 : 0;
    Atomics.store(this.head, state, 1);
  }
}
