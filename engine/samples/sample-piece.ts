import { itemCount, kItemsPerChunk, type Level, writeExtremes } from './levels';
import {
  addMoments,
  addSummary,
  chunkOfSample,
  kSamplesPerMoments,
  noSamples,
  type SampleSummary,
  summarise,
  unpackMoments,
} from './moments';
import { readItems, type SampleSource } from './sample-source';

/** So few samples lie close together in a file: reading them costs no more than reading a few items of a coarse level. */
const kFewSamples = 8000;

/** For samples that are only looked at: making an array takes longer than looking at a thousand of them. */
const spare = new Float32Array(kItemsPerChunk[1]);

/** Levels counted from a sample inside the source's own bins, made once because they need every sample. */
export interface ShiftedLevels {
  /** All items from `firstSample` to the end of the source; undefined when they are not made yet. */
  get(level: 200 | 8000, firstSample: number): SampleSource | undefined;
}

export interface ReadItems {
  items: number;
  /** Older data was discarded; its place is filled with gaps. */
  hitDiscarded: boolean;
  /** False when the items are those of the nearest bins: no extreme is missing, but some may stand in two items. */
  isExact: boolean;
}

/**
 * A stretch of a source: what is left of a recorded block after data was deleted around it. Its bins are counted from its
 * own first sample. The whole of a source is the piece from 0 on.
 */
export class SamplePiece {
  constructor(
    private readonly source: SampleSource,
    readonly firstSample: number,
    /** Samples up to the end of the piece; a filling block has no end yet. */
    private readonly end: number | undefined,
    private readonly shifted?: ShiftedLevels,
  ) {}

  get samples(): number {
    return Math.max(0, Math.min(this.end ?? Number.POSITIVE_INFINITY, this.source.samples) - this.firstSample);
  }

  get isFinished(): boolean {
    return this.source.isFinished || (this.end !== undefined && this.end <= this.source.samples);
  }

  itemCount(level: Level): number {
    return itemCount(level, this.samples, this.isFinished);
  }

  read(level: Level, firstItem: number, count: number, into: Float32Array): ReadItems {
    const first = Math.max(0, firstItem);
    const items = Math.max(0, Math.min(count, into.length, this.itemCount(level) - first));
    if (items === 0) return { items: 0, hitDiscarded: false, isExact: true };
    if (level === 1) {
      const { discarded } = readItems(this.source, 1, this.firstSample + first, items, into);
      return { items, hitDiscarded: discarded > 0, isExact: true };
    }
    // Whole bins only, since an odd first item begins in the middle of one.
    const firstBin = Math.floor(first / 2);
    const lastBin = Math.ceil((first + items) / 2);
    const pairs = new Float32Array(2 * (lastBin - firstBin));
    const found = this.readBins(level, firstBin, lastBin, pairs);
    into.set(pairs.subarray(first - 2 * firstBin, first - 2 * firstBin + items));
    return { items, ...found };
  }

  /** The sample at this place of the piece; NaN outside and for gaps. */
  sample(index: number): number {
    if (index < 0 || index >= this.samples) return Number.NaN;
    const value = new Float32Array(1);
    readItems(this.source, 1, this.firstSample + index, 1, value);
    return value[0] as number;
  }

  /** Smallest and largest of the samples `from … to)`, NaN for both when there are none. Reads few samples of a long range. */
  extremes(from: number, to: number): { min: number; max: number } {
    const found = { min: Number.POSITIVE_INFINITY, max: Number.NEGATIVE_INFINITY };
    const first = this.firstSample + Math.max(0, from);
    const end = this.firstSample + Math.min(to, this.samples);
    if (end - first > kFewSamples) this.widen(found, 8000, first, end);
    else this.widenBy(found, 1, first, end);
    return found.min <= found.max ? found : { min: Number.NaN, max: Number.NaN };
  }

  /** Of the samples `from … to)`. Reads few samples of a long range. */
  summary(from: number, to: number): SampleSummary {
    const found = noSamples();
    const end = this.firstSample + Math.min(to, this.samples);
    const first = this.firstSample + Math.max(0, from);
    for (let at = first; at < end; ) {
      const position = chunkOfSample(at);
      const start = position * kItemsPerChunk[1];
      const stop = Math.min(end, start + kItemsPerChunk[1]);
      const firstBin = Math.ceil((at - start) / kSamplesPerMoments);
      const endBin = Math.floor((stop - start) / kSamplesPerMoments);
      const packed = firstBin < endBin ? this.source.moments?.(position) : undefined;
      if (packed) {
        this.addSamples(found, at, start + firstBin * kSamplesPerMoments);
        for (let bin = firstBin; bin < endBin; bin++) addMoments(found, unpackMoments(packed, bin));
        this.addSamples(found, start + endBin * kSamplesPerMoments, stop);
      } else {
        this.addSamples(found, at, stop);
      }
      at = stop;
    }
    const [firstBin, endBin] = [Math.ceil(first / kSamplesPerMoments), Math.floor(end / kSamplesPerMoments)];
    this.widen(found, 8000, firstBin * kSamplesPerMoments, endBin * kSamplesPerMoments);
    return found;
  }

  private addSamples(found: SampleSummary, from: number, to: number): void {
    if (to <= from) return;
    const { items } = readItems(this.source, 1, from, to - from, spare);
    addSummary(found, summarise(spare, 0, items));
  }

  private readBins(
    level: 10 | 200 | 8000,
    firstBin: number,
    lastBin: number,
    into: Float32Array,
  ): { hitDiscarded: boolean; isExact: boolean } {
    const binSize = 2 * level;
    const sampleAt = this.firstSample + firstBin * binSize;
    const end = this.firstSample + this.samples;
    // The source's own last bin is longer than the piece's when data behind it was deleted.
    const endsInsideBin = lastBin * binSize > this.samples && end < this.source.samples;
    const wholeBins = endsInsideBin ? lastBin - 1 : lastBin;
    const wholeItems = 2 * (wholeBins - firstBin);
    let hitDiscarded = false;
    let isExact = true;

    if (wholeItems > 0) {
      const shifted = level === 10 || sampleAt % binSize === 0 ? undefined : this.shifted?.get(level, this.firstSample);
      if (sampleAt % binSize === 0) {
        hitDiscarded = readItems(this.source, level, (2 * sampleAt) / binSize, wholeItems, into).discarded > 0;
      } else if (level === 10) {
        hitDiscarded = this.binSamples(sampleAt, Math.min(end, sampleAt + (wholeItems / 2) * binSize), into);
      } else if (shifted) {
        readItems(shifted, level, 2 * firstBin, wholeItems, into);
      } else {
        isExact = false;
        this.mergeTouchedBins(level, sampleAt, wholeItems / 2, into);
      }
    }
    if (endsInsideBin) {
      const from = this.firstSample + wholeBins * binSize;
      this.binRest(from, end, into, wholeItems);
    }
    return { hitDiscarded, isExact };
  }

  /** Bins of 20 samples, made from the samples themselves. */
  private binSamples(from: number, to: number, into: Float32Array): boolean {
    const samples = new Float32Array(to - from);
    const { discarded } = readItems(this.source, 1, from, samples.length, samples);
    for (let at = 0, item = 0; at < samples.length; at += 20, item += 2) {
      writeExtremes(samples, at, Math.min(at + 20, samples.length), into, item);
    }
    return discarded > 0;
  }

  /** Each new bin touches two of the source's; together they hold every extreme. */
  private mergeTouchedBins(level: 200 | 8000, from: number, bins: number, into: Float32Array): void {
    const firstItem = 2 * Math.floor(from / (2 * level));
    const touched = new Float32Array(2 * (bins + 1)).fill(Number.NaN);
    readItems(this.source, level, firstItem, touched.length, touched);
    for (let i = 0; i < bins; i++) writeExtremes(touched, 2 * i, 2 * i + 4, into, 2 * i);
  }

  /** The last bin of a piece that ends inside a bin of the source. */
  private binRest(from: number, to: number, into: Float32Array, at: number): void {
    const samples = new Float32Array(to - from);
    readItems(this.source, 1, from, samples.length, samples);
    writeExtremes(samples, 0, samples.length, into, at);
  }

  /** Whole bins of the level count at once; what is left on both sides is looked at more closely. */
  private widen(found: { min: number; max: number }, level: 1 | 200 | 8000, from: number, to: number): void {
    if (to <= from) return;
    if (level === 1) {
      this.widenBy(found, 1, from, to);
      return;
    }
    const binSize = 2 * level;
    const firstBin = Math.ceil(from / binSize);
    const endBin = Math.floor(to / binSize);
    const finer = level === 8000 ? 200 : 1;
    if (endBin <= firstBin) {
      this.widen(found, finer, from, to);
      return;
    }
    this.widen(found, finer, from, firstBin * binSize);
    this.widenBy(found, level, 2 * firstBin, 2 * endBin);
    this.widen(found, finer, endBin * binSize, to);
  }

  private widenBy(found: { min: number; max: number }, level: Level, firstItem: number, endItem: number): void {
    for (let item = firstItem; item < endItem; item += spare.length) {
      const { items } = readItems(this.source, level, item, Math.min(spare.length, endItem - item), spare);
      for (let i = 0; i < items; i++) {
        const value = spare[i] as number;
        if (value < found.min) found.min = value;
        if (value > found.max) found.max = value;
      }
      if (items === 0) return;
    }
  }
}
