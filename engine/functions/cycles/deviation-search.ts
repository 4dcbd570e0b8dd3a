import { halfWindow } from '../signals/kernel';
import { Samples } from '../signals/samples';
import { MeanWindow } from '../signals/sliding-window';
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
  private readonly halfShort: number;
  /** 0: nothing is subtracted. */
  private readonly halfLong: number;
  private readonly reach: number;
  private readonly points = new TurningPoints();
  /** The signal in which peaks are sought. */
  private readonly shaped: Samples;
  private readonly seconds = new Map<number, SecondOfSignal>();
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
  }

  get openFrom(): number {
    const { peak } = this.points;
    const nextPeak = this.peaks[0] ?? (peak < 0 || peak === this.settled.peak ? this.next : peak);
    return Math.max(this.first, nextPeak - this.reach);
  }

  get keepFrom(): number {
    return Math.min(this.shaped.end - Math.max(this.halfShort, this.halfLong), this.openFrom);
  }

  search(samples: Samples, isComplete: boolean, report: (sample: number) => void): void {
    this.shape(samples, isComplete ? samples.end : samples.end - Math.max(this.halfShort, this.halfLong));
    const { points, peaks, reach } = this;
    for (; this.next < this.shaped.end; this.next++) {
      const k = this.next;
      const height = this.heightAt(this.secondOf(k), isComplete);
      if (height === undefined) break;
      const peak = points.take(this.shaped.data[k - this.shaped.first], k, height);
      if (peak < 0 || !this.isFarEnough(peak)) continue;
      this.lastPeak = peak;
      // A peak that was settled before is not looked at again: its samples may be gone.
      if (peak === this.settled.peak) this.report(this.settled.event, report);
      else peaks.push(peak);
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

  private shape(samples: Samples, end: number): void {
    const { shaped, short, long, halfShort, halfLong, first } = this;
    const count = end - shaped.end;
    if (count <= 0) return;
    let at = shaped.grow(count, this.next);
    for (let k = shaped.end; k < end; k++, at++) {
      const original = samples.data[k - samples.first];
      let value = original;
      if (halfShort > 0) {
        short.moveTo(samples, Math.max(first, k - halfShort), Math.min(samples.end, k + halfShort + 1));
        value = short.mean;
      }
      if (halfLong > 0) {
        long.moveTo(samples, Math.max(first, k - halfLong), Math.min(samples.end, k + halfLong + 1));
        value -= long.mean;
      }
      if (this.preset.isSquared) value *= Math.abs(value);
      shaped.data[at] = value;
      this.noteSecond(k, value, Math.abs(original));
    }
    shaped.end = end;
  }

  private noteSecond(k: number, value: number, size: number): void {
    const number = this.secondOf(k);
    let second = this.seconds.get(number);
    if (!second) {
      second = { count: 0, mean: 0, squares: 0, largest: 0 };
      this.seconds.set(number, second);
    }
    const distance = value - second.mean;
    second.mean += distance / ++second.count;
    second.squares += distance * (value - second.mean);
    if (size > second.largest) second.largest = size;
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
    let count = 0;
    let mean = 0;
    let squares = 0;
    let largest = 0;
    for (let number = from; number < to; number++) {
      const second = this.seconds.get(number);
      if (!second) continue;
      const distance = second.mean - mean;
      const total = count + second.count;
      squares += second.squares + (distance * distance * count * second.count) / total;
      mean += (distance * second.count) / total;
      count = total;
      largest = Math.max(largest, second.largest);
    }
    const deviation = Math.sqrt(squares / count);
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
  count: number;
  mean: number;
  squares: number;
  largest: number;
}
