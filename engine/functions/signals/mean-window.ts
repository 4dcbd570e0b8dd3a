import type { Samples } from './samples';
import { roomFor } from './sliding-window';

/**
 * Means of the samples in a window that moves forwards over a signal, or of their squares. It is kept in two parts, as
 * `SlidingWindow` says, and moved over a whole stretch in one loop: a call for each step would take longer than the step.
 */
export class MeanWindow {
  private oldSums = new Float64Array(0);
  private oldCounts = new Uint32Array(0);
  private oldFirst = 0;
  private border = 0;
  private right = 0;
  private newSum = 0;
  private newCount = 0;

  constructor(private readonly isOfSquares = false) {}

  /**
   * Writes the mean of up to `half` samples on both sides of each sample `from … to)`, none before `least`; gaps stay gaps.
   * Each call goes on behind the one before.
   */
  write(x: Samples, half: number, from: number, to: number, results: Float64Array, at: number, least = x.first): void {
    const { data, first } = x;
    const { isOfSquares } = this;
    const length = 2 * half + 1;
    let { oldSums, oldCounts, newSum, newCount } = this;
    // Places in `data`: small whole numbers, unlike those in the block, which would make each step twice as long.
    const begin = (least - first) | 0;
    const end = (x.end - first) | 0;
    const stop = (to - first) | 0;
    const toResult = (at - from + first) | 0;
    let oldFirst = (this.oldFirst - first) | 0;
    // What lies further back than the window is all the same.
    let border = Math.max(begin - 1, this.border - first) | 0;
    let right = Math.max(begin - 1, this.right - first) | 0;
    for (let i = (from - first) | 0; i < stop; i++) {
      const own = data[i];
      if (Number.isNaN(own)) {
        results[i + toResult] = own;
        continue;
      }
      const left = i - half > begin ? i - half : begin;
      const wanted = i + half < end ? i + half + 1 : end;
      if (right < left) {
        right = left;
        border = left;
        newSum = 0;
        newCount = 0;
      }
      for (; right < wanted; right++) {
        const value = data[right];
        if (Number.isNaN(value)) continue;
        newSum += isOfSquares ? value * value : value;
        newCount++;
      }
      if (left > border) {
        this.makeOld(data, left, wanted);
        oldSums = this.oldSums;
        oldCounts = this.oldCounts;
        oldFirst = left;
        border = wanted;
        newSum = 0;
        newCount = 0;
      }
      const old = left - oldFirst;
      const count = left < border ? oldCounts[old] + newCount : newCount;
      results[i + toResult] = (left < border ? oldSums[old] + newSum : newSum) / count;
      if (count < length) continue;
      // Without a gap in the window nothing but the sums changes, until one comes in or the older part is used up.
      const last = Math.min(stop, end - half, border + half) - 1;
      const toOld = -half - oldFirst;
      for (; i < last; i++, right++, newCount++) {
        const value = data[right];
        if (Number.isNaN(value)) break;
        newSum += isOfSquares ? value * value : value;
        results[i + 1 + toResult] = (oldSums[i + 1 + toOld] + newSum) / length;
      }
    }
    this.oldFirst = oldFirst + first;
    this.border = border + first;
    this.right = right + first;
    this.newSum = newSum;
    this.newCount = newCount;
  }

  /** For each sample what it and those behind it come to. */
  private makeOld(data: Float64Array, from: number, to: number): void {
    const length = to - from;
    const sums = roomFor(this.oldSums, length);
    const counts = this.oldCounts.length >= length ? this.oldCounts : new Uint32Array(sums.length);
    this.oldSums = sums;
    this.oldCounts = counts;
    const { isOfSquares } = this;
    let sum = 0;
    let count = 0;
    for (let i = length - 1; i >= 0; i--) {
      const value = data[from + i];
      if (!Number.isNaN(value)) {
        sum += isOfSquares ? value * value : value;
        count++;
      }
      sums[i] = sum;
      counts[i] = count;
    }
  }
}
