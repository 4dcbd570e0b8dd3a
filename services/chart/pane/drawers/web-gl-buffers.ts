/** The copies of sample data in graphics memory. */
import { kMaxNumberOfChunks } from 'libs/chart-dataset/chunk';
import { Discarder, type Handle } from 'libs/utility/discarder';
import type { BufferInfo } from 'twgl.js';

/**
 * Twice as many as there can be chunks with data: a buffer whose chunk has lost its data is never drawn again, and would only
 * take memory from the others.
 */
export const kMaxNumberOfWebGlBuffers = 2 * kMaxNumberOfChunks;
export const kSizeofYValueInBytes = 4;
/** Each value is there once for every corner of the stroke that begins at it: WebGL 1 cannot repeat it by itself. */
export const kVerticesPerItem = 4;
export const kItemSizeInBytes = kVerticesPerItem * kSizeofYValueInBytes;
/** Strokes look at the values beside them too. Those before the first and behind the last one may say anything. */
export const kItemsBefore = 2;
export const kItemsAround = 4;

/** A buffer of values, and how much of it is in use. Lengths count values. */
export class WebGlBufferHolder {
  nonOverlappedDataLengthAsFloats = 0;
  /** Behind the chunk's own values stands the one to which its line leads. */
  hasOverlap = false;
  /** How many items of the chunk each value stands for. */
  reduction = 1;

  constructor(
    readonly buffer: BufferInfo,
    readonly spaceAsFloats: number,
  ) {}
}

export type WebGlBufferHandle = Handle<WebGlBufferHolder>;

/** Shared by all charts of the window. */
export const webGlBufferDiscarder = new Discarder<WebGlBufferHolder>(kMaxNumberOfWebGlBuffers);

/** Every chunk makes its buffer again when it is next drawn. */
export const reclaimWebGlChunks = (): void => webGlBufferDiscarder.reclaimBlocksForTesting();
