import type { PieceRef } from 'engine/protocol/sample-messages';
import type { Moments } from 'engine/samples/moments';
import { CancelledError, type SampleAccess } from './work';

const kHeader = 64;
const kMostSamples = 65_536;
export const kSharedBytes = kHeader + 4 * kMostSamples;

/** What a worker asks of the service while it waits. */
export type ReadRequest =
  | { kind: 'samples' | 'marks'; piece: PieceRef; first: number; count: number }
  | { kind: 'extremes'; piece: PieceRef; first: number; end: number }
  | { kind: 'moments'; piece: PieceRef; first: number; end: number };

enum State {
  kWaiting = 0,
  kAnswered = 1,
  kCancelled = 2,
}

/** The memory through which samples reach a worker thread. */
class SharedRoom {
  readonly state: Int32Array;
  readonly numbers: Float64Array;
  readonly samples: Float32Array;
  readonly marks: Uint8Array;

  constructor(shared: SharedArrayBuffer) {
    this.state = new Int32Array(shared, 0, 1);
    this.numbers = new Float64Array(shared, 16, 3);
    this.samples = new Float32Array(shared, kHeader, kMostSamples);
    this.marks = new Uint8Array(shared, kHeader);
  }
}

/** The worker's side: asks, and stands still until the service has answered. */
export class SharedAccess implements SampleAccess {
  private readonly room: SharedRoom;

  constructor(
    shared: SharedArrayBuffer,
    private readonly ask: (request: ReadRequest) => void,
  ) {
    this.room = new SharedRoom(shared);
  }

  read(piece: PieceRef, first: number, into: Float32Array): void {
    for (let done = 0; done < into.length; done += kMostSamples) {
      const count = Math.min(kMostSamples, into.length - done);
      this.wait({ kind: 'samples', piece, first: first + done, count });
      into.set(this.room.samples.subarray(0, count), done);
    }
  }

  extremes(piece: PieceRef, first: number, end: number): { min: number; max: number } {
    this.wait({ kind: 'extremes', piece, first, end });
    const [min = Number.NaN, max = Number.NaN] = this.room.numbers;
    return { min, max };
  }

  moments(piece: PieceRef, first: number, end: number): Moments {
    this.wait({ kind: 'moments', piece, first, end });
    const [count = 0, mean = 0, squares = 0] = this.room.numbers;
    return { count, mean, squares };
  }

  readMarks(piece: PieceRef, first: number, into: Uint8Array): void {
    for (let done = 0; done < into.length; done += kMostSamples) {
      const count = Math.min(kMostSamples, into.length - done);
      this.wait({ kind: 'marks', piece, first: first + done, count });
      into.set(this.room.marks.subarray(0, count), done);
    }
  }

  private wait(request: ReadRequest): void {
    const { state } = this.room;
    Atomics.store(state, 0, State.kWaiting);
    this.ask(request);
    Atomics.wait(state, 0, State.kWaiting);
    if (Atomics.load(state, 0) === State.kCancelled) throw new CancelledError();
  }
}

/** The service's side. */
export class SharedAnswers {
  private readonly room: SharedRoom;

  constructor(
    shared: SharedArrayBuffer,
    private readonly access: SampleAccess,
  ) {
    this.room = new SharedRoom(shared);
  }

  answer(request: ReadRequest): void {
    const { samples, marks, numbers } = this.room;
    if (request.kind === 'extremes') {
      const { min, max } = this.access.extremes(request.piece, request.first, request.end);
      numbers.set([min, max]);
    } else if (request.kind === 'moments') {
      const { count, mean, squares } = this.access.moments(request.piece, request.first, request.end);
      numbers.set([count, mean, squares]);
    } else if (request.kind === 'samples') {
      this.access.read(request.piece, request.first, samples.subarray(0, request.count));
    } else {
      this.access.readMarks(request.piece, request.first, marks.subarray(0, request.count));
    }
    this.wake(State.kAnswered);
  }

  /** The worker gives up what it is at. */
  cancel(): void {
    this.wake(State.kCancelled);
  }

  private wake(state: State): void {
    Atomics.store(this.room.state, 0, state);
    Atomics.notify(this.room.state, 0);
  }
}
