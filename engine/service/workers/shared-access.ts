import type { PieceRef } from 'engine/protocol/sample-messages';
import type { SampleSummary } from 'engine/samples/moments';
import { waitForChange } from '../wait-for-change';
import { CancelledError, type SampleAccess } from './work';

const kHeader = 64;
const kMostSamples = 65_536;
/** Each question costs both threads a turn, so that what is read in order comes in longer stretches. */
const kMostAhead = 4 * kMostSamples;
const kRoomBytes = kHeader + 4 * kMostSamples;
const kAheadBytes = kHeader + 4 * kMostAhead;
export const kSharedBytes = kRoomBytes + 2 * kAheadBytes;

/** The room for what the worker waits for, and those that take turns for what it will need next. */
type RoomNumber = 0 | 1 | 2;

/** What a worker asks of the service while it waits, or while it works with what it has. */
export type ReadRequest = { room: RoomNumber } & (
  | { kind: 'samples' | 'marks'; piece: PieceRef; first: number; count: number }
  | { kind: 'summary'; piece: PieceRef; first: number; end: number }
  | { kind: 'need'; piece: PieceRef }
);

enum State {
  kWaiting = 0,
  kAnswered = 1,
  kCancelled = 2,
}

/** A part of the memory through which samples reach a worker thread. */
class SharedRoom {
  readonly state: Int32Array;
  readonly numbers: Float64Array;
  readonly samples: Float32Array;
  readonly marks: Uint8Array;

  constructor(shared: SharedArrayBuffer, number: RoomNumber) {
    const start = number === 0 ? 0 : kRoomBytes + (number - 1) * kAheadBytes;
    const most = number === 0 ? kMostSamples : kMostAhead;
    this.state = new Int32Array(shared, start, 1);
    this.numbers = new Float64Array(shared, start + 16, 5);
    this.samples = new Float32Array(shared, start + kHeader, most);
    this.marks = new Uint8Array(shared, start + kHeader, 4 * most);
  }

  /** Stands still until the service has answered; false when it has not done so. */
  wait(): boolean {
    return waitForChange(this.state, State.kWaiting) === State.kAnswered;
  }
}

/** Samples that the service was asked for before they were needed. */
interface Stretch {
  readonly number: RoomNumber;
  readonly room: SharedRoom;
  /** Names the signal; '' for none. */
  of: string;
  first: number;
  end: number;
}

/** The worker's side. Whoever reads a signal piece by piece finds the next one there already. */
export class SharedAccess implements SampleAccess {
  private readonly room: SharedRoom;
  /** One is being read while the other is filled. */
  private present: Stretch;
  private next: Stretch;
  /** What was read last, and up to where. */
  private last = { of: '', end: 0 };

  constructor(
    shared: SharedArrayBuffer,
    private readonly ask: (request: ReadRequest) => void,
  ) {
    this.room = new SharedRoom(shared, 0);
    this.present = { number: 1, room: new SharedRoom(shared, 1), of: '', first: 0, end: 0 };
    this.next = { number: 2, room: new SharedRoom(shared, 2), of: '', first: 0, end: 0 };
  }

  read(piece: PieceRef, first: number, into: Float32Array, certain = 0): void {
    const of = nameOf(piece);
    for (let done = 0; done < into.length; ) {
      const at = first + done;
      if (holds(this.next, of, at)) this.takeNext(piece, certain);
      const { present } = this;
      let samples: Float32Array;
      if (holds(present, of, at)) {
        samples = present.room.samples.subarray(at - present.first, present.end - present.first);
      } else {
        const count = Math.min(kMostSamples, into.length - done);
        this.wait({ kind: 'samples', piece, first: at, count, room: 0 });
        samples = this.room.samples.subarray(0, count);
        if (this.last.of === of && this.last.end === at) this.askAhead(piece, at + count, certain);
      }
      const taken = samples.subarray(0, into.length - done);
      into.set(taken, done);
      done += taken.length;
      this.last = { of, end: first + done };
    }
  }

  summary(piece: PieceRef, first: number, end: number): SampleSummary {
    this.wait({ kind: 'summary', piece, first, end, room: 0 });
    const [count, mean, squares, min, max] = this.room.numbers as unknown as [number, number, number, number, number];
    return { count, mean, squares, min, max };
  }

  readMarks(piece: PieceRef, first: number, into: Uint8Array): void {
    for (let done = 0; done < into.length; done += kMostSamples) {
      const count = Math.min(kMostSamples, into.length - done);
      this.wait({ kind: 'marks', piece, first: first + done, count, room: 0 });
      into.set(this.room.marks.subarray(0, count), done);
    }
  }

  async need(piece: PieceRef): Promise<void> {
    this.wait({ kind: 'need', piece, room: 0 });
  }

  /** Other samples may have the same names by now: a page that has come anew counts its recordings from the start. */
  forget(): void {
    const { present, next } = this;
    if (next.of) next.room.wait();
    present.of = '';
    next.of = '';
  }

  /** Begins with what was asked for ahead, and has what follows it read meanwhile. */
  private takeNext(piece: PieceRef, certain: number): void {
    const { present, next } = this;
    // What kept the service from reading ahead is found out by asking again.
    if (!next.room.wait()) {
      next.of = '';
      return;
    }
    this.present = next;
    this.next = present;
    present.of = '';
    this.askAhead(piece, next.end, certain);
  }

  private askAhead(piece: PieceRef, first: number, certain: number): void {
    const { next } = this;
    const count = Math.min(kMostAhead, certain - first);
    if (count < kMostSamples) return;
    // An answer that nobody needed any more must not count as this one's.
    if (next.of) next.room.wait();
    next.of = nameOf(piece);
    next.first = first;
    next.end = first + count;
    Atomics.store(next.room.state, 0, State.kWaiting);
    this.ask({ kind: 'samples', piece, first, count, room: next.number });
  }

  private wait(request: ReadRequest): void {
    Atomics.store(this.room.state, 0, State.kWaiting);
    this.ask(request);
    if (!this.room.wait()) throw new CancelledError();
  }
}

function holds({ of, first, end }: Stretch, wanted: string, sample: number): boolean {
  return of === wanted && first <= sample && sample < end;
}

function nameOf({ store, block, place, first, end }: PieceRef): string {
  return `${store}:${block}:${place}:${first}:${end}`;
}

/** The service's side. */
export class SharedAnswers {
  private readonly rooms: Record<RoomNumber, SharedRoom>;

  constructor(
    shared: SharedArrayBuffer,
    private readonly access: Omit<SampleAccess, 'need'>,
  ) {
    this.rooms = { 0: new SharedRoom(shared, 0), 1: new SharedRoom(shared, 1), 2: new SharedRoom(shared, 2) };
  }

  /** Of what is needed the worker only hears that it is there. */
  answer(request: ReadRequest): void {
    const { samples, marks, numbers } = this.rooms[request.room];
    if (request.kind === 'summary') {
      const { count, mean, squares, min, max } = this.access.summary(request.piece, request.first, request.end);
      numbers.set([count, mean, squares, min, max]);
    } else if (request.kind === 'samples') {
      this.access.read(request.piece, request.first, samples.subarray(0, request.count));
    } else if (request.kind === 'marks') {
      this.access.readMarks(request.piece, request.first, marks.subarray(0, request.count));
    }
    this.wake(request, State.kAnswered);
  }

  /** The worker gives up what it is at. */
  cancel(request: ReadRequest): void {
    this.wake(request, State.kCancelled);
  }

  private wake(request: ReadRequest, state: State): void {
    const room = this.rooms[request.room];
    Atomics.store(room.state, 0, state);
    Atomics.notify(room.state, 0);
  }
}
