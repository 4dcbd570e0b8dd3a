import { addMoments, type Moments, noSamples, summarise } from 'engine/samples/moments';
import { halfWindow } from '../signals/kernel';
import { MeanWindow } from '../signals/mean-window';
import { Samples } from '../signals/samples';
import { roomFor } from '../signals/sliding-window';
import { type EventSearch, TurningPoints } from './event-search';
import type { CyclePreset } from './presets';

/** Rounding makes a flat signal waver by less than this part of its values. */
const kNoise = 1e-9;

/**
 * Peaks of a certain number of standard deviations, so that one value fits every gain. Short changes are smoothed away and
 * slow ones subtracted first; squaring lifts sharp peaks above round ones. The deviation at a time is that of the seconds
 * before, at the beginning that of the first seconds, which therefore have to pass first.
 */
export class DeviationSearch implements EventSearch {
  private readonly short = new MeanWindow();
  private readonly long = new MeanWindow();
  private slow = new Float64Array(0);
  private readonly halfShort: number;
  /** 0: nothing is subtracted. */
  private readonly halfLong: number;
  private readonly reach: number;
  private readonly points = new TurningPoints();
  /** The signal in which peaks are sought. */
  private readonly shaped: Samples;
  private readonly seconds = new Map<number, SecondOfSignal>();
  /** What stands behind it belongs to a second that is not over. */
  private noted: number;
  private readonly firstSecond: number;
  candidate = -1;
  /** The event that belongs to the highest point at present. */
  private settled = { peak: -1, event: -1 };
  private next: number;
  private height = { second: -1, value: 0 };
  private lastPeak = Number.NEGATIVE_INFINITY;
  private lastEvent = Number.NEGATIVE_INFINITY;
  /** Peaks around which not all samples are known yet. */
  private readonly peaks: number[] = [];

  constructor(
    private readonly preset: CyclePreset,
    private readonly value: number,
    private readonly samplesPerSec: number,
    private readonly first: number,
  ) {
    this.halfShort = halfWindow(preset.shortSeconds, samplesPerSec);
    const halfLong = halfWindow(preset.longSeconds, samplesPerSec);
    this.halfLong = halfLong > this.halfShort + 1 ? halfLong : 0;
    this.reach = Math.floor(preset.shortSeconds * samplesPerSec + 0.5);
    this.shaped = new Samples(first);
    this.firstSecond = this.secondOf(first);
    this.next = first;
    this.noted = first;
  }

  get openFrom(): number {
    const { peak } = this.points;
    const nextPeak = this.peaks[0] ?? (peak < 0 || peak === this.settled.peak ? this.next : peak);
    return Math.max(this.first, nextPeak - this.reach);
  }

  get keepFrom(): number {
    return Math.min(this.shaped.end - Math.max(this.halfShort, this.halfLong), this.openFrom, this.noted);
  }

  search(samples: Samples, isComplete: boolean, report: (sample: number) => void): void {
    this.shape(samples, isComplete ? samples.end : samples.end - Math.max(this.halfShort, this.halfLong));
    this.noteSeconds(samples, isComplete);
    const { points, peaks, reach } = this;
    while (this.next < this.shaped.end) {
      const second = this.secondOf(this.next);
      const height = this.heightAt(second, isComplete);
      if (height === undefined) break;
      const stop = Math.min(this.shaped.end, this.endOfSecond(second));
      points.search(this.shaped, this.next, stop, height, peak => {
        if (!this.isFarEnough(peak)) return;
        this.lastPeak = peak;
        // A peak that was settled before is not looked at again: its samples may be gone.
        if (peak === this.settled.peak) this.report(this.settled.event, report);
        else peaks.push(peak);
      });
      this.next = stop;
    }
    while (peaks.length > 0 && (isComplete || peaks[0] + reach < samples.end)) {
      this.report(this.largestAround(samples, peaks.shift() as number), report);
    }
    const { peak } = points;
    if (peak >= 0 && peak !== this.settled.peak && peaks.length === 0 && peak + reach < samples.end) {
      this.settled = { peak, event: this.largestAround(samples, peak) };
    }
    const isEvent = peak >= 0 && peak === this.settled.peak && this.isFarEnough(peak);
    this.candidate = isEvent && this.settled.event > this.lastEvent ? this.settled.event : -1;
  }

  private isFarEnough(peak: number): boolean {
    return peak - this.lastPeak >= this.preset.leastDistance * this.samplesPerSec;
  }

  private report(event: number, report: (sample: number) => void): void {
    if (event <= this.lastEvent) return;
    this.lastEvent = event;
    report(event);
  }

  private secondOf(sample: number): number {
    return Math.floor(sample / this.samplesPerSec + 1e-9);
  }

  /** The first sample of the next one. */
  private endOfSecond(second: number): number {
    let sample = Math.max(0, Math.floor((second + 1) * this.samplesPerSec) - 1);
    while (this.secondOf(sample) <= second) sample++;
    return sample;
  }

  private shape(samples: Samples, end: number): void {
    const { shaped, short, long, halfShort, halfLong, first } = this;
    const count = end - shaped.end;
    if (count <= 0) return;
    const from = shaped.end;
    const at = shaped.grow(count, Math.min(this.next, this.noted));
    const { data } = shaped;
    if (halfShort > 0) short.write(samples, halfShort, from, end, data, at, first);
    else data.set(samples.data.subarray(from - samples.first, end - samples.first), at);
    if (halfLong > 0) {
      this.slow = roomFor(this.slow, count);
      const { slow } = this;
      long.write(samples, halfLong, from, end, slow, 0, first);
      for (let i = 0; i < count; i++) data[at + i] -= slow[i];
    }
    if (this.preset.isSquared) for (let i = at; i < at + count; i++) data[i] *= Math.abs(data[i]);
    shaped.end = end;
  }

  private noteSeconds(samples: Samples, isComplete: boolean): void {
    const { shaped } = this;
    while (this.noted < shaped.end) {
      const number = this.secondOf(this.noted);
      const end = this.endOfSecond(number);
      if (end > shaped.end && !isComplete) return;
      const to = Math.min(end, shaped.end);
      this.seconds.set(number, {
        moments: summarise(shaped.data, this.noted - shaped.first, to - shaped.first),
        largest: largestSize(samples, this.noted, to),
      });
      this.noted = to;
    }
  }

  /** undefined: the seconds that it needs are not over yet. */
  private heightAt(second: number, isComplete: boolean): number | undefined {
    if (this.height.second === second) return this.height.value;
    const { deviationSeconds } = this.preset;
    const from = Math.max(this.firstSecond, second - deviationSeconds);
    const to = from + deviationSeconds;
    if (!isComplete && this.secondOf(this.shaped.end) < to) return undefined;
    for (const old of this.seconds.keys()) if (old < from) this.seconds.delete(old);
    const deviation = this.deviationOf(from, to);
    this.height = { second, value: this.value * deviation };
    return this.height.value;
  }

  private deviationOf(from: number, to: number): number {
    const all = noSamples();
    let largest = 0;
    for (let number = from; number < to; number++) {
      const second = this.seconds.get(number);
      if (!second) continue;
      addMoments(all, second.moments);
      largest = Math.max(largest, second.largest);
    }
    const deviation = Math.sqrt(all.squares / all.count);
    const noise = kNoise * largest;
    return deviation > (this.preset.isSquared ? noise * noise : noise) ? deviation : 0;
  }

  /** The first largest sample near a peak of the shaped signal. */
  private largestAround({ data, first, end }: Samples, peak: number): number {
    let best = Math.max(this.first, peak - this.reach);
    for (let k = best + 1; k < Math.min(end, peak + this.reach + 1); k++) {
      if (data[k - first] > data[best - first]) best = k;
    }
    return best;
  }
}

interface SecondOfSignal {
  moments: Moments;
  /** Of the signal as it came, without its sign. */
  largest: number;
}

function largestSize({ data, first }: Samples, from: number, to: number): number {
  let largest = 0;
  for (let i = from - first; i < to - first; i++) {
    const size = Math.abs(data[i]);
    if (size > largest) largest = size;
  }
  return largest;
}
