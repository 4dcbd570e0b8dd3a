const kLong = 1_000_000;

/** What goes through several loops does so in pieces of this length, which stay in the processor's cache. */
export const kSamplesInCache = 8192;

/**
 * A stretch of a signal's samples as doubles: `data[0]` is sample `first` of the block, `end` the number behind the last
 * one. Gaps are NaN, no value is infinite. It grows at its end and forgets its beginning.
 */
export class Samples {
  data = new Float64Array(64);
  first = 0;
  end = 0;

  constructor(first = 0) {
    this.first = first;
    this.end = first;
  }

  static of(values: ArrayLike<number>): Samples {
    const samples = new Samples();
    samples.data = Float64Array.from(values);
    samples.end = values.length;
    return samples;
  }

  /**
   * Makes room for `count` more and answers the place in `data` of the first of them; the caller writes them and moves
   * `end`. Samples before `keepFrom` may be forgotten.
   */
  grow(count: number, keepFrom: number): number {
    const at = this.end - this.first;
    if (at + count <= this.data.length) return at;
    const dropped = Math.min(Math.max(0, keepFrom - this.first), at);
    const needed = at - dropped + count;
    // Moving only a part of the array makes the cost of each sample constant; long ones have less to spare.
    const slack = needed > kLong ? 1.25 : 2;
    if (slack * needed <= this.data.length) {
      this.data.copyWithin(0, dropped, at);
    } else {
      const data = new Float64Array(Math.ceil(slack * needed));
      data.set(this.data.subarray(dropped, at));
      this.data = data;
    }
    this.first += dropped;
    return this.end - this.first;
  }

  push(value: number, keepFrom: number): void {
    const at = this.grow(1, keepFrom);
    this.data[at] = value;
    this.end++;
  }
}
