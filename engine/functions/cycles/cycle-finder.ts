import { kSamplesInCache, Samples } from '../signals/samples';
import { copyOf } from './copy-of';
import { DeviationSearch } from './deviation-search';
import { type EventSearch, HeightSearch, PeakAfterRiseSearch, RiseSearch } from './event-search';
import { findCyclePreset } from './presets';

/** From one event up to the sample before the next. */
export interface Cycle {
  first: number;
  end: number;
  /** How many events the block has before it. */
  number: number;
  min: number;
  max: number;
  mean: number;
}

/** Gaps `first … end)` of a signal. */
export interface Gap {
  first: number;
  end: number;
}

/**
 * Finds the events of one block of a signal and measures the cycles between them, while the samples come in. A gap ends the
 * search and whatever cycle it falls into; behind it everything begins afresh, as if a new block began there. So a sensor
 * that was off for a while never makes one long, slow beat.
 *
 * Memory is needed only for samples that an event may still fall on; long stretches without events are kept as sums.
 */
export class CycleFinder {
  readonly events: number[] = [];
  readonly cycles: Cycle[] = [];
  readonly gaps: Gap[] = [];
  /** Samples taken so far. */
  end = 0;
  private readonly makeSearch: (first: number) => EventSearch;
  private stretch: Stretch | undefined;
  private eventCount = 0;

  /** `value`: undefined for the preset's own. Without `measuresValues` cycles have no `min`, `max` and `mean`. */
  constructor(
    presetName: string,
    value: number | undefined,
    samplesPerSec: number,
    private readonly measuresValues = true,
  ) {
    const preset = findCyclePreset(presetName);
    const wanted = value ?? preset.value;
    this.makeSearch = first => {
      if (preset.search === 'rise') return new RiseSearch(wanted, first);
      if (preset.search === 'peak after rise') return new PeakAfterRiseSearch(wanted, first);
      if (preset.search === 'height') return new HeightSearch(wanted, first);
      return new DeviationSearch(preset, wanted, samplesPerSec, first);
    };
  }

  /** No event before this sample will be found any more. */
  get certain(): number {
    return this.stretch?.certain ?? this.end;
  }

  /** The last event, as long as a cycle may begin with it; −1 for none. */
  get openEvent(): number {
    return this.stretch?.event ?? -1;
  }

  /** Samples of the cycle before the last event; 0 when there is none. */
  get lastLength(): number {
    return this.stretch?.lastLength ?? 0;
  }

  /** Takes the next `count` samples, from `data[at]` on. */
  take(data: Float64Array, at: number, count: number): void {
    const stop = at + count;
    while (at < stop) {
      const begin = at;
      if (Number.isNaN(data[at])) {
        while (at < stop && Number.isNaN(data[at])) at++;
        this.finish();
        const gap = this.gaps.at(-1);
        if (gap?.end === this.end) gap.end += at - begin;
        else this.gaps.push({ first: this.end, end: this.end + at - begin });
        this.end += at - begin;
      } else {
        const end = Math.min(stop, begin + kSamplesInCache);
        while (at < end && !Number.isNaN(data[at])) at++;
        this.stretch ??= new Stretch(this.makeSearch(this.end), this.end, this.measuresValues);
        this.stretch.take(data, begin, at - begin);
        this.end += at - begin;
        this.search(this.stretch, false);
      }
    }
  }

  /** The block has ended, or a gap has begun. */
  finish(): void {
    if (this.stretch) this.search(this.stretch, true);
    this.stretch = undefined;
  }

  /** What `finish` would find now, although more samples follow. */
  asIfEnded(): Pick<CycleFinder, 'events' | 'cycles'> {
    const events = this.events.slice();
    const cycles = this.cycles.slice();
    let number = this.eventCount;
    copyOf(this.stretch)?.search(true, (event, cycle) => {
      events.push(event);
      if (cycle) cycles.push({ ...cycle, number: number - 1 });
      number++;
    });
    return { events, cycles };
  }

  private search(stretch: Stretch, isComplete: boolean): void {
    stretch.search(isComplete, (event, cycle) => {
      this.events.push(event);
      if (cycle) this.cycles.push({ ...cycle, number: this.eventCount - 1 });
      this.eventCount++;
    });
  }
}

/** A stretch without gaps. */
class Stretch {
  /** The last event; −1 before the first. */
  event = -1;
  lastLength = 0;
  private readonly samples: Samples;
  /** Everything from the last event up to `split`, and from there to `summed`: the next event may be at `split`. */
  private before = new Sums();
  private behind = new Sums();
  private split = -1;
  private summed: number;

  constructor(
    private readonly finder: EventSearch,
    first: number,
    private readonly measuresValues: boolean,
  ) {
    this.samples = new Samples(first);
    this.summed = first;
  }

  get certain(): number {
    const { candidate, openFrom } = this.finder;
    return candidate >= 0 ? Math.min(candidate, openFrom) : openFrom;
  }

  take(data: Float64Array, from: number, count: number): void {
    const { samples } = this;
    const at = samples.grow(count, Math.min(this.finder.keepFrom, this.summed));
    samples.data.set(data.subarray(from, from + count), at);
    samples.end += count;
  }

  search(isComplete: boolean, report: (event: number, cycle: Omit<Cycle, 'number'> | undefined) => void): void {
    const { samples, finder } = this;
    finder.search(samples, isComplete, event => {
      if (event === this.split) {
        const sums = this.before;
        this.before = this.behind;
        this.close(event, sums, report);
      } else {
        this.before.join(this.behind);
        this.sumUp(this.before, event);
        const sums = this.before;
        this.before = new Sums();
        this.close(event, sums, report);
      }
      this.behind = new Sums();
      this.split = -1;
    });

    const { candidate, openFrom } = finder;
    if (candidate !== this.split) {
      this.before.join(this.behind);
      this.behind = new Sums();
      this.split = -1;
      if (candidate >= this.summed && candidate < openFrom) {
        this.sumUp(this.before, candidate);
        this.split = candidate;
      }
    }
    if (openFrom > this.summed) this.sumUp(this.split >= 0 ? this.behind : this.before, openFrom);
  }

  private sumUp(sums: Sums, end: number): void {
    if (this.measuresValues) sums.add(this.samples, this.summed, end);
    this.summed = end;
  }

  private close(
    event: number,
    { min, max, sum }: Sums,
    report: (event: number, cycle: Omit<Cycle, 'number'> | undefined) => void,
  ): void {
    const first = this.event;
    this.event = event;
    if (first >= 0) this.lastLength = event - first;
    report(event, first < 0 ? undefined : { first, end: event, min, max, mean: sum / (event - first) });
  }
}

class Sums {
  min = Number.POSITIVE_INFINITY;
  max = Number.NEGATIVE_INFINITY;
  sum = 0;

  add({ data, first }: Samples, from: number, to: number): void {
    for (let i = from - first; i < to - first; i++) {
      const value = data[i];
      this.sum += value;
      if (value < this.min) this.min = value;
      if (value > this.max) this.max = value;
    }
  }

  join(other: Sums): void {
    this.sum += other.sum;
    if (other.min < this.min) this.min = other.min;
    if (other.max > this.max) this.max = other.max;
  }
}
