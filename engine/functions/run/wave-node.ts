import type { TrainWave } from '../stimulus/train-wave';
import type { Wave } from '../stimulus/wave';
import { type Reader, SignalNode, type Timing } from './signal-node';
import type { SignalReader } from './signal-reader';

/** A waveform as a signal. It never ends by itself, but with the recorded signal that it accompanies. */
export class WaveNode extends SignalNode {
  constructor(
    private readonly wave: TrainWave,
    timing: Timing,
    private readonly company: SignalReader | undefined,
  ) {
    super(timing);
  }

  /** What follows the samples made so far is 0. */
  get isSilent(): boolean {
    return this.wave.isOver;
  }

  get isEndless(): boolean {
    return this.wave.isEndless;
  }

  /** Sample at which it will have played all, by the numbers as they are now. */
  get endsAt(): number {
    return this.wave.endsAt;
  }

  pulseLeft(most: number): number {
    return this.wave.pulseLeft(most);
  }

  protected make(end: number): void {
    const { samples, company } = this;
    const isLast = company?.isFinished ?? false;
    const length = company?.samples ?? Number.POSITIVE_INFINITY;
    const count = Math.min(end, length) - samples.end;
    if (count > 0) {
      const at = samples.grow(count, this.keepFrom);
      samples.end += this.wave.play(samples.data, at, count);
    }
    this.isEnded = isLast && samples.end >= length;
  }
}

/** The result of a computation as a part of a waveform. It lasts as long as the longest of the waveforms in it that ends. */
export class ComputedWave implements Wave {
  private readonly reader: Reader;
  private next = 0;

  constructor(
    private readonly node: SignalNode,
    private readonly waves: readonly WaveNode[],
  ) {
    this.reader = node.addReader();
  }

  rest(): number {
    const ends = this.waves.map(wave => wave.endsAt).filter(Number.isFinite);
    return ends.length > 0 ? Math.max(this.next, ...ends) - this.next : Number.POSITIVE_INFINITY;
  }

  play(out: Float64Array, at: number, count: number): number {
    const { node, next } = this;
    node.supply(next + count);
    const { data, first, end } = node.samples;
    const made = Math.min(count, end - next);
    if (made > 0) out.set(data.subarray(next - first, next - first + made), at);
    this.next += Math.max(0, made);
    this.reader.from = this.next;
    return Math.max(0, made);
  }
}
