import { mostOfSignal } from 'engine/devices/input-kinds';
import type { PlannedInput } from 'engine/devices/sampling-plan';
import { amplify, type Conditioning, conditioningOf, InputFilters } from 'engine/devices/signals/conditioning';
import { FilteredSignal } from 'engine/devices/signals/filtered-signal';
import type { BlockWriter } from 'engine/service/samples/block-writer';
import type { SampleSource, Unit } from '../devices/unit';

const kStretch = 8192;
/** Shared by all inputs: the writer copies what it is given. */
const samples = new Float32Array(kStretch);
const stretches = new Map<number, Float32Array>();

/** Carries one input's samples into the filling block. */
export class InputFeed {
  /** What the input read last, in volts, before gain and offset. Gaps are left out. */
  level: number | undefined;
  private conditioning: Conditioning;
  private source: SampleSource;
  private restores: number | undefined;
  /** In the present block. */
  private written = 0;
  private fetched: Float32Array | undefined;
  /** Samples between the start of the run and that of the block; not whole when a slow input meets a new block. */
  private blockStart = 0;

  constructor(
    private planned: PlannedInput,
    readonly unit: Unit,
    private readonly ticksPerSec: number,
    private readonly sourceAt: (samplesPerSec: number) => SampleSource,
  ) {
    this.conditioning = conditioningFor(planned);
    this.restores = this.unitRestores;
    this.source = this.filtered();
  }

  get setup(): PlannedInput['setup'] {
    return this.planned.setup;
  }

  beginBlock(tickInRun: number): void {
    this.written = 0;
    this.blockStart = (tickInRun * this.planned.samplesPerSec) / this.ticksPerSec;
  }

  /** The first of those that `write` will be asked for: only then is it known whether the device gives any. */
  fetch(ticks: number): void {
    // Perhaps not for the first time: filters go on from what they had last.
    this.source = this.filtered();
    const count = Math.min(kStretch, this.samplesBefore(ticks));
    this.fetched = new Float32Array(count);
    this.source.fill(this.fetched, count, this.blockStart);
  }

  /** Every sample that stands before this tick of the block. */
  write(writer: BlockWriter, channel: number, ticks: number): void {
    this.settleAfterRestore();
    const until = this.samplesBefore(ticks);
    while (this.written < until) {
      const count = Math.min(kStretch, until - this.written);
      if (this.fetched) samples.set(this.fetched);
      else this.source.fill(samples, count, this.blockStart + this.written);
      this.fetched = undefined;
      const last = samples[count - 1];
      if (!Number.isNaN(last)) this.level = last;
      amplify(samples, count, this.conditioning);
      writer.append(channel, view(count));
      this.written += count;
    }
  }

  /** Sample k stands at tick k / samplesPerTick; the tolerance keeps 0.1 × 30 from being more than 3. */
  private samplesBefore(ticks: number): number {
    return Math.ceil((ticks * this.planned.samplesPerSec) / this.ticksPerSec - 1e-6);
  }

  isOf(unit: Unit, input: number): boolean {
    return this.unit === unit && this.planned.input === input;
  }

  /** Takes a plan that differs by its zero alone, so that one sees how the signal moves; answers whether it did. */
  follow(planned: PlannedInput | undefined): boolean {
    if (!planned || withoutZero(planned) !== withoutZero(this.planned)) return false;
    this.planned = planned;
    this.conditioning = conditioningFor(planned);
    return true;
  }

  private settleAfterRestore(): void {
    if (this.restores === this.unitRestores) return;
    this.restores = this.unitRestores;
    this.source = this.filtered();
  }

  private get unitRestores(): number | undefined {
    return this.unit.state.inputs[this.planned.input]?.restores;
  }

  private filtered(): SampleSource {
    const { input, samplesPerSec } = this.planned;
    const ownRate = this.unit.signalRate(input) ?? samplesPerSec;
    const kind = this.unit.state.model.inputs[input]?.kind ?? 'inputAmp';
    const filters = new InputFilters(this.conditioning, ownRate, mostOfSignal(kind));
    if (filters.areOff) return this.sourceAt(samplesPerSec);
    return new FilteredSignal(this.sourceAt(ownRate), filters, ownRate / samplesPerSec);
  }
}

function conditioningFor({ values, zero, perVolt }: PlannedInput): Conditioning {
  return conditioningOf(values, zero, perVolt);
}

function withoutZero({ zero: _, setup: { settings: __, ...setup }, ...planned }: PlannedInput): string {
  return JSON.stringify({ ...planned, setup });
}

/** Lengths repeat fifty times a second, so their views are kept. */
function view(count: number): Float32Array {
  if (stretches.size > 200) stretches.clear();
  const known = stretches.get(count);
  if (known) return known;
  const made = samples.subarray(0, count);
  stretches.set(count, made);
  return made;
}
