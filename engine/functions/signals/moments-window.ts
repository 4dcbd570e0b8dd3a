import { roomFor, SlidingWindow } from './sliding-window';

/**
 * Sums of powers of the places in a moving window, and of the samples times these powers: what least-squares lines and
 * parabolas need. Places are counted from the border of the window's two parts, in window lengths, so powers stay small.
 */
export class MomentsWindow extends SlidingWindow {
  /** Sums of place⁰, place¹, …, then of sample · place⁰, sample · place¹, … */
  readonly sums: Float64Array;
  private readonly newSums: Float64Array;
  private oldSums = new Float64Array(0);
  private readonly powers: number;
  private borderAt = 0;

  /** Of `degree` 1 for lines, 2 for parabolas. */
  constructor(
    private readonly degree: 1 | 2,
    private readonly length: number,
  ) {
    super();
    this.powers = 2 * degree + 1;
    this.sums = new Float64Array(this.powers + degree + 1);
    this.newSums = new Float64Array(this.sums.length);
  }

  /** The place of a sample as the sums count it. */
  placeOf(sample: number): number {
    return (sample - this.borderAt) / this.length;
  }

  protected clearNew(border: number): void {
    this.newSums.fill(0);
    this.borderAt = border;
  }

  protected addNew(data: Float64Array, from: number, to: number, before: number): void {
    for (let i = from; i < to; i++) this.add(this.newSums, (i - from + before) / this.length, data[i]);
  }

  protected makeOld(data: Float64Array, from: number, to: number): void {
    const width = this.sums.length;
    this.oldSums = roomFor(this.oldSums, (to - from) * width);
    const { oldSums, sums } = this;
    sums.fill(0);
    for (let i = to - 1; i >= from; i--) {
      this.add(sums, (i - to) / this.length, data[i]);
      const at = (i - from) * width;
      for (let j = 0; j < width; j++) oldSums[at + j] = sums[j];
    }
  }

  protected join(old: number): void {
    const { sums, newSums, oldSums } = this;
    const at = old * sums.length;
    if (old < 0) for (let j = 0; j < sums.length; j++) sums[j] = newSums[j];
    else for (let j = 0; j < sums.length; j++) sums[j] = oldSums[at + j] + newSums[j];
    this.count = sums[0];
  }

  private add(sums: Float64Array, place: number, value: number): void {
    if (Number.isNaN(value)) return;
    const { powers, degree } = this;
    let power = 1;
    for (let j = 0; j < powers; j++) {
      sums[j] += power;
      if (j <= degree) sums[powers + j] += power * value;
      power *= place;
    }
  }
}
