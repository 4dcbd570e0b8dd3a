import type { CommentInfo } from 'engine/protocol/event-data';
import { z } from 'zod';
import type { SysEventType } from './enums';
import { answers, defineCall, defineEvent, definePost, defineRequest } from './message';
import type { RecordedBlock, StoredAnnotation } from './records';
import type { UnitValues } from './types';

/** A stretch of the samples of one channel in one recorded block. */
export const piece = z.object({
  /** The file's number; negative for what is sampled into memory. */
  store: z.number(),
  /** The block's number in the store, not its place in the recording. */
  block: z.number(),
  /** The channel's place in the block's setup. */
  place: z.number(),
  first: z.number(),
  end: z.number().optional(),
});
export type PieceRef = z.infer<typeof piece>;

/** Items of any number of channels: those of `reads[i]` are the next `counts[i]` of the answer's. */
export const kReadItems = defineRequest(
  'samples.items',
  z.object({
    reads: z.array(
      z.object({
        piece,
        level: z.union([z.literal(1), z.literal(10), z.literal(200), z.literal(8000)]),
        first: z.number(),
        count: z.number(),
      }),
    ),
  }),
  answers<{ items: Float32Array; counts: number[]; hitDiscarded: boolean[] }>(),
);

/**
 * The samples around one place, of several channels at once: `samples[i]` begins at `starts[i]` of the piece. Who waits for them gets
 * nothing when they take longer than somebody with a pointer does.
 */
export const kReadAround = defineCall(
  'samples.around',
  z.object({ places: z.array(z.object({ piece, sample: z.number() })), reach: z.number() }),
  answers<{ starts: number[]; samples: Float32Array[] }>(),
);

/** Smallest and largest sample of each range; NaN for none. */
export const kFindExtremes = defineRequest(
  'samples.extremes',
  z.object({ ranges: z.array(z.object({ piece, from: z.number(), to: z.number() })) }),
  answers<{ min: number; max: number }[]>(),
);

/** Exact items of a cut block are there; those answered before were the nearest ones. */
export const kLevelsMade = defineEvent('samples.levels', answers<Omit<PieceRef, 'end'>>());

export const kOpenMemory = definePost('memory.open', z.object({ store: z.number() }));
export const kCloseMemory = definePost('memory.close', z.object({ store: z.number() }));

/** The units of data to come, which the next block takes even if the page is dead by then. */
export const kSetNextUnits = definePost(
  'samples.units',
  z.object({ store: z.number(), units: z.record(z.string(), z.custom<UnitValues>()) }),
);

/** What the page added to a device's comment when it first saw it. Later changes belong to the user's actions. */
export const kCompleteComment = definePost(
  'samples.comment',
  z.object({ store: z.number(), comment: z.custom<StoredAnnotation>() }),
);

/** Everything a dataset tells, in order. What it changes stands beside it and holds from this event on. */
export interface DatasetEvent {
  store: number;
  type: SysEventType;
  data?: object;
  change?: BlockChange;
}
/** Of each channel, in base units: its last value, and the mean of its last tenth of a second. */
export interface NewestValues {
  last: Float32Array;
  mean: Float32Array;
}
export type BlockChange =
  | { kind: 'begun'; block: RecordedBlock }
  | { kind: 'grown'; block: number; ticks: number; newest: NewestValues }
  | { kind: 'ended'; block: number; ticks: number; isKept: boolean }
  /** A device made a comment, which is stored already; `info` are the other members of the event's data. */
  | { kind: 'commented'; block: number; comment: StoredAnnotation; info?: CommentInfo };
export const kDatasetEvent = defineEvent('dataset.event', answers<DatasetEvent>());
