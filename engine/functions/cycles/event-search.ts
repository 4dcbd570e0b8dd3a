import type { Samples } from '../signals/samples';

/**
 * Looks for events in a stretch of a signal without gaps. Samples are handed over as they come; an event is reported as
 * soon as nothing can change it any more, so a live search finds what a later one finds.
 */
export interface EventSearch {
  /** The event that will be reported if the signal only falls from now on; −1 for none. */
  readonly candidate: number;
  /** All other events to come lie at or behind this sample. */
  readonly openFrom: number;
  /** Samples from here on are read again. */
  readonly keepFrom: number;
  /** Looks at all samples known by now. `isComplete`: the stretch ends with them. */
  search(samples: Samples, isComplete: boolean, report: (sample: number) => void): void;
}

/** An event wherever the signal reaches the threshold from below. */
export class RiseSearch implements EventSearch {
  readonly candidate = -1;
  openFrom: number;

  constructor(
    private readonly threshold: number,
    first: number,
  ) {
    this.openFrom = first;
  }

  get keepFrom(): number {
    return this.openFrom - 1;
  }

  search({ data, first, end }: Samples, _isComplete: boolean, report: (sample: number) => void): void {
    const { threshold } = this;
    for (let k = Math.max(this.openFrom, first + 1); k < end; k++) {
      if (data[k - first - 1] < threshold && data[k - first] >= threshold) report(k);
    }
    this.openFrom = end;
  }
}

/** The first largest sample of each stretch above the threshold, provided that its rise and its fall are both there. */
export class PeakAfterRiseSearch implements EventSearch {
  candidate = -1;
  openFrom: number;
  private height = 0;

  constructor(
    private readonly threshold: number,
    first: number,
  ) {
    this.openFrom = first;
  }

  get keepFrom(): number {
    return this.openFrom - 1;
  }

  search({ data, first, end }: Samples, _isComplete: boolean, report: (sample: number) => void): void {
    const { threshold } = this;
    for (let k = Math.max(this.openFrom, first + 1); k < end; k++) {
      const value = data[k - first];
      if (this.candidate < 0) {
        if (data[k - first - 1] >= threshold || value < threshold) continue;
        this.candidate = k;
        this.height = value;
      } else if (value < threshold) {
        report(this.candidate);
        this.candidate = -1;
      } else if (value > this.height) {
        this.candidate = k;
        this.height = value;
      }
    }
    this.openFrom = end;
  }
}

/** The upper turning points of a signal that rises and falls by at least a height, which may change on the way. */
export class TurningPoints {
  /** The highest sample since the last rise; −1 while the signal has not risen. */
  peak = -1;
  private lowest = Number.POSITIVE_INFINITY;
  private highest = 0;

  /** Looks at the next samples and tells of each turning point that they make certain. No height: none is found. */
  search({ data, first }: Samples, from: number, to: number, height: number, found: (peak: number) => void): void {
    let { peak, lowest, highest } = this;
    const least = height > 0 ? height : Number.POSITIVE_INFINITY;
    for (let i = from - first; i < to - first; i++) {
      const value = data[i];
      if (peak < 0) {
        if (value < lowest) lowest = value;
        if (value - lowest < least) continue;
      } else if (value <= highest) {
        if (highest - value < least) continue;
        found(peak);
        peak = -1;
        lowest = value;
        continue;
      }
      highest = value;
      peak = i + first;
    }
    this.peak = peak;
    this.lowest = lowest;
    this.highest = highest;
  }
}

export class HeightSearch implements EventSearch {
  openFrom: number;
  private readonly points = new TurningPoints();

  constructor(
    private readonly height: number,
    first: number,
  ) {
    this.openFrom = first;
  }

  get candidate(): number {
    return this.points.peak;
  }

  get keepFrom(): number {
    return this.openFrom;
  }

  search(samples: Samples, _isComplete: boolean, report: (sample: number) => void): void {
    this.points.search(samples, this.openFrom, samples.end, this.height, report);
    this.openFrom = samples.end;
  }
}
