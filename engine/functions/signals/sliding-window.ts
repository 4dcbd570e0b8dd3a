import type { Samples } from './samples';

/**
 * What is known of the samples in a window that moves forwards over a signal, in constant time for each step. The window
 * is kept in two parts: for each sample of the older part what it and those behind it in that part come to, and one total
 * of the newer part. So nothing is ever taken away from a sum, and a large value leaves no trace once it is out.
 */
export abstract class SlidingWindow {
  /** Valid samples in the window. */
  count = 0;
  private oldFirst = 0;
  private border = 0;
  private right = 0;

  /** Both ends may only move forwards. */
  moveTo(samples: Samples, left: number, right: number): void {
    const { data, first } = samples;
    if (this.right < left) {
      this.right = left;
      this.border = left;
      this.clearNew(left);
    }
    if (this.right < right) {
      this.addNew(data, this.right - first, right - first, this.right - this.border);
      this.right = right;
    }
    if (left > this.border) {
      this.makeOld(data, left - first, right - first);
      this.oldFirst = left;
      this.border = right;
      this.clearNew(right);
    }
    this.join(left < this.border ? left - this.oldFirst : -1);
  }

  /** Begins a newer part behind the older one, at sample `border`. */
  protected abstract clearNew(border: number): void;
  /** Adds `data[from … to)` to the newer part, which holds `before` samples by now. */
  protected abstract addNew(data: Float64Array, from: number, to: number, before: number): void;
  /** Makes `data[from … to)` the older part. */
  protected abstract makeOld(data: Float64Array, from: number, to: number): void;
  /** The whole window is the older part from this place on and the newer part; −1: the newer part alone. */
  protected abstract join(old: number): void;
}

/** An array at least as long, the present one where it can be. */
export function roomFor(array: Float64Array<ArrayBuffer>, length: number): Float64Array<ArrayBuffer> {
  return array.length >= length ? array : new Float64Array(Math.ceil(length * 1.25));
}

/** Population deviation: parts are joined by their means, so an offset costs no digits. */
export class DeviationWindow extends SlidingWindow {
  deviation = Number.NaN;
  private oldCounts = new Float64Array(0);
  private oldMeans = new Float64Array(0);
  private oldSquares = new Float64Array(0);
  private newCount = 0;
  private newMean = 0;
  private newSquares = 0;

  protected clearNew(): void {
    this.newCount = 0;
    this.newMean = 0;
    this.newSquares = 0;
  }

  protected addNew(data: Float64Array, from: number, to: number): void {
    for (let i = from; i < to; i++) {
      const value = data[i];
      if (Number.isNaN(value)) continue;
      const distance = value - this.newMean;
      this.newMean += distance / ++this.newCount;
      this.newSquares += distance * (value - this.newMean);
    }
  }

  protected makeOld(data: Float64Array, from: number, to: number): void {
    const length = to - from;
    this.oldCounts = roomFor(this.oldCounts, length);
    this.oldMeans = roomFor(this.oldMeans, length);
    this.oldSquares = roomFor(this.oldSquares, length);
    let count = 0;
    let mean = 0;
    let squares = 0;
    for (let i = length - 1; i >= 0; i--) {
      const value = data[from + i];
      if (!Number.isNaN(value)) {
        const distance = value - mean;
        mean += distance / ++count;
        squares += distance * (value - mean);
      }
      this.oldCounts[i] = count;
      this.oldMeans[i] = mean;
      this.oldSquares[i] = squares;
    }
  }

  protected join(old: number): void {
    const oldCount = old < 0 ? 0 : this.oldCounts[old];
    this.count = oldCount + this.newCount;
    let squares = this.newSquares;
    if (oldCount > 0) {
      const distance = this.oldMeans[old] - this.newMean;
      squares += this.oldSquares[old] + (distance * distance * oldCount * this.newCount) / this.count;
    }
    this.deviation = Math.sqrt(squares / this.count);
  }
}
