/**
 * The mean of the newest values of a stream. A value that is not finite counts as missing: it takes its place in time and
 * nothing else. Without any value the mean is not a number.
 */
export class MovingAverager {
  protected buffer: Float32Array;
  /** Where the next value goes: in a full ring, the place of the oldest. */
  protected in = 0;
  protected sum = 0;
  protected count = 0;
  protected hasWrapped = false;

  constructor(length: number) {
    this.buffer = emptyRing(length);
  }

  get len(): number {
    return this.buffer.length;
  }

  push(value: number): void {
    const { buffer, in: place } = this;
    const leaving = buffer[place];
    buffer[place] = value;
    // As the ring keeps it, or the sum would drift away from the values in it.
    const stored = buffer[place];
    if (Number.isFinite(stored)) {
      this.count++;
      this.sum += stored;
    }
    if (Number.isFinite(leaving)) {
      this.count--;
      this.sum -= leaving;
    }
    this.in = place + 1;
    if (this.in === buffer.length) {
      this.in = 0;
      this.hasWrapped = true;
    }
  }

  getResult(): number {
    return this.sum / this.count;
  }

  /** Answers what the value has changed: the mean. */
  update(value: number): number {
    this.push(value);
    return this.getResult();
  }

  /** The newest values stay. */
  resize(newLength: number): void {
    const ring = emptyRing(newLength);
    if (ring.length === this.len) return;
    const older = this.hasWrapped ? this.buffer.subarray(this.in) : [];
    const stored = [...older, ...this.buffer.subarray(0, this.in)];
    const kept = stored.slice(-ring.length);
    ring.set(kept);
    this.buffer = ring;
    this.hasWrapped = kept.length === ring.length;
    this.in = this.hasWrapped ? 0 : kept.length;
    const numbers = kept.filter(Number.isFinite);
    this.count = numbers.length;
    this.sum = numbers.reduce((sum, value) => sum + value, 0);
  }
}

/** How fast the newest values of a stream rise, per second: the slope of the straight line that fits them best. */
export class MovingTrender extends MovingAverager {
  constructor(
    length: number,
    readonly samplePeriodSecs: number,
  ) {
    super(length);
  }

  /** Infinite until there are two values. */
  getSlope(): number {
    const { buffer, count, len } = this;
    if (count < 2) return Number.POSITIVE_INFINITY;
    // Counted from one of the values, so that a constant gives exactly 0 and its trend does not flicker.
    const base = buffer.find(Number.isFinite) ?? 0;
    let sumY = 0;
    let sumYT = 0;
    let sumT = 0;
    let sumTT = 0;
    for (let t = 0; t < len; t++) {
      const y = buffer[(this.in + t) % len] - base;
      if (!Number.isFinite(y)) continue;
      sumY += y;
      sumYT += y * t;
      sumT += t;
      sumTT += t * t;
    }
    const meanT = sumT / count;
    const variance = sumTT / count - meanT ** 2;
    const covariance = sumYT / count - (sumY / count) * meanT;
    return covariance / variance / this.samplePeriodSecs;
  }

  /** Answers the slope. */
  override update(value: number): number {
    this.push(value);
    return this.getSlope();
  }
}

const emptyRing = (length: number): Float32Array => new Float32Array(Math.max(1, length)).fill(Number.NaN);
