import type { PlannedInput } from 'engine/devices/sampling-plan';
import { conditioningOf, SignalConditioner } from 'engine/devices/signals/conditioning';
import type { InputState } from 'engine/devices/stream-actions';
import type { BlockWriter } from 'engine/service/samples/block-writer';
import type { SampleSource, Unit } from '../devices/unit';

const kStretch = 8192;
/** Shared by all inputs: the writer copies what it is given. */
const samples = new Float32Array(kStretch);
const stretches = new Map<number, Float32Array>();

/** Carries one input's samples into the filling block. */
export class InputFeed {
  private conditioner: SignalConditioner;
  private state: InputState | undefined;
  /** In the present block. */
  private written = 0;
  /** Samples between the start of the run and that of the block; not whole when a slow input meets a new block. */
  private blockStart = 0;

  constructor(
    readonly planned: PlannedInput,
    readonly unit: Unit,
    private readonly ticksPerSec: number,
    private readonly source: SampleSource,
  ) {
    this.state = unit.state.inputs[planned.input];
    this.conditioner = new SignalConditioner(this.conditioning(), planned.samplesPerSec);
  }

  beginBlock(tickInRun: number): void {
    this.written = 0;
    this.blockStart = (tickInRun * this.planned.samplesPerSec) / this.ticksPerSec;
  }

  /** Every sample that stands before this tick of the block. */
  write(writer: BlockWriter, channel: number, ticks: number): void {
    this.follow();
    // Sample k stands at tick k / samplesPerTick; the tolerance keeps 0.1 × 30 from being more than 3.
    const until = Math.ceil((ticks * this.planned.samplesPerSec) / this.ticksPerSec - 1e-6);
    while (this.written < until) {
      const count = Math.min(kStretch, until - this.written);
      this.source.fill(samples, count, this.blockStart + this.written);
      this.conditioner.apply(samples, count);
      writer.append(channel, view(count));
      this.written += count;
    }
  }

  /** Zeroing and offsets take effect while the input samples. */
  private follow(): void {
    const state = this.unit.state.inputs[this.planned.input];
    if (state === this.state) return;
    const mustSettle = state?.restores !== this.state?.restores;
    this.state = state;
    if (mustSettle) this.conditioner = new SignalConditioner(this.conditioning(), this.planned.samplesPerSec);
    else this.conditioner.settings = this.conditioning();
  }

  private conditioning() {
    return conditioningOf(this.planned.values, this.state?.offset ?? 0, this.planned.perVolt);
  }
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
