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

/**
 * Tables ask the same thing of thousands of ranges: what these have in common stands in a message once, and the rest in arrays
 * of numbers.
 */
const rangeQuestions = z.object({
  signals: z.array(signal),
  columns: z.array(
    z.object({
      className: z.string(),
      preset: z.string(),
      detectionValue: anyNumber.optional(),
      delta: z.object({ signal: z.number(), at: anyNumber }).optional(),
      ids: z.instanceof(Float64Array),
      /** Question, signal, left and right of each part, one after the other. */
      parts: z.instanceof(Float64Array),
      /** Of each question, unless none has any. */
      comments: z.array(z.array(z.string())).optional(),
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
  const columns = runsOf(questions, isSameColumn).map(column => {
    const [{ className, preset, detectionValue, delta }] = column;
    const numbers: number[] = [];
    column.forEach(({ parts }, i) => {
      for (const part of parts) numbers.push(i, placeOf(part.signal), part.left, part.right);
    });
    return {
      className,
      preset,
      detectionValue,
      delta: delta && { signal: placeOf(delta.signal), at: delta.at },
      ids: new Float64Array(column.map(({ id }) => id)),
      parts: new Float64Array(numbers),
      comments: column.some(({ comments }) => comments.length > 0) ? column.map(({ comments }) => comments) : undefined,
    };
  });
  return { signals: [...places.keys()], columns };
}

export function unpackRanges({ signals, columns }: RangeQuestions): RangeQuestion[] {
  const signalAt = (place: number | undefined) => {
    const found = signals[place ?? -1];
    if (!found) throw new Error('A question names a signal that it does not have.');
    return found;
  };
  return columns.flatMap(({ className, preset, detectionValue, delta, ids, parts, comments }) => {
    const reference = delta && { signal: signalAt(delta.signal), at: delta.at };
    const questions: RangeQuestion[] = [];
    for (const id of ids) {
      const texts = comments?.[questions.length] ?? [];
      questions.push({ id, className, parts: [], delta: reference, comments: texts, preset, detectionValue });
    }
    for (let i = 0; i < parts.length; i += 4) {
      const signal = signalAt(parts[i + 1]);
      questions[parts[i] ?? -1]?.parts.push({ signal, left: parts[i + 2] ?? 0, right: parts[i + 3] ?? 0 });
    }
    return questions;
  });
}

function isSameColumn(a: RangeQuestion, b: RangeQuestion): boolean {
  return (
    a.className === b.className &&
    a.preset === b.preset &&
    a.detectionValue === b.detectionValue &&
    a.delta?.signal === b.delta?.signal &&
    a.delta?.at === b.delta?.at
  );
}

type Run<Item> = [Item, ...Item[]];

/** Neighbours that are alike, together. */
function runsOf<Item>(items: readonly Item[], isAlike: (a: Item, b: Item) => boolean): Run<Item>[] {
  const runs: Run<Item>[] = [];
  for (const item of items) {
    const run = runs.at(-1);
    if (run && isAlike(run[0], item)) run.push(item);
    else runs.push([item]);
  }
  return runs;
}

/** As it comes out of the catalogue, or why it does not. */
export interface RangeAnswer {
  value: number | string;
  unit: string;
  prefix: UnitPrefix;
  isDelta: boolean;
  error?: string;
}

/** Answers one after the other; those of a column differ in nothing but their values. */
type RangeAnswers = (Omit<RangeAnswer, 'value'> & { values: Float64Array | string[] })[];

export function packAnswers(list: readonly RangeAnswer[]): RangeAnswers {
  return runsOf(list, isSameButForValue).map(run => {
    const [{ unit, prefix, isDelta, error }] = run;
    const isText = typeof run[0].value === 'string';
    const values = isText
      ? run.map(({ value }) => String(value))
      : new Float64Array(run.map(({ value }) => Number(value)));
    return { unit, prefix, isDelta, error, values };
  });
}

export function unpackAnswers(runs: RangeAnswers): RangeAnswer[] {
  const list: RangeAnswer[] = [];
  for (const { values, unit, prefix, isDelta, error } of runs) {
    for (const value of values) list.push({ value, unit, prefix, isDelta, error });
  }
  return list;
}

function isSameButForValue(a: RangeAnswer, b: RangeAnswer): boolean {
  return (
    typeof a.value === typeof b.value &&
    a.unit === b.unit &&
    a.prefix === b.prefix &&
    a.isDelta === b.isDelta &&
    a.error === b.error
  );
}

export const kCalculateRanges = defineRequest('ranges', rangeQuestions, answers<RangeAnswers>());
/** Their answers no longer matter. */
export const kCancelRanges = definePost('ranges.cancel', z.object({ ids: z.array(z.number()) }));
