import { type Cycle, CycleFinder } from '../cycles/cycle-finder';
import { kSamplesInCache } from '../signals/samples';
import { type Reader, SignalNode, type Timing } from './signal-node';

/** Cycles that both results have used are forgotten by this many. */
const kForgetAfter = 4096;

/** So long after the last event, in cycles and in seconds, the last cycle says nothing of now: the electrode may have fallen off. */
const kCyclesToWait = 3;
const kSecondsToWait = 3;

/** The search for cycles in one signal, shared by the trace of the measurement and its events. */
export class CycleWork {
  readonly finder: CycleFinder;
  readonly timing: Timing;
  /** Who needs what; the rest is dropped as it comes. */
  needsCycles = false;
  needsMarks = false;
  private readonly reader: Reader;
  private isFinished = false;

  constructor(
    private readonly source: SignalNode,
    readonly measurement: string,
    preset: string,
    value: number | undefined,
  ) {
    this.timing = source.timing;
    this.finder = new CycleFinder(preset, value, source.timing.samplesPerSec, !kOfEvents.includes(measurement));
    this.reader = source.addReader();
  }

  /** Looks at more of the signal; false when there is no more at present. */
  advance(): boolean {
    const { source, finder } = this;
    if (this.isFinished) return false;
    source.supply(finder.end + kSamplesInCache);
    const { data, first, end } = source.samples;
    const count = end - finder.end;
    if (count > 0) finder.take(data, finder.end - first, count);
    this.reader.from = end;
    if (source.isEnded) {
      finder.finish();
      this.isFinished = true;
    }
    if (!this.needsCycles) finder.cycles.length = 0;
    if (!this.needsMarks) {
      finder.events.length = 0;
      finder.gaps.length = 0;
    }
    return count > 0 || this.isFinished;
  }

  /** Seconds of the block until which its last cycle may be that of now. A count stays what it is. */
  get currentUntil(): number {
    const { openEvent, lastLength } = this.finder;
    if (!this.needsCycles || this.measurement === 'Count' || openEvent < 0) return Number.POSITIVE_INFINITY;
    const { startsAt, samplesPerSec } = this.timing;
    const wait = Math.max(kSecondsToWait, (kCyclesToWait * lastLength) / samplesPerSec);
    return startsAt + openEvent / samplesPerSec + wait;
  }

  get length(): number {
    return this.isFinished ? this.finder.end : Number.POSITIVE_INFINITY;
  }
}

/** They follow from the events alone. */
const kOfEvents = ['Rate', 'Frequency', 'Period', 'Count'];
const kMeasurements: Record<string, (cycle: Cycle, seconds: number) => number> = {
  Rate: (_cycle, seconds) => 60 / seconds,
  Frequency: (_cycle, seconds) => 1 / seconds,
  Period: (_cycle, seconds) => seconds,
  Maximum: cycle => cycle.max,
  Minimum: cycle => cycle.min,
  Mean: cycle => cycle.mean,
  Height: cycle => cycle.max - cycle.min,
  Count: cycle => cycle.number + 1,
};

/** From each event up to the next one value, measured on exactly these samples; gaps elsewhere. */
export class CycleTraceNode extends SignalNode {
  private readonly measure: (cycle: Cycle, seconds: number) => number;
  private used = 0;

  constructor(private readonly work: CycleWork) {
    super(work.timing);
    this.measure = kMeasurements[work.measurement];
    work.needsCycles = true;
  }

  protected make(end: number): void {
    const { samples, work } = this;
    const { finder } = work;
    while (samples.end < end && !this.isEnded) {
      const to = Math.min(end, finder.openEvent >= 0 ? finder.openEvent : finder.certain);
      if (to > samples.end) this.write(to);
      else if (!work.advance()) break;
      this.isEnded = samples.end >= work.length;
    }
  }

  private write(to: number): void {
    const { samples } = this;
    const { cycles } = this.work.finder;
    const from = samples.end;
    const at = samples.grow(to - from, this.keepFrom);
    samples.data.fill(Number.NaN, at, at + to - from);
    for (; this.used < cycles.length; this.used++) {
      const cycle = cycles[this.used];
      if (cycle.first >= to) break;
      const value = this.measure(cycle, (cycle.end - cycle.first) / this.timing.samplesPerSec);
      samples.data.fill(value, at + Math.max(0, cycle.first - from), at + Math.min(to, cycle.end) - from);
      if (cycle.end > to) break;
    }
    samples.end = to;
    if (this.used > kForgetAfter) this.used -= cycles.splice(0, this.used).length;
  }
}

/** 1 at each event, 0 elsewhere, NaN where the signal itself has gaps. */
export class CycleMarksNode extends SignalNode {
  private usedEvents = 0;
  private usedGaps = 0;

  constructor(private readonly work: CycleWork) {
    super(work.timing);
    work.needsMarks = true;
  }

  protected make(end: number): void {
    const { samples, work } = this;
    while (samples.end < end && !this.isEnded) {
      const to = Math.min(end, work.finder.certain);
      if (to > samples.end) this.write(to);
      else if (!work.advance()) break;
      this.isEnded = samples.end >= work.length;
    }
  }

  private write(to: number): void {
    const { samples } = this;
    const { events, gaps } = this.work.finder;
    const from = samples.end;
    const at = samples.grow(to - from, this.keepFrom);
    samples.data.fill(0, at, at + to - from);
    for (; this.usedEvents < events.length && events[this.usedEvents] < to; this.usedEvents++) {
      samples.data[at + events[this.usedEvents] - from] = 1;
    }
    for (; this.usedGaps < gaps.length && gaps[this.usedGaps].first < to; this.usedGaps++) {
      const gap = gaps[this.usedGaps];
      samples.data.fill(Number.NaN, at + Math.max(0, gap.first - from), at + Math.min(to, gap.end) - from);
      if (gap.end >= to) break;
    }
    samples.end = to;
    if (this.usedEvents > kForgetAfter) this.usedEvents -= events.splice(0, this.usedEvents).length;
    if (this.usedGaps > kForgetAfter) this.usedGaps -= gaps.splice(0, this.usedGaps).length;
  }
}
