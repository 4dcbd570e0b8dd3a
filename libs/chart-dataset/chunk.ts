import { Discarder, type Handle } from 'libs/utility/discarder';
import { kBytesPerFloat } from './dataset-interfaces';

/**
 * Even, since two items in a row belong together at the coarser levels, and as many as the engine keeps in a row of its
 * files. Whoever looks at a new place waits for whole chunks: in larger ones most of what comes is beside the view.
 */
export const NUMBER_OF_ITEMS_PER_CHUNK = 4000;
/** From this the trace formats size their tables. */
export const MAX_NUMBER_OF_ITEMS_PER_CHUNK = NUMBER_OF_ITEMS_PER_CHUNK;
/** 128 MB: a view at its worst zoom needs 34 chunks of each signal. */
export const kMaxNumberOfChunks = 8192;

/** A buffer of floats, the first of which are in use. Full once nothing more will come. */
export class ChunkData {
  private data: Float32Array<ArrayBuffer>;
  private isFull = false;

  constructor(spaceAsFloats: number) {
    this.data = noneOf(new ArrayBuffer(spaceAsFloats * kBytesPerFloat));
  }

  /** Keeps the buffer when it is large enough. */
  setEmpty(spaceAsFloats: number): void {
    const { buffer } = this.data;
    const isEnough = this.sizeAsFloats() >= spaceAsFloats;
    this.data = noneOf(isEnough ? buffer : new ArrayBuffer(spaceAsFloats * kBytesPerFloat));
    this.isFull = false;
  }

  getIsFull(): boolean {
    return this.isFull;
  }
  setFull(isFull: boolean): void {
    this.isFull = isFull;
  }

  isEmpty(): boolean {
    return this.data.length === 0;
  }
  get(): Float32Array<ArrayBuffer> {
    return this.data;
  }
  /** A view from the buffer's beginning. */
  set(data: Float32Array<ArrayBuffer>): void {
    this.data = data;
  }
  lengthUsedAsFloats(): number {
    return this.data.length;
  }
  sizeAsFloats(): number {
    return this.data.buffer.byteLength / kBytesPerFloat;
  }

  back(): number | undefined {
    return this.data.at(-1);
  }
  /** NaN behind the floats in use. */
  getFloatDataValue(index: number): number {
    return this.data[index] ?? Number.NaN;
  }
}

/** Shared by the whole window, so that its memory stays bounded however much of its recordings is looked at. */
export const chunkDataDiscarder = new Discarder<ChunkData>(kMaxNumberOfChunks);

/**
 * A place in a cache for a stretch of a signal at one level. The pool may take its data away at any time; it is empty then,
 * and fetched again when it is next needed.
 */
export class Chunk {
  private dataHandle: Handle<ChunkData> | undefined;
  /** The copy in graphics memory, made by whoever draws. */
  webGlBufferHandle: Handle<unknown> | undefined;
  isCleared = false;

  /** Answers the buffer to be written into. Its handle is a new one: nobody else has it. */
  createOrReuseChunkData(spaceAsFloats: number): ArrayBuffer {
    const handle = chunkDataDiscarder.createOrReuseObject();
    this.dataHandle = handle;
    if (handle.obj) handle.obj.setEmpty(spaceAsFloats);
    else handle.obj = new ChunkData(spaceAsFloats);
    return handle.obj.get().buffer;
  }

  getDataHandle(): Handle<ChunkData> | undefined {
    return this.dataHandle;
  }
  setDataHandle(handle: Handle<ChunkData>): void {
    this.dataHandle = handle;
  }

  getIsFull(): boolean {
    return this.dataHandle?.obj?.getIsFull() ?? false;
  }
  isEmpty(): boolean {
    return this.dataHandle?.obj?.isEmpty() ?? true;
  }
  get(): Float32Array<ArrayBuffer> | null {
    return this.dataHandle?.obj?.get() ?? null;
  }
  lengthUsedAsFloats(): number {
    return this.dataHandle?.obj?.lengthUsedAsFloats() ?? 0;
  }
  sizeAsFloats(): number {
    return this.dataHandle?.obj?.sizeAsFloats() ?? 0;
  }
  back(): number | undefined {
    return this.dataHandle?.obj?.back();
  }
  getFloatDataValue(index: number): number {
    return this.dataHandle?.obj?.getFloatDataValue(index) ?? Number.NaN;
  }

  /** Once in a chunk's life: the engine has discarded what it held. What is fetched afterwards stays. */
  clear(): void {
    if (this.isCleared) return;
    if (this.dataHandle) this.dataHandle.obj = null;
    this.clearWebGL();
    this.isCleared = true;
  }

  clearWebGL(): void {
    if (this.webGlBufferHandle) this.webGlBufferHandle.obj = null;
  }
}

const noneOf = (buffer: ArrayBuffer) => new Float32Array(buffer, 0, 0);
