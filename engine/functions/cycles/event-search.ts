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

  /** The turning point that this sample makes certain, or −1. No height: none is found. */
  take(value: number, k: number, height: number): number {
    if (this.peak < 0) {
      if (value < this.lowest) this.lowest = value;
      if (height > 0 && value - this.lowest >= height) {
        this.highest = value;
        this.peak = k;
      }
      return -1;
    }
    if (value > this.highest) {
      this.highest = value;
      this.peak = k;
    }
    if (!(height > 0 && this.highest - value >= height)) return -1;
    const found = this.peak;
    this.peak = -1;
    this.lowest = value;
    return found;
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

  search({ data, first, end }: Samples, _isComplete: boolean, report: (sample: number) => void): void {
    for (let k = this.openFrom; k < end; k++) {
      const peak = this.points.take(data[k - first], k, this.height);
      if (peak >= 0) report(peak);
    }
    this.openFrom = end;
  }
}
