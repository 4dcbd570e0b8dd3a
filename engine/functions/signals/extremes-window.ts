import type { Samples } from './samples';

/**
 * The largest sample in a window that moves forwards over a signal. It keeps only those that can still become the largest, each
 * smaller than the one before: few, however long the window is, unless the signal does nothing but fall.
 */
export class LargestWindow {
  /** A ring, whose length is a power of two. */
  private values = new Float64Array(16);
  private places = new Float64Array(16);
  private first = 0;
  private count = 0;
  private right = 0;

  /** Of −1: the smallest one. */
  constructor(private readonly sign: 1 | -1) {}

  /** Writes the largest of up to `half` samples on both sides of each sample `from … to)`; where there is none, something else. */
  write(x: Samples, half: number, from: number, to: number, results: Float64Array, at: number): void {
    const { sign } = this;
    let { values, places, first, count } = this;
    let mask = values.length - 1;
    let right = Math.max(this.right, x.first);
    for (let k = from; k < to; k++) {
      const stop = k + half < x.end ? k + half + 1 : x.end;
      for (; right < stop; right++) {
        const value = sign * x.data[right - x.first];
        if (Number.isNaN(value)) continue;
        while (count > 0 && values[(first + count - 1) & mask] <= value) count--;
        if (count > mask) {
          this.first = first;
          this.grow();
          ({ values, places, first } = this);
          mask = values.length - 1;
        }
        const place = (first + count++) & mask;
        values[place] = value;
        places[place] = right;
      }
      while (count > 0 && places[first] < k - half) {
        first = (first + 1) & mask;
        count--;
      }
      results[at + k - from] = sign * values[first];
    }
    this.first = first;
    this.count = count;
    this.right = right;
  }

  private grow(): void {
    const { values, places, first } = this;
    this.values = new Float64Array(2 * values.length);
    this.places = new Float64Array(2 * values.length);
    this.values.set(values.subarray(first));
    this.values.set(values.subarray(0, first), values.length - first);
    this.places.set(places.subarray(first));
    this.places.set(places.subarray(0, first), values.length - first);
    this.first = 0;
  }
}
