/** What page and service tell each other about everything that is computed from samples. */
import type { Expression } from 'engine/functions/calls/expression';
import { z } from 'zod';
import type { UnitPrefix } from './enums';
import { answers, defineEvent, definePost, defineRequest } from './message';
import { piece } from './sample-messages';

/** The store of everything that calculations make; a series stands in it as a block with one channel. */
export const kCalculatedStore = -1e9;

/** Whoever computes takes infinite and undefined numbers as well: they end as gaps, where a refused message would end nothing. */
const anyNumber = z.custom<number>(value => typeof value === 'number');

export const expression: z.ZodType<Expression> = z.object({
  nodes: z.array(
    z.union([
      z.object({ fn: z.string(), args: z.array(z.number()) }),
      z.object({ signal: z.string() }),
      z.object({ variable: z.string(), value: anyNumber }),
      // A value that is found automatically is undefined, which does not travel.
      z.object({ value: z.union([anyNumber, z.string()]).optional() }).transform(({ value }) => ({ value })),
    ]),
  ),
  result: z.number(),
});

/** One block of a signal, as computations read it. */
export const signal = z.object({
  /** Names the samples; absent for a signal that has none in this block. */
  piece: piece.optional(),
  samplesPerSec: z.number(),
  /** Seconds from the start of the block to the first sample. */
  startsAt: z.number(),
  /** sample × factor + offset is the value in the unprefixed unit shown. */
  factor: anyNumber,
  offset: anyNumber,
  unit: z.string(),
  prefix: z.custom<UnitPrefix>(value => typeof value === 'number'),
  /** The y range at first, unprefixed. */
  min: anyNumber,
  max: anyNumber,
  hasEvents: z.boolean(),
});
export type DescribedSignal = z.infer<typeof signal>;

/** Computes a calculation over one block. It goes on while the block grows. */
export const kStartSeries = definePost(
  'series.start',
  z.object({
    /** Given by the page. */
    series: z.number(),
    expression,
    signals: z.record(z.string(), signal),
    /** Goes before all others: somebody watches the samples come in. */
    isLive: z.boolean(),
  }),
);
/** Nobody wants it any more. */
export const kDropSeries = definePost('series.drop', z.object({ series: z.array(z.number()) }));

export interface SeriesState {
  series: number;
  /** Computed by now. */
  samples: number;
  isFinished: boolean;
  /** The last one. */
  newest: number;
}
export const kSeriesGrown = defineEvent('series.grown', answers<SeriesState[]>());

/** The numbers of the samples at which events stand, `from … to)`. */
export const kReadEvents = defineRequest(
  'series.events',
  z.object({ piece, from: z.number(), to: z.number() }),
  answers<Float64Array>(),
);

const rangePart = z.object({ signal, left: anyNumber, right: anyNumber });
const rangeQuestion = z.object({
  /** Given by the page, to be cancelled by. */
  id: z.number(),
  className: z.string(),
  /** In seconds from the start of each block. */
  parts: z.array(rangePart),
  /** The signal at the delta reference. */
  delta: z.object({ signal, at: anyNumber }).optional(),
  comments: z.array(z.string()),
  preset: z.string(),
  detectionValue: anyNumber.optional(),
});
export type RangeQuestion = z.infer<typeof rangeQuestion>;

/** As it comes out of the catalogue, or why it does not. */
export interface RangeAnswer {
  value: number | string;
  unit: string;
  prefix: UnitPrefix;
  isDelta: boolean;
  error?: string;
}
export const kCalculateRanges = defineRequest('ranges', z.array(rangeQuestion), answers<RangeAnswer[]>());
/** Their answers no longer matter. */
export const kCancelRanges = definePost('ranges.cancel', z.object({ ids: z.array(z.number()) }));
