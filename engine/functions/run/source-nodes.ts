import type { SignalLook } from '../calls/describe-result';
import { SignalNode, type Timing } from './signal-node';

const kSamplesAtOnce = 65_536;

/** What stands at a sample of a signal with events. */
export enum EventMark {
  kNone = 0,
  kEvent = 1,
  /** The signal in which events are sought has a gap here. */
  kGap = 2,
}

/**
 * One block of a recorded or calculated signal as a computation reads it. It may still grow. A signal that has nothing but
 * events reads as 1 at its events and 0 elsewhere.
 */
export interface SignalReader extends Timing, SignalLook {
  /** Samples known by now. */
  readonly samples: number;
  /** Nothing more will come. */
  readonly isFinished: boolean;
  /** sample × factor + offset is the value in the unprefixed unit shown. */
  readonly factor: number;
  readonly offset: number;
  /** Fills `into` with the samples from `first` on; gaps are NaN. */
  read(first: number, into: Float32Array): void;
  /** Of a signal with events: fills `into` with `EventMark`s. */
  readMarks?(first: number, into: Uint8Array): void;
}

export class SourceNode extends SignalNode {
  private buffer = new Float32Array(0);

  constructor(private readonly reader: SignalReader) {
    super(reader);
  }

  supply(end: number): void {
    const { reader, samples } = this;
    const { isFinished, factor, offset } = reader;
    const known = Math.min(end, reader.samples);
    while (samples.end < known) {
      const count = Math.min(known - samples.end, kSamplesAtOnce);
      if (this.buffer.length < count) this.buffer = new Float32Array(Math.min(2 * count, kSamplesAtOnce));
      const read = this.buffer.subarray(0, count);
      reader.read(samples.end, read);
      const at = samples.grow(count, this.keepFrom);
      const { data } = samples;
      for (let i = 0; i < count; i++) {
        const value = read[i] * factor + offset;
        data[at + i] = value - value === 0 ? value : Number.NaN;
      }
      samples.end += count;
    }
    this.isEnded = isFinished && samples.end >= reader.samples;
  }
}

/** The events of a signal: 1 at each, 0 elsewhere, NaN at gaps of the signal in which they were found. */
export class MarksNode extends SignalNode {
  constructor(private readonly reader: SignalReader & Required<Pick<SignalReader, 'readMarks'>>) {
    super(reader);
  }

  supply(end: number): void {
    const { reader, samples } = this;
    const { isFinished } = reader;
    const count = Math.min(end, reader.samples) - samples.end;
    if (count > 0) {
      const marks = new Uint8Array(count);
      reader.readMarks(samples.end, marks);
      const at = samples.grow(count, this.keepFrom);
      for (let i = 0; i < count; i++) samples.data[at + i] = marks[i] === EventMark.kGap ? Number.NaN : marks[i];
      samples.end += count;
    }
    this.isEnded = isFinished && samples.end >= reader.samples;
  }
}
