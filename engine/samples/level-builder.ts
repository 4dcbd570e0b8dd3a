import { finerLevel, kCoarserLevels, kItemsPerBin, kItemsPerChunk, kLevels, type Level, writeExtremes } from './levels';

/** The part of a level that does not fill a stored piece yet. */
interface Tail {
  /** Number of the piece that it will become. */
  position: number;
  items: Float32Array;
  length: number;
  /** Items that have gone into a bin of the next level. */
  binned: number;
}

/**
 * Takes the samples of a series as they come, makes the coarser levels, and hands out each piece of each level once, when
 * it is complete. What is not complete yet is read with `openChunk`.
 */
export class LevelBuilder {
  samples = 0;
  isFinished = false;
  private readonly tails = new Map<Level, Tail>(
    kLevels.map(level => [level, { position: 0, items: new Float32Array(0), length: 0, binned: 0 }]),
  );

  constructor(private readonly onChunk: (level: Level, position: number, items: Float32Array) => void) {}

  /** `coarser` are the items that these samples add to each coarser level, where they were made elsewhere. */
  append(samples: Float32Array, coarser?: readonly Float32Array[]): void {
    this.samples += samples.length;
    this.add(1, samples, coarser !== undefined);
    for (const [i, items] of (coarser ?? []).entries()) this.add(kCoarserLevels[i] as Level, items, true);
  }

  /** Nothing more will come: the last bins count as they are. */
  finish(): void {
    if (this.isFinished) return;
    this.isFinished = true;
    for (const level of kCoarserLevels) {
      const finer = this.tail(finerLevel(level));
      if (finer.binned === finer.length) continue;
      const pair = new Float32Array(2);
      writeExtremes(finer.items, finer.binned, finer.length, pair, 0);
      finer.binned = finer.length;
      this.add(level, pair);
    }
    for (const level of kLevels) {
      const tail = this.tail(level);
      if (tail.length > 0) this.handOut(level, tail);
    }
  }

  /** Goes on behind pieces that were handed out earlier, when a series is read from a file: `items` are not handed out. */
  resume(level: Level, position: number, items: Float32Array): void {
    const tail = this.tail(level);
    tail.position = position;
    tail.length = items.length;
    tail.items = items.slice();
    const next = kCoarserLevels.find(coarser => finerLevel(coarser) === level);
    tail.binned = next ? items.length - (items.length % kItemsPerBin[next]) : 0;
    if (level === 1) this.samples = position * kItemsPerChunk[1] + items.length;
  }

  /** The items from the given piece on that were not handed out yet; undefined when the piece was. */
  openChunk(level: Level, position: number): Float32Array | undefined {
    const tail = this.tail(level);
    if (position < tail.position) return undefined;
    return position === tail.position ? tail.items.subarray(0, tail.length) : new Float32Array(0);
  }

  private tail(level: Level): Tail {
    return this.tails.get(level) as Tail;
  }

  private add(level: Level, items: Float32Array, hasBins = false): void {
    const tail = this.tail(level);
    const size = kItemsPerChunk[level];
    let taken = 0;
    while (taken < items.length) {
      if (hasBins && tail.length === 0 && items.length - taken >= size) {
        // A whole piece is handed out as it lies there.
        this.onChunk(level, tail.position++, items.subarray(taken, taken + size));
        taken += size;
        continue;
      }
      const count = Math.min(items.length - taken, size - tail.length);
      makeRoom(tail, tail.length + count, size);
      tail.items.set(items.subarray(taken, taken + count), tail.length);
      tail.length += count;
      taken += count;
      this.addBins(level, tail, hasBins);
      if (tail.length === size) this.handOut(level, tail);
    }
  }

  private addBins(level: Level, tail: Tail, hasBins = false): void {
    const next = kCoarserLevels.find(coarser => finerLevel(coarser) === level);
    if (!next) return;
    const size = kItemsPerBin[next];
    const bins = Math.floor((tail.length - tail.binned) / size);
    if (hasBins) tail.binned += bins * size;
    if (hasBins || bins === 0) return;
    const coarser = this.tail(next);
    for (let i = 0; i < bins; i++) {
      makeRoom(coarser, coarser.length + 2, kItemsPerChunk[next]);
      writeExtremes(tail.items, tail.binned, tail.binned + size, coarser.items, coarser.length);
      tail.binned += size;
      coarser.length += 2;
      if (coarser.length < kItemsPerChunk[next]) continue;
      this.addBins(next, coarser);
      this.handOut(next, coarser);
    }
    this.addBins(next, coarser);
  }

  private handOut(level: Level, tail: Tail): void {
    const { position, items, length } = tail;
    tail.position++;
    tail.items = new Float32Array(0);
    tail.length = 0;
    tail.binned = 0;
    this.onChunk(level, position, items.subarray(0, length));
  }
}

function makeRoom(tail: Tail, length: number, most: number): void {
  if (length <= tail.items.length) return;
  // A series that has filled a piece will fill the next one, too.
  const room = tail.position > 0 ? most : Math.max(length, 2 * tail.items.length);
  const larger = new Float32Array(Math.min(most, room));
  larger.set(tail.items.subarray(0, tail.length));
  tail.items = larger;
}
