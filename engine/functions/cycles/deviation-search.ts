import { addMoments, type Moments, noSamples, summarise } from 'engine/samples/moments';
import { halfWindow } from '../signals/kernel';
import type { Samples } from '../signals/samples';
import { type EventSearch, TurningPoints } from './event-search';
import type { CyclePreset } from './presets';
import { LevelAboveOthers, SignalStrength } from './signal-strength';

/** Rounding makes a flat signal waver by less than this part of its values. */
const kNoise = 1e-9;
/** Beats that go up and down alike are taken to point up. */
const kClearlyDown = 1.6;
/** A T wave may be higher than its beat, but it is less than so steep beside it. */
const kTWaveSteepness = 0.4;

/**
 * Peaks of a certain number of standard deviations, so that one value fits every gain. They are sought in the signal, or in its
 * strength, once short changes are smoothed away and slow ones subtracted. The deviation at a time is that of the seconds
 * before, at the beginning that of the first seconds, which therefore have to pass first.
 */
export class DeviationSearch implements EventSearch {
  private readonly strength: SignalStrength | undefined;
  private readonly level: LevelAboveOthers;
  /** How far an event may lie from its peak. */
  private readonly reach: number;
  private readonly points = new TurningPoints();
  /** One after the other. */
  private readonly seconds: SecondOfSignal[] = [];
  /** What stands behind it belongs to a second that is not over. */
  private noted: number;
  private readonly firstSecond: number;
  /** The seconds from which on beats point down, then up again, and so on. */
  private readonly turns: number[] = [];
  candidate = -1;
  /** That of the highest point at present. */
  private settled = kNoHill;
  /** The last one that counted. */
  private last = kNoHill;
  private lastEvent = Number.NEGATIVE_INFINITY;
  private next: number;
  private height = { second: -1, value: 0 };

  constructor(
    private readonly preset: CyclePreset,
    private readonly value: number,
    private readonly samplesPerSec: number,
    private readonly first: number,
  ) {
    const { strength, shortSeconds, longSeconds, isUpperPart } = preset;
    const halfShort = halfWindow(shortSeconds, samplesPerSec);
    const halfLong = halfWindow(longSeconds, samplesPerSec);
    this.strength = strength && new SignalStrength(strength, samplesPerSec, first);
    this.level = new LevelAboveOthers(halfShort, halfLong > halfShort + 1 ? halfLong : 0, first, isUpperPart);
    this.reach = Math.floor((strength ? strength.together / 2 : shortSeconds) * samplesPerSec + 0.5);
    this.firstSecond = this.secondOf(first);
    this.next = first;
    this.noted = first;
  }

  get openFrom(): number {
    const { peak } = this.points;
    const nextPeak = peak < 0 || peak === this.settled.peak ? this.next : peak;
    return Math.max(this.first, nextPeak - this.reach);
  }

  get keepFrom(): number {
    return Math.min((this.strength ?? this.level).keepFrom, this.openFrom, this.noted);
  }

  search(samples: Samples, isComplete: boolean, report: (sample: number) => void): void {
    const { points, reach, strength, level } = this;
    const shaped = level.values;
    strength?.follow(samples, isComplete, Math.min(level.keepFrom, this.noted, this.openFrom));
    level.follow(strength?.values ?? samples, isComplete, Math.min(this.next, this.noted));
    this.noteSeconds(samples, isComplete);
    while (this.next < shaped.end) {
      const second = this.secondOf(this.next);
      const height = this.heightAt(second, isComplete);
      if (height === undefined) break;
      const stop = Math.min(shaped.end, this.endOfSecond(second));
      points.search(shaped, this.next, stop, height, peak => {
        // One that was settled before is not looked at again: its samples may be gone.
        const hill = peak === this.settled.peak ? this.settled : this.hillAt(samples, peak);
        if (this.belongsToLast(hill)) return;
        this.last = hill;
        if (hill.event <= this.lastEvent) return;
        this.lastEvent = hill.event;
        report(hill.event);
      });
      this.next = stop;
    }
    const { peak } = points;
    if (peak >= 0 && peak !== this.settled.peak && peak + reach < samples.end) {
      this.settled = this.hillAt(samples, peak);
    }
    const isEvent = peak >= 0 && peak === this.settled.peak && !this.belongsToLast(this.settled);
    this.candidate = isEvent && this.settled.event > this.lastEvent ? this.settled.event : -1;
  }

  private belongsToLast({ peak, steepness }: Hill): boolean {
    const { leastDistance, tWaveWithin } = this.preset;
    const isSlow = steepness < kTWaveSteepness * this.last.steepness;
    const least = Math.max(leastDistance, isSlow ? tWaveWithin : 0);
    return peak - this.last.peak < least * this.samplesPerSec;
  }

  private hillAt(samples: Samples, peak: number): Hill {
    return { peak, event: this.farthestAround(samples, peak), steepness: this.steepnessAround(peak) };
  }

  private steepnessAround(peak: number): number {
    if (!this.strength) return 0;
    const { data, first, end } = this.strength.swings;
    let steepness = 0;
    for (let k = Math.max(this.first, peak - this.reach) + 1; k < Math.min(end, peak + this.reach + 1); k++) {
      steepness = Math.max(steepness, Math.abs(data[k - first] - data[k - first - 1]));
    }
    return steepness;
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

  private noteSeconds(samples: Samples, isComplete: boolean): void {
    const { strength } = this;
    const shaped = this.level.values;
    while (this.noted < shaped.end) {
      const number = this.secondOf(this.noted);
      const end = this.endOfSecond(number);
      if (end > shaped.end && !isComplete) return;
      const to = Math.min(end, shaped.end);
      const moments = summarise(shaped.data, this.noted - shaped.first, to - shaped.first);
      this.seconds.push({
        number,
        moments,
        variance: moments.squares / moments.count,
        level: Math.abs(samples.data[this.noted - samples.first]),
        swings: strength ? extremesOf(strength.swings, this.noted, to) : kNoSwings,
      });
      this.noted = to;
    }
  }

  /** undefined: the seconds that it needs are not over yet. */
  private heightAt(second: number, isComplete: boolean): number | undefined {
    if (this.height.second === second) return this.height.value;
    const { deviationSeconds, firstSeconds } = this.preset;
    const from = Math.max(this.firstSecond, second - deviationSeconds);
    const to = Math.max(this.firstSecond + firstSeconds, second);
    if (!isComplete && this.secondOf(this.level.values.end) < to) return undefined;
    while (this.seconds.length > 0 && this.seconds[0].number < from) this.seconds.shift();
    const quiet = this.quietSeconds(to);
    this.noteDirection(second, quiet);
    this.height = { second, value: this.value * deviationOf(quiet) };
    return this.height.value;
  }

  /** Those before `to` without the loudest ones, in which there may be an artefact. */
  private quietSeconds(to: number): SecondOfSignal[] {
    const known = this.seconds.filter(({ number }) => number < to);
    const leftOut = Math.floor(known.length * this.preset.loudestPart);
    return leftOut === 0 ? known : known.sort((a, b) => b.variance - a.variance).slice(leftOut);
  }

  private noteDirection(second: number, seconds: readonly SecondOfSignal[]): void {
    let up = 0;
    let down = 0;
    for (const { swings } of seconds) {
      up += swings.max;
      down -= swings.min;
    }
    const isDown = this.turns.length % 2 === 1;
    if (isDown ? up > down : down > kClearlyDown * up) this.turns.push(second);
  }

  private pointsDown(peak: number): boolean {
    const second = this.secondOf(peak);
    return this.turns.findLastIndex(turn => turn <= second) % 2 === 0;
  }

  /** The first largest sample near a peak, or the first smallest one where beats point down. */
  private farthestAround({ data, first, end }: Samples, peak: number): number {
    const sign = this.pointsDown(peak) ? -1 : 1;
    let best = Math.max(this.first, peak - this.reach);
    for (let k = best + 1; k < Math.min(end, peak + this.reach + 1); k++) {
      if (sign * data[k - first] > sign * data[best - first]) best = k;
    }
    return best;
  }
}

interface Hill {
  peak: number;
  /** The event that belongs to it. */
  event: number;
  /** How fast the signal changes there at most. 0 where beats are not sought in its strength. */
  steepness: number;
}

const kNoHill: Hill = { peak: Number.NEGATIVE_INFINITY, event: -1, steepness: 0 };

interface SecondOfSignal {
  number: number;
  moments: Moments;
  variance: number;
  /** Of its first sample as it came, without its sign: in a flat signal all are so large. */
  level: number;
  /** How far the signal goes up and down there. */
  swings: Extremes;
}

function deviationOf(seconds: readonly SecondOfSignal[]): number {
  const all = noSamples();
  let level = 0;
  for (const second of seconds) {
    addMoments(all, second.moments);
    level = Math.max(level, second.level);
  }
  const deviation = Math.sqrt(all.squares / all.count);
  return deviation > kNoise * level ? deviation : 0;
}

interface Extremes {
  min: number;
  max: number;
}

const kNoSwings: Extremes = { min: 0, max: 0 };

function extremesOf({ data, first }: Samples, from: number, to: number): Extremes {
  let min = Number.POSITIVE_INFINITY;
  let max = Number.NEGATIVE_INFINITY;
  for (let i = from - first; i < to - first; i++) {
    const value = data[i];
    if (value < min) min = value;
    if (value > max) max = value;
  }
  return { min, max };
}
