import type { Expression } from 'engine/functions/calls/expression';
import type { FoundMarks } from 'engine/functions/run/found-marks';
import type { DescribedSignal, RangeAnswer, RangeQuestion } from 'engine/protocol/calculation-messages';
import type { PieceRef } from 'engine/protocol/sample-messages';
import type { Level } from 'engine/samples/levels';
import type { SampleSummary } from 'engine/samples/moments';
import type { ExportJob } from '../exports/run-export';
import type { WriteStep } from '../storage/database-writer';

/** What is known of a signal's samples at the moment at which a piece of work is handed out. */
export interface Known {
  samples: number;
  isFinished: boolean;
}

/** An expression, the signals that it names, and what is known of them. */
export interface Computation {
  expression: Expression;
  signals: Record<string, DescribedSignal>;
  known: Record<string, Known>;
}

/** A piece of work for a worker thread. Each is answered before the next is taken. */
export type Work =
  /** Computes what follows from the samples known by now, as far as `room` holds it. `begin` comes with the first step. */
  | {
      kind: 'advance';
      series: number;
      begin: Omit<Computation, 'known'> | undefined;
      known: Record<string, Known>;
      room: Float32Array;
    }
  | { kind: 'drop'; series: number }
  /** Computes results of a complete block from the middle on, as many as `room` holds. */
  | ({ kind: 'stretch'; from: number; room: Float32Array } & Computation)
  /** The same, as items of a level; from where a bin begins. */
  | ({ kind: 'part'; level: Level; from: number; to: number } & Computation)
  | { kind: 'range'; question: RangeQuestion; known: Known[] }
  | { kind: 'export'; job: ExportJob }
  | { kind: 'write'; step: WriteStep };

export interface Summary {
  /** Items of each coarser level. */
  coarser: Float32Array[];
  /** Packed moments of each whole piece. */
  moments: Float64Array[];
}

export interface Part {
  /** Items; undefined when too much would have to be computed before them. */
  samples: Float32Array | undefined;
}

export interface Advanced {
  /** In the room that was given for them. */
  samples: Float32Array;
  /** What is kept beside them, where they begin with a stored piece. */
  summary: Summary | undefined;
  marks: Pick<FoundMarks, 'events' | 'gaps'> | undefined;
  /** Seconds of the block until which the last result may be that of now. */
  currentUntil: number;
  /** Nothing will follow. */
  isFinished: boolean;
}

/** What comes out of each kind of work. */
export interface Done {
  advance: Advanced;
  stretch: Advanced;
  drop: undefined;
  part: Part;
  range: RangeAnswer[][];
  /** The text, unless it went into a file. */
  export: string;
  write: undefined;
}

/** The way from a computation to samples, which stay with the service. Each call waits for them. */
export interface SampleAccess {
  /** Fills `into`; gaps are NaN. What follows will be read next and never changes, up to sample `certain`. */
  read(piece: PieceRef, first: number, into: Float32Array, certain?: number): void;
  summary(piece: PieceRef, first: number, end: number): SampleSummary;
  /** Fills `into` with `EventMark`s. */
  readMarks(piece: PieceRef, first: number, into: Uint8Array): void;
  /**
   * For work that reads one calculated signal after the other: resolves when all results of this one are there. They stay
   * until the next one is needed, or the work is done.
   */
  need(piece: PieceRef): Promise<void>;
}

/** The service's own, which knows of no work: results that are needed stay as long as they are told to. */
export interface StoredSamples extends SampleAccess {
  need(piece: PieceRef, until?: Promise<void>): Promise<void>;
}

/** Somebody has cancelled the work that reads. */
export class CancelledError extends Error {
  constructor() {
    super('The calculation was cancelled.');
  }
}
