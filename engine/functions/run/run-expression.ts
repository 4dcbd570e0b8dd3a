import type { SignalLook } from '../calls/describe-result';
import type { Expression } from '../calls/expression';
import { setVariable } from '../calls/set-variable';
import { finite } from '../signals/kernel';
import type { SegmentMarker } from '../stimulus/segment-markers';
import type { FoundMarks } from './found-marks';
import { Graph, type GraphOptions, RunSetting } from './graph';
import { beginRound, isNode, type Reader, type SignalNode, type Timing } from './signal-node';
import { WaveNode } from './wave-node';

/**
 * Computes an expression over one block of a recording, or as a waveform that has no end. Results come in order, as many as
 * are certain by now: while the sources grow, `read` gives more, and in the end the same as if it had been asked once at the
 * end. Nothing is read from the sources before it is needed.
 */
export class ExpressionRun {
  /** Of the results. Rate 0: no signal takes part, so there are none. */
  readonly timing: Timing;
  /** Unit, prefix and first y range of the results. */
  readonly look: SignalLook;
  private readonly setting: RunSetting;
  private readonly graph: Graph;
  private readonly result: SignalNode | undefined;
  private readonly marks: SignalNode | undefined;
  private readonly resultReader: Reader | undefined;
  private readonly marksReader: Reader | undefined;
  private position = 0;

  constructor(
    private readonly expression: Expression,
    options: GraphOptions,
  ) {
    this.setting = new RunSetting(expression, options);
    this.graph = new Graph(this.setting);
    const operand = this.graph.operand(expression.result);
    this.result = isNode(operand) ? operand : undefined;
    this.marks = this.result && this.graph.marksOf(expression.result);
    this.resultReader = this.result?.addReader();
    this.marksReader = this.marks?.addReader();
    this.timing = this.result?.timing ?? { samplesPerSec: 0, startsAt: 0 };
    this.look = this.setting.looks[expression.result];
  }

  /** Memory that it takes, about, where that is much. */
  get bytes(): number {
    return this.graph.bytes;
  }

  /** Seconds of the block until which the last result may be that of now: others wait for an event that is long overdue. */
  get currentUntil(): number {
    return this.graph.currentUntil;
  }

  /** Results read so far. */
  get samples(): number {
    return this.position;
  }

  /** Everything has been read, which shows when a call finds nothing more. */
  get isFinished(): boolean {
    return !this.result || (this.result.isEnded && this.position >= this.result.samples.end);
  }

  /** A waveform that has played all it has: what follows is 0. */
  get isSilent(): boolean {
    return this.result instanceof WaveNode && this.result.isSilent;
  }

  /** A waveform that never falls silent by itself. */
  get isEndless(): boolean {
    return this.result instanceof WaveNode && this.result.isEndless;
  }

  /**
   * Samples left of the pulse that a waveform is giving, or of several, with all their phases, when they take no longer than `most`
   * together; else 0, as in the pause behind them.
   */
  pulseLeft(most: number): number {
    return this.result instanceof WaveNode ? this.result.pulseLeft(most) : 0;
  }

  /** The results carry events too. */
  get hasEvents(): boolean {
    return this.marks !== undefined;
  }

  /** From which sample on the sources must be known for the very results from `place` on. */
  needsFrom(place: number): number {
    return this.result && !this.marks ? this.result.needsFrom(place) : 0;
  }

  /**
   * Goes on at this result, before any is read, without those before it. What is read is the same to the last digit. False when
   * more than `most` others would have to be computed for that.
   */
  skipTo(place: number, most: number): boolean {
    const { result, resultReader } = this;
    const from = this.needsFrom(place);
    if (!result || !resultReader || place - from > most) return false;
    result.skipTo(from);
    resultReader.from = place;
    this.position = place;
    return true;
  }

  /** Fills `into` with the next results, tells `marks` of the events there, and answers how many results they are. */
  read(into: Float32Array, marks?: FoundMarks): number {
    const { result, position } = this;
    if (!result) return 0;
    beginRound();
    const wanted = position + into.length;
    result.supply(wanted);
    this.marks?.supply(wanted);
    const end = Math.min(wanted, result.samples.end, this.marks?.samples.end ?? wanted);
    const { data, first } = result.samples;
    // What is too large for a 32-bit float is a gap.
    const offset = position - first;
    const count = end - position;
    for (let i = 0; i < count; i++) into[i] = finite(Math.fround(data[offset + i]));
    if (marks && this.marks) marks.take(this.marks.samples, position, end);
    if (this.resultReader) this.resultReader.from = end;
    if (this.marksReader) this.marksReader.from = end;
    this.position = end;
    return end - position;
  }

  /** Changes what is computed from the next sample on; false when there is no such variable or it cannot take the value. */
  setVariable(name: string, value: number): boolean {
    return setVariable(this.expression, name, value);
  }

  /** Segments of a stimulus that began in what was read since the last call, and ask for a comment. */
  takeMarkers(): SegmentMarker[] {
    return this.setting.markers.take();
  }
}
