import type { Expression } from 'engine/functions/calls/expression';
import type { DescribedSignal, RangeAnswer, RangeQuestion } from 'engine/protocol/calculation-messages';
import type { PieceRef } from 'engine/protocol/sample-messages';
import type { Level } from 'engine/samples/levels';
import type { SampleSummary } from 'engine/samples/moments';
import type { Marks } from '../calculations/computed-series';
import type { ExportJob } from '../exports/run-export';
import type { WriteStep } from '../storage/database-writer';

/** What is known of a signal's samples at the moment at which a piece of work is handed out. */
export interface Known {
  samples: number;
  isFinished: boolean;
}

/** A piece of work for a worker thread. Each is answered before the next is taken. */
export type Work =
  /** Computes what follows from the samples known by now, but no more than `most` results. `begin` comes with the first step. */
  | {
      kind: 'advance';
      series: number;
      begin: { expression: Expression; signals: Record<string, DescribedSignal> } | undefined;
      known: Record<string, Known>;
      most: number;
    }
  | { kind: 'drop'; series: number }
  /** Computes the results `from … to)` in the middle of a finished block, as items of a level. */
  | ({ kind: 'part'; expression: Expression; signals: Record<string, DescribedSignal> } & PartPlace)
  | { kind: 'range'; question: RangeQuestion; known: Known[] }
  | { kind: 'export'; job: ExportJob }
  | { kind: 'write'; step: WriteStep };

interface PartPlace {
  known: Record<string, Known>;
  level: Level;
  /** Where a bin of the level begins. */
  from: number;
  to: number;
}

export interface Summary {
  /** Items of level 10. */
  bins: Float32Array;
  /** Packed moments of each whole piece. */
  moments: Float64Array[];
}

export interface Part {
  /** Items; undefined when too much would have to be computed before them. */
  samples: Float32Array | undefined;
}

export interface Advanced {
  samples: Float32Array;
  /** What is kept beside them, where they begin with a stored piece. */
  summary: Summary | undefined;
  marks: Marks | undefined;
  /** Nothing will follow. */
  isFinished: boolean;
}

/** What comes out of each kind of work. */
export interface Done {
  advance: Advanced;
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
}

/** Somebody has cancelled the work that reads. */
export class CancelledError extends Error {
  constructor() {
    super('The calculation was cancelled.');
  }
}
