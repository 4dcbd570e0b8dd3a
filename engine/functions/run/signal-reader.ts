import type { SignalLook } from '../calls/describe-result';
import { finite } from '../signals/kernel';
import type { Timing } from './signal-node';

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

/** A good length for one piece of reading. */
export const kSamplesAtOnce = 65_536;

/** Writes `count` values in the unit shown, unprefixed, to `into` from `at` on. */
export function readValues(signal: SignalReader, first: number, count: number, into: Float64Array, at = 0): void {
  const { factor, offset } = signal;
  // The samples come to the second half of the place where their values will be, and are gone when those get there.
  const stored = new Float32Array(into.buffer, into.byteOffset + 8 * at + 4 * count, count);
  signal.read(first, stored);
  for (let i = 0; i < count; i++) into[at + i] = finite(stored[i] * factor + offset);
}
