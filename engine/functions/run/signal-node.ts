import { Samples } from '../signals/samples';

/** Where the samples of a signal stand in its block. */
export interface Timing {
  samplesPerSec: number;
  /** Seconds from the start of the block to sample 0. */
  startsAt: number;
}

/** Somebody who reads a node's samples in order; those before `from` may be forgotten. */
export interface Reader {
  from: number;
}

/** What is known of the sources, and the numbers that may change, are the same throughout a round. */
let round = 0;
export function beginRound(): void {
  round++;
}
export function currentRound(): number {
  return round;
}

/** One signal of a running computation. It makes samples when they are asked for, and keeps them until all have read them. */
export abstract class SignalNode {
  readonly samples = new Samples();
  /** No more samples will come. */
  isEnded = false;
  private readonly readers: Reader[] = [];
  /** The round in which this node could give no more. Asking again would go through everything below it again. */
  private exhaustedIn = -1;

  constructor(readonly timing: Timing) {}

  addReader(): Reader {
    const reader = { from: 0 };
    this.readers.push(reader);
    return reader;
  }

  /** Sees to it that all samples before `end` are there, as far as they can be known by now. */
  supply(end: number): void {
    if (this.isEnded || this.samples.end >= end || this.exhaustedIn === round) return;
    this.make(end);
    if (this.samples.end < end) this.exhaustedIn = round;
  }

  /** From which sample on the sources must be known for exact results from `place` on. */
  needsFrom(_place: number): number {
    return 0;
  }

  /** Memory that it takes for what lies between the first and the last sample that it needs at a time, about. */
  get bytes(): number {
    return 0;
  }

  /** Leaves out what comes before, in the sources too. Before anything is supplied. */
  skipTo(place: number): void {
    this.samples.first = place;
    this.samples.end = place;
  }

  protected abstract make(end: number): void;

  protected get keepFrom(): number {
    let from = this.samples.end;
    for (const reader of this.readers) if (reader.from < from) from = reader.from;
    return from;
  }
}

/** A number in place of a signal. It may change between two calls. */
export interface Level {
  level(): number;
}

export type Operand = SignalNode | Level;

export function isNode(operand: Operand): operand is SignalNode {
  return operand instanceof SignalNode;
}

export function isSameTiming(a: Timing, b: Timing): boolean {
  return isSameRate(a, b) && Math.abs(a.startsAt - b.startsAt) * a.samplesPerSec < 1e-6;
}

export function isSameRate(a: Timing, b: Timing): boolean {
  return Math.abs(a.samplesPerSec - b.samplesPerSec) <= 1e-9 * a.samplesPerSec;
}
