import type { Kernel, Values } from '../signals/kernel';
import { Samples } from '../signals/samples';
import { isNode, type Level, type Operand, type Reader, SignalNode } from './signal-node';

/** The sample itself and what a window knows of it. */
const kBytesPerSample = 24;
/** Of a function that goes through all samples behind its results each time. */
const kLongRun = 65_536;

/** A signal function at work: its kernel, run over the samples of its sources as they come. */
export class KernelNode extends SignalNode {
  private readonly inputs: { samples: Samples; node?: SignalNode; level?: Level; reader?: Reader }[];
  private readonly signals: SignalNode[];
  private kernel: Kernel | undefined;
  private values: Values = [];

  constructor(
    /** All at the sample positions of the result. */
    sources: readonly Operand[],
    timing: SignalNode['timing'],
    private readonly readValues: () => Values,
    private readonly makeKernel: (values: Values) => Kernel,
  ) {
    super(timing);
    this.inputs = sources.map(source =>
      isNode(source)
        ? { samples: source.samples, node: source, reader: source.addReader() }
        : { samples: new Samples(), level: source },
    );
    this.signals = sources.filter(isNode);
  }

  override get bytes(): number {
    const { before, after } = this.currentKernel();
    return kBytesPerSample * (before + after);
  }

  override needsFrom(place: number): number {
    const from = this.currentKernel().needsFrom?.(place) ?? 0;
    return Math.min(from, ...this.signals.map(source => source.needsFrom(from)));
  }

  override skipTo(place: number): void {
    super.skipTo(place);
    for (const source of this.signals) source.skipTo(place);
  }

  protected make(end: number): void {
    const { samples, signals } = this;
    const kernel = this.currentKernel();
    const { before, after } = kernel;
    const from = samples.end;
    let to = kernel.looksAgain ? Math.max(end, from + Math.max(after, kLongRun)) : end;
    const wanted = to + after;
    for (const source of signals) {
      source.supply(wanted);
      to = Math.min(to, source.isEnded ? source.samples.end : source.samples.end - after);
    }
    if (to > from) {
      for (const input of this.inputs) if (input.level) fill(input.samples, input.level.level(), from, to);
      const at = samples.grow(to - from, this.keepFrom);
      kernel.run(
        this.inputs.map(input => input.samples),
        from,
        to,
        samples.data,
        at,
      );
      samples.end = to;
      for (const { reader } of this.inputs) if (reader) reader.from = Math.max(0, to - before);
    }
    this.isEnded = signals.every(source => source.isEnded && source.samples.end <= samples.end);
  }

  /** A variable that has changed holds from the next sample on; what the function remembers begins anew. */
  private currentKernel(): Kernel {
    const values = this.readValues();
    if (!this.kernel || values.some((value, i) => !Object.is(value, this.values[i]))) {
      this.kernel = this.makeKernel(values);
      this.values = values;
    }
    return this.kernel;
  }
}

/** Makes `samples` the stretch `from … to)` of a signal that has this value everywhere. */
function fill(samples: Samples, value: number, from: number, to: number): void {
  const count = to - from;
  if (samples.data.length < count) samples.data = new Float64Array(Math.ceil(1.25 * count)).fill(value);
  else if (!Object.is(samples.data[0], value)) samples.data.fill(value);
  samples.first = from;
  samples.end = to;
}
