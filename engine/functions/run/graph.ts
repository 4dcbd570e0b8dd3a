import { describeNodes, type SignalLook } from '../calls/describe-result';
import type { Expression } from '../calls/expression';
import { describeFunction } from '../catalogue/catalogue';
import type { Kernel, Values } from '../signals/kernel';
import { kKernels } from '../signals/kernels';
import { Samples } from '../signals/samples';
import { SegmentMarkers } from '../stimulus/segment-markers';
import { kWaveformFunctions, WaveformPlayer } from '../stimulus/waveform-player';
import { AlignedNode } from './aligned-node';
import { CycleMarksNode, CycleTraceNode, CycleWork } from './cycle-nodes';
import { KernelNode } from './kernel-node';
import {
  currentRound,
  isNode,
  isSameRate,
  type Level,
  type Operand,
  type SignalNode,
  type Timing,
} from './signal-node';
import type { SignalReader } from './signal-reader';
import { MarksNode, SourceNode } from './source-nodes';
import { ComputedWave, WaveNode } from './wave-node';

export interface GraphOptions {
  /** undefined: the signal is not there, which counts as gaps. */
  signal(id: string): SignalReader | undefined;
  /** The rate of waveforms where no recorded signal gives one. */
  samplesPerSec?: number;
}

const kGap: Level = { level: () => Number.NaN };

/** What all parts of one running computation share. */
export class RunSetting {
  readonly looks: readonly SignalLook[];
  readonly markers: SegmentMarkers;
  /** Of waveforms: that of the fastest recorded signal, or of the run. */
  readonly timing: Timing;
  readonly fastest: SignalReader | undefined;
  readonly readers = new Map<string, SignalReader | undefined>();
  readonly player: WaveformPlayer;

  constructor(
    readonly expression: Expression,
    options: GraphOptions,
  ) {
    for (const node of expression.nodes) {
      if ('signal' in node) this.readers.set(node.signal, options.signal(node.signal));
    }
    this.looks = describeNodes(expression, id => this.readers.get(id));
    this.fastest = fastestOf(this.readers.values());
    this.timing = this.fastest ?? { samplesPerSec: options.samplesPerSec ?? 0, startsAt: 0 };
    this.markers = new SegmentMarkers(this.timing.samplesPerSec);
    const numbers = new Graph(this);
    const host = {
      levelAt: (place: number) => numbers.levelAt(place),
      compute: (place: number, position: number) => {
        const graph = new Graph(this, position);
        return new ComputedWave(graph.operand(place) as SignalNode, graph.waves);
      },
    };
    this.player = new WaveformPlayer(expression, this.timing.samplesPerSec, host, this.markers);
  }
}

/** The nodes of a computation. What several functions use is computed once. */
export class Graph {
  private readonly operands = new Map<number, Operand>();
  private readonly marks = new Map<number, SignalNode | undefined>();
  private readonly cycles = new Map<number, CycleWork>();

  constructor(
    private readonly setting: RunSetting,
    /** Where this part of a stimulus begins in the whole. */
    private readonly origin = 0,
  ) {}

  /** Memory that its functions take for what they look at, about. */
  get bytes(): number {
    return [...this.operands.values()].reduce((sum, operand) => sum + (isNode(operand) ? operand.bytes : 0), 0);
  }

  /** Seconds of the block until which its last results may be those of now, however much more of the sources is there. */
  get currentUntil(): number {
    return Math.min(...[...this.cycles.values()].map(work => work.currentUntil));
  }

  /** Those that were started for what was asked of it so far. */
  get waves(): WaveNode[] {
    return [...this.operands.values()].filter(operand => operand instanceof WaveNode);
  }

  /** The signal or number of a node. */
  operand(place: number): Operand {
    const known = this.operands.get(place);
    if (known) return known;
    const operand = this.make(place);
    this.operands.set(place, operand);
    return operand;
  }

  /** The events that a signal carries along: 1 at each, 0 elsewhere, NaN at gaps; undefined when it has none. */
  marksOf(place: number): SignalNode | undefined {
    if (!this.marks.has(place)) this.marks.set(place, this.makeMarks(place));
    return this.marks.get(place);
  }

  private make(place: number): Operand {
    const node = this.setting.expression.nodes[place];
    if ('signal' in node) {
      const reader = this.setting.readers.get(node.signal);
      return reader ? new SourceNode(reader) : kGap;
    }
    if (!('fn' in node)) return { level: () => (typeof node.value === 'number' ? node.value : Number.NaN) };
    if (kWaveformFunctions.includes(node.fn)) {
      const { timing, player, fastest } = this.setting;
      return timing.samplesPerSec > 0 ? new WaveNode(player.startAlone(place, this.origin), timing, fastest) : kGap;
    }
    if (node.fn === 'CyclicMeasurement') {
      const work = this.cycleWork(place, node.args);
      return work ? new CycleTraceNode(work) : kGap;
    }
    if (node.fn === 'EventRate') {
      const marks = this.marksOf(node.args[0]);
      return marks ? this.kernelNode(place, node.args, [marks]) : kGap;
    }
    const { inputs } = describeFunction(node.fn);
    const sources = node.args.filter((_, i) => inputs[i].type.startsWith('source'));
    return this.kernelNode(
      place,
      node.args,
      sources.map(source => this.operand(source)),
    );
  }

  private makeMarks(place: number): SignalNode | undefined {
    const node = this.setting.expression.nodes[place];
    if ('signal' in node) {
      const reader = this.setting.readers.get(node.signal);
      return reader?.readMarks ? new MarksNode(reader as ConstructorParameters<typeof MarksNode>[0]) : undefined;
    }
    if (!('fn' in node)) return undefined;
    if (node.fn === 'CyclicMeasurement') {
      const work = this.cycleWork(place, node.args);
      return work && new CycleMarksNode(work);
    }
    const shifted = node.fn === 'Shift' ? this.marksOf(node.args[0]) : undefined;
    return shifted && (this.kernelNode(place, node.args, [shifted]) as SignalNode);
  }

  private kernelNode(place: number, args: readonly number[], sources: readonly Operand[]): Operand {
    const { fn } = this.setting.expression.nodes[place] as { fn: string };
    const readValues = () => args.map(arg => this.valueAt(arg));
    const { unit } = this.setting.looks[args[0]];
    const signals = sources.filter(isNode);
    if (signals.length === 0) {
      const makeKernel = (values: Values) => kKernels[fn](values, { samplesPerSec: 1, unit });
      return sources.includes(kGap) ? kGap : new ComputedLevel(sources as Level[], readValues, makeKernel);
    }
    // The fastest signal leads, the first one among equals.
    const lead = signals.reduce((best, signal) =>
      signal.timing.samplesPerSec > best.timing.samplesPerSec && !isSameRate(signal.timing, best.timing)
        ? signal
        : best,
    );
    const { timing } = lead;
    const aligned = sources.map(source => (isNode(source) && source !== lead ? new AlignedNode(source, lead) : source));
    return new KernelNode(aligned, timing, readValues, values =>
      kKernels[fn](values, { samplesPerSec: timing.samplesPerSec, unit }),
    );
  }

  private cycleWork(place: number, [source, measurement, preset, value]: readonly number[]): CycleWork | undefined {
    const signal = this.operand(source);
    if (!isNode(signal)) return undefined;
    let work = this.cycles.get(place);
    if (!work) {
      const [name, presetName] = [String(this.valueAt(measurement)), String(this.valueAt(preset))];
      work = new CycleWork(signal, name, presetName, this.valueAt(value) as number | undefined);
      this.cycles.set(place, work);
    }
    return work;
  }

  /** The value of an argument as it is now; undefined for signals and automatic values. */
  private valueAt(place: number): Values[number] {
    const node = this.setting.expression.nodes[place];
    return 'value' in node ? node.value : undefined;
  }

  /** The number at a node; undefined for signals. */
  levelAt(place: number): (() => number) | undefined {
    const node = this.setting.expression.nodes[place];
    // Waveforms are started where they are used, each time anew.
    if ('fn' in node && kWaveformFunctions.includes(node.fn)) return undefined;
    const operand = this.operand(place);
    return isNode(operand) ? undefined : () => operand.level();
  }
}

function fastestOf(readers: Iterable<SignalReader | undefined>): SignalReader | undefined {
  let fastest: SignalReader | undefined;
  for (const reader of readers) {
    if (reader && !(fastest && fastest.samplesPerSec >= reader.samplesPerSec)) fastest = reader;
  }
  return fastest;
}

/** A number that follows from others, which may change from round to round. */
class ComputedLevel implements Level {
  private readonly result = new Float64Array(1);
  private computedIn = -1;

  constructor(
    private readonly sources: readonly Level[],
    private readonly readValues: () => Values,
    private readonly makeKernel: (values: Values) => Kernel,
  ) {}

  level(): number {
    if (this.computedIn === currentRound()) return this.result[0];
    this.computedIn = currentRound();
    const samples = this.sources.map(source => Samples.of([source.level()]));
    this.makeKernel(this.readValues()).run(samples, 0, 1, this.result, 0);
    return this.result[0];
  }
}
