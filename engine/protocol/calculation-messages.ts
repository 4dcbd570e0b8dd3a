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

/**
 * Describes a calculation over one block. It is computed while the block grows, and of a finished one as soon as somebody
 * wants its samples. Results that nobody has used for long may be dropped, and are computed again when they are wanted.
 */
export const kStartSeries = definePost(
  'series.start',
  z.object({
    /** Given by the page. */
    series: z.number(),
    expression,
    signals: z.record(z.string(), signal),
    /** Goes before all others: somebody watches the samples come in. */
    isLive: z.boolean(),
    /** Without being asked for. */
    isWanted: z.boolean(),
  }),
);
export type SeriesDescription = z.infer<typeof kStartSeries.schema>;
/** Somebody waits for values of it. */
export const kWantSeries = definePost('series.want', z.object({ series: z.number() }));
/** Nobody wants it any more. */
export const kDropSeries = definePost('series.drop', z.object({ series: z.array(z.number()) }));

export interface SeriesState {
  series: number;
  /** Computed by now. */
  samples: number;
  isFinished: boolean;
  /** The last one. */
  newest: number;
  /** Why no more samples will come, although some are missing. */
  failure?: string;
}
export const kSeriesGrown = defineEvent('series.grown', answers<SeriesState[]>());

/** The numbers of the samples at which events stand, `from … to)`. */
export const kReadEvents = defineRequest(
  'series.events',
  z.object({ piece, from: z.number(), to: z.number() }),
  answers<Float64Array>(),
);

/** One thing to be worked out of one range. */
export interface RangeQuestion {
  /** Given by the page, to be cancelled by. */
  id: number;
  className: string;
  /** In seconds from the start of each block. */
  parts: { signal: DescribedSignal; left: number; right: number }[];
  /** The signal at the delta reference. */
  delta?: { signal: DescribedSignal; at: number };
  comments: string[];
  preset: string;
  detectionValue?: number;
}

/** Tables ask about the same few signals again and again: each stands in a message once, and questions have their places. */
const rangeQuestions = z.object({
  signals: z.array(signal),
  questions: z.array(
    z.object({
      id: z.number(),
      className: z.string(),
      /** Signal, left and right of each part, one after the other. */
      parts: z.array(anyNumber),
      delta: z.object({ signal: z.number(), at: anyNumber }).optional(),
      comments: z.array(z.string()),
      preset: z.string(),
      detectionValue: anyNumber.optional(),
    }),
  ),
});
type RangeQuestions = z.infer<typeof rangeQuestions>;

export function packRanges(questions: readonly RangeQuestion[]): RangeQuestions {
  const places = new Map<DescribedSignal, number>();
  const placeOf = (described: DescribedSignal) => {
    const place = places.get(described) ?? places.size;
    places.set(described, place);
    return place;
  };
  const packed = questions.map(({ parts, delta, ...question }) => ({
    ...question,
    parts: parts.flatMap(({ signal: described, left, right }) => [placeOf(described), left, right]),
    delta: delta && { signal: placeOf(delta.signal), at: delta.at },
  }));
  return { signals: [...places.keys()], questions: packed };
}

export function unpackRanges({ signals, questions }: RangeQuestions): RangeQuestion[] {
  const signalAt = (place: number | undefined) => {
    const found = signals[place ?? -1];
    if (!found) throw new Error('A question names a signal that it does not have.');
    return found;
  };
  return questions.map(({ parts, delta, ...question }) => ({
    ...question,
    parts: Array.from({ length: parts.length / 3 }, (_, i) => {
      const [place, left = 0, right = 0] = parts.slice(3 * i, 3 * i + 3);
      return { signal: signalAt(place), left, right };
    }),
    delta: delta && { signal: signalAt(delta.signal), at: delta.at },
  }));
}

/** As it comes out of the catalogue, or why it does not. */
export interface RangeAnswer {
  value: number | string;
  unit: string;
  prefix: UnitPrefix;
  isDelta: boolean;
  error?: string;
}
export const kCalculateRanges = defineRequest('ranges', rangeQuestions, answers<RangeAnswer[]>());
/** Their answers no longer matter. */
export const kCancelRanges = definePost('ranges.cancel', z.object({ ids: z.array(z.number()) }));
