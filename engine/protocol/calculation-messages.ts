/** What page and service tell each other about everything that is computed from samples. */
import type { Expression } from 'engine/functions/calls/expression';
import { z } from 'zod';
import { UnitPrefix } from './enums';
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
      z.object({ variable: z.string(), value: anyNumber, written: anyNumber.optional() }),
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
  /** The part of that range that may be mere noise. */
  noise: anyNumber,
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
  /**
   * Seconds of the block for which its sources were there. Results may end earlier: some functions look ahead. Where they wait for an
   * event that is long overdue, the time ends there.
   */
  sourcesUntil: number;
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

/** Some things to be worked out of each of some ranges of one signal. */
const rangeQuestion = z.object({
  /** Given by the page, to be cancelled by. */
  id: z.number(),
  classNames: z.array(z.string()),
  /** The signal in each block that is concerned. */
  signals: z.array(signal),
  /** Of each range the number of its parts, and for each part the place of its signal, left and right in seconds of its block. */
  ranges: z.instanceof(Float64Array),
  /** Texts of the comments in each range; absent where no class needs them. */
  comments: z.array(z.array(z.string())).optional(),
  /** The delta reference: the place of its signal, and seconds in its block. */
  delta: z.object({ signal: z.number(), at: anyNumber }).optional(),
  preset: z.string(),
  detectionValue: anyNumber.optional(),
});
export type RangeQuestion = z.infer<typeof rangeQuestion>;

/** What a range has of one block. */
export interface AskedPart {
  /** Its place in the question. */
  signal: number;
  left: number;
  right: number;
}

export function* rangesIn({ ranges }: RangeQuestion): Generator<AskedPart[]> {
  for (let at = 0; at < ranges.length; ) {
    const parts: AskedPart[] = [];
    const end = at + 1 + 3 * (ranges[at] as number);
    for (at++; at < end; at += 3) {
      const [signal, left, right] = [ranges[at] as number, ranges[at + 1] as number, ranges[at + 2] as number];
      parts.push({ signal, left, right });
    }
    yield parts;
  }
}

export function packRanges(ranges: readonly (readonly AskedPart[])[]): Float64Array<ArrayBuffer> {
  const numbers: number[] = [];
  for (const parts of ranges) {
    numbers.push(parts.length);
    for (const { signal, left, right } of parts) numbers.push(signal, left, right);
  }
  return new Float64Array(numbers);
}

/** As it comes out of the catalogue, or why it does not. */
export interface RangeAnswer {
  value: number | string;
  unit: string;
  prefix: UnitPrefix;
  reference?: number;
  error?: string;
  /** Data that are still to come may change it. */
  isOpen?: boolean;
}

/** Without an error it says that there is nothing to tell. */
export function failedRange(error: string | undefined): RangeAnswer {
  return { value: '', unit: '', prefix: UnitPrefix.kNoPrefix, error };
}

/** Neighbouring ranges whose answers differ in nothing but their values. */
type AnswerRun = Omit<RangeAnswer, 'value'> & { values: Float64Array | string[] };

/** The answers for all ranges, in their order. */
export type RangeAnswers = AnswerRun[];

export function packAnswers(answers: readonly RangeAnswer[]): RangeAnswers {
  const runs: AnswerRun[] = [];
  for (let first = 0, end = 0; first < answers.length; first = end) {
    const one = answers[first] as RangeAnswer;
    while (end < answers.length && isSameButForValue(one, answers[end] as RangeAnswer)) end++;
    const values = answers.slice(first, end).map(({ value }) => value);
    const { unit, prefix, reference, error, isOpen } = one;
    const packed = typeof one.value === 'number' ? new Float64Array(values as number[]) : (values as string[]);
    runs.push({ unit, prefix, reference, error, isOpen, values: packed });
  }
  return runs;
}

export function unpackAnswers(runs: RangeAnswers): RangeAnswer[] {
  const answers: RangeAnswer[] = [];
  for (const { values, ...shared } of runs) {
    for (const value of values) answers.push({ value, ...shared });
  }
  return answers;
}

function isSameButForValue(a: RangeAnswer, b: RangeAnswer): boolean {
  return (
    typeof a.value === typeof b.value &&
    a.unit === b.unit &&
    a.prefix === b.prefix &&
    a.reference === b.reference &&
    a.error === b.error &&
    a.isOpen === b.isOpen
  );
}

/** Answered for each class. */
export const kCalculateRanges = defineRequest('ranges', rangeQuestion, answers<RangeAnswers[]>());
/** Its answers no longer matter. */
export const kCancelRanges = definePost('ranges.cancel', z.object({ id: z.number() }));
