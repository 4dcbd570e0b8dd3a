import type { PieceRef } from 'engine/protocol/sample-messages';
import type { Moments } from 'engine/samples/moments';
import { CancelledError, type SampleAccess } from './work';

const kHeader = 64;
const kMostSamples = 65_536;
const kRoomBytes = kHeader + 4 * kMostSamples;
export const kSharedBytes = 2 * kRoomBytes;

/** What a worker asks of the service while it waits, or while it works with what it has. */
export type ReadRequest = { isAhead: boolean } & (
  | { kind: 'samples' | 'marks'; piece: PieceRef; first: number; count: number }
  | { kind: 'extremes'; piece: PieceRef; first: number; end: number }
  | { kind: 'moments'; piece: PieceRef; first: number; end: number }
);

enum State {
  kWaiting = 0,
  kAnswered = 1,
  kCancelled = 2,
}

/** The memory through which samples reach a worker thread: one room for what it waits for, one for what it will need next. */
class SharedRoom {
  readonly state: Int32Array;
  readonly numbers: Float64Array;
  readonly samples: Float32Array;
  readonly marks: Uint8Array;

  constructor(shared: SharedArrayBuffer, isAhead: boolean) {
    const start = isAhead ? kRoomBytes : 0;
    this.state = new Int32Array(shared, start, 1);
    this.numbers = new Float64Array(shared, start + 16, 3);
    this.samples = new Float32Array(shared, start + kHeader, kMostSamples);
    this.marks = new Uint8Array(shared, start + kHeader, 4 * kMostSamples);
  }

  /** Stands still until the service has answered; false when it has not done so. */
  wait(): boolean {
    Atomics.wait(this.state, 0, State.kWaiting);
    return Atomics.load(this.state, 0) === State.kAnswered;
  }
}

/** The worker's side. Whoever reads a signal piece by piece finds the next one there already. */
export class SharedAccess implements SampleAccess {
  private readonly room: SharedRoom;
  private readonly nextRoom: SharedRoom;
  /** Names the samples that follow those read last, and those that the service was asked for ahead. */
  private following = '';
  private next = '';

  constructor(
    shared: SharedArrayBuffer,
    private readonly ask: (request: ReadRequest) => void,
  ) {
    this.room = new SharedRoom(shared, false);
    this.nextRoom = new SharedRoom(shared, true);
  }

  read(piece: PieceRef, first: number, into: Float32Array, certain = 0): void {
    for (let done = 0; done < into.length; done += kMostSamples) {
      const at = first + done;
      const count = Math.min(kMostSamples, into.length - done);
      const name = nameOf(piece, at);
      // What kept the service from reading ahead is found out by asking again.
      const isThere = name === this.next && this.nextRoom.wait();
      if (!isThere) this.wait({ kind: 'samples', piece, first: at, count, isAhead: false });
      into.set((isThere ? this.nextRoom : this.room).samples.subarray(0, count), done);

      const isInOrder = name === this.following;
      this.following = nameOf(piece, at + count);
      if (isInOrder && at + count + kMostSamples <= certain) this.askAhead(piece, at + count);
    }
  }

  extremes(piece: PieceRef, first: number, end: number): { min: number; max: number } {
    this.wait({ kind: 'extremes', piece, first, end, isAhead: false });
    const [min = Number.NaN, max = Number.NaN] = this.room.numbers;
    return { min, max };
  }

  moments(piece: PieceRef, first: number, end: number): Moments {
    this.wait({ kind: 'moments', piece, first, end, isAhead: false });
    const [count = 0, mean = 0, squares = 0] = this.room.numbers;
    return { count, mean, squares };
  }

  readMarks(piece: PieceRef, first: number, into: Uint8Array): void {
    for (let done = 0; done < into.length; done += kMostSamples) {
      const count = Math.min(kMostSamples, into.length - done);
      this.wait({ kind: 'marks', piece, first: first + done, count, isAhead: false });
      into.set(this.room.marks.subarray(0, count), done);
    }
  }

  private askAhead(piece: PieceRef, first: number): void {
    // An answer that nobody needed any more must not count as this one's.
    if (this.next) this.nextRoom.wait();
    this.next = nameOf(piece, first);
    Atomics.store(this.nextRoom.state, 0, State.kWaiting);
    this.ask({ kind: 'samples', piece, first, count: kMostSamples, isAhead: true });
  }

  private wait(request: ReadRequest): void {
    Atomics.store(this.room.state, 0, State.kWaiting);
    this.ask(request);
    if (!this.room.wait()) throw new CancelledError();
  }
}

function nameOf(piece: PieceRef, first: number): string {
  return `${piece.store}:${piece.block}:${piece.place}:${piece.first}:${piece.end}:${first}`;
}

/** The service's side. */
export class SharedAnswers {
  private readonly rooms: [SharedRoom, SharedRoom];

  constructor(
    shared: SharedArrayBuffer,
    private readonly access: SampleAccess,
  ) {
    this.rooms = [new SharedRoom(shared, false), new SharedRoom(shared, true)];
  }

  answer(request: ReadRequest): void {
    const { samples, marks, numbers } = this.roomOf(request);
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
    this.wake(request, State.kAnswered);
  }

  /** The worker gives up what it is at. */
  cancel(request: ReadRequest): void {
    this.wake(request, State.kCancelled);
  }

  private wake(request: ReadRequest, state: State): void {
    const room = this.roomOf(request);
    Atomics.store(room.state, 0, state);
    Atomics.notify(room.state, 0);
  }

  private roomOf({ isAhead }: ReadRequest): SharedRoom {
    return this.rooms[isAhead ? 1 : 0];
  }
}
