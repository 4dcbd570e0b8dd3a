/**
 * The mean of the newest values, of which missing ones (not a number) take their place in time and do not count. Without any
 * value the mean is not a number either.
 */
export class MovingAverager {
  protected len: number;
  protected buffer: Float32Array;
  /** Where the next value goes, which is where the oldest one stands once the ring is full. */
  protected in = 0;
  protected sum = 0;
  protected count = 0;
  protected hasWrapped = false;

  constructor(length: number) {
    this.len = Math.max(1, length);
    this.buffer = emptySlots(this.len);
  }

  get length(): number {
    return this.len;
  }

  push(value: number): void {
    const { buffer } = this;
    const leaving = buffer[this.in] as number;
    buffer[this.in] = Number.isFinite(value) ? value : Number.NaN;
    // As it is kept: what is added must be what is taken away again, or a rest would stay for ever.
    const entering = buffer[this.in] as number;
    if (!Number.isNaN(entering)) {
      this.count++;
      this.sum += entering;
    }
    if (!Number.isNaN(leaving)) {
      this.count--;
      this.sum -= leaving;
    }
    if (++this.in < this.len) return;
    this.in = 0;
    this.hasWrapped = true;
  }

  getResult(): number {
    return this.sum / this.count;
  }

  update(value: number): number {
    this.push(value);
    return this.getResult();
  }

  /** Keeps the newest values. */
  resize(newLength: number): void {
    const length = Math.max(1, newLength);
    if (length === this.len) return;
    const { buffer } = this;
    const stored = this.hasWrapped
      ? [...buffer.subarray(this.in), ...buffer.subarray(0, this.in)]
      : [...buffer.subarray(0, this.in)];
    const kept = stored.slice(-length);
    this.len = length;
    this.buffer = emptySlots(length);
    this.buffer.set(kept);
    this.hasWrapped = kept.length === length;
    this.in = this.hasWrapped ? 0 : kept.length;
    const numbers = kept.filter(value => !Number.isNaN(value));
    this.count = numbers.length;
    this.sum = numbers.reduce((sum, value) => sum + value, 0);
  }
}

const emptySlots = (length: number): Float32Array => new Float32Array(length).fill(Number.NaN);

/** How fast the newest values rise: the slope of the straight line that fits them best, per second. */
export class MovingTrender extends MovingAverager {
  constructor(
    length: number,
    private readonly samplePeriodSecs: number,
  ) {
    super(length);
  }

  /** Infinite with fewer than two values. */
  getSlope(): number {
    const { buffer, count, len } = this;
    if (count < 2) return Number.POSITIVE_INFINITY;
    let sumYT = 0;
    let sumT = 0;
    let sumTT = 0;
    for (let t = 0; t < len; t++) {
      const y = buffer[(this.in + t) % len] as number;
      if (Number.isNaN(y)) continue;
      sumYT += y * t;
      sumT += t;
      sumTT += t * t;
    }
    const meanT = sumT / count;
    const variance = sumTT / count - meanT * meanT;
    const covariance = sumYT / count - (this.sum / count) * meanT;
    return covariance / variance / this.samplePeriodSecs;
  }

  override update(value: number): number {
    this.push(value);
    return this.getSlope();
  }
}
