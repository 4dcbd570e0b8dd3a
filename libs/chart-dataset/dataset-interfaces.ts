/** What the dataset's parts and their users share: levels of detail, chunk requests, and the engine's special positions. */
import { TRecordIndexConsts, TTickIndexConsts } from 'engine/protocol/enums';
import { requireCloneable } from 'libs/varn-interfaces/cloneable';
import type { Chunk } from './chunk';
import type { Signal } from './signal';
import type { SignalId } from './signal-id';
import type { SubjectDescriptor } from './subject-descriptor';

/**
 * An item is one float. In full detail it is a sample; at the coarser levels two items in a row are the smallest and the
 * largest value of a run of samples, in the order in which they occur, and each stands for half of that run.
 */
export enum SamplesPerItem {
  k1To1 = 1,
  k20To1 = 10,
  k400To1 = 200,
  k16000To1 = 8000,
}

export const kItemsPerZorbelPix = 2;
export const kBytesPerFloat = 4;

/** The block that describes what will be recorded next. */
export const kPrototypeBlock = TRecordIndexConsts.kPrototypeRecord;
/** Behind every block there is. */
export const kLastBlockIndex = TRecordIndexConsts.kInvalidRecord;
/** The end of a block, however long it is. */
export const kBlockEndOffset = TTickIndexConsts.kRecordEndOffset;

/** A request for one chunk of a signal in a block, and then its answer. */
export class ChunkDescriptor {
  constructor(
    readonly datasetId: string,
    readonly blockIndex: number,
    readonly channelId: SignalId,
    /** Counted at this level from the block's start. */
    readonly rangeStartItem: number,
    readonly rangeLengthItems: number,
    readonly samplesPerItem: SamplesPerItem,
    /** The chunk's place in the cache of this level. */
    readonly chunkIndex: number,
    /** Belongs to the cache; the fetch sets the one that it filled. */
    public chunk?: Chunk,
  ) {}

  /** All that the view lacks of the signal in this block, with this chunk. Absent while it follows what is recorded. */
  allInView?: () => Iterable<ChunkDescriptor>;
}

export enum FetchAbortReason {
  kAlreadyInProgress = 0,
  kFailed = 1,
}

/** By this id an object of unknown kind is asked for its dataset. */
export const IDataset = { iid: '2dd03661-d8c9-405c-bef9-0050deca1dc6' } as const;

export function isSignal(object: unknown): object is Signal {
  const signal = object as Partial<Signal> | null | undefined;
  return typeof signal?.setCalculation === 'function' && typeof signal.setColorIndex === 'function';
}

export function isSubjectDescriptor(object: unknown): object is SubjectDescriptor {
  const subject = object as Partial<SubjectDescriptor> | null | undefined;
  return subject?.displayName !== undefined && subject.name !== undefined;
}

/** No subject given counts as one without a name. */
export const descriptorsEqual = (a: SubjectDescriptor | undefined, b: SubjectDescriptor | undefined): boolean =>
  a ? a.equals(b) : !b;

export const subjectDescriptorsAreEqual = (
  s1: SubjectDescriptor | undefined,
  s2: SubjectDescriptor | undefined,
): boolean => (s1 && s2 ? s1.equals(s2) : !s1 && !s2);

/** The signals of a dataset, which a clone of the dataset copies; throws for anything else. */
export const requireSignalsCloneable = requireCloneable;
