/*
 * Turns the nodes of an expression into waves that are played sample by sample. Whatever is played
 * on its own becomes a `TrainWave`, which asks its segments for a length and then for a wave; that
 * wave may be a train again, so the calls go down through the expression. Numbers are handed on as
 * functions and read anew while playing, so variables can change in between. One counter of
 * changes is shared by the trains and also decides when measured lengths are thrown away.
 */
import { QelEnumHRESULTs, SpecialSegmentLengths } from 'engine/protocol/enums';
import { kEndlessRepeats } from '../calls/check-numbers';
import { type Expression, numberOf, writtenNumberOf } from '../calls/expression';
import type { SegmentMarkers } from './segment-markers';
import { type TrainSegment, TrainWave } from './train-wave';
import { LevelWave, PeriodicWave, RampWave, samplesIn, type Wave } from './wave';

export const kWaveformFunctions = ['Segment', 'Train', 'Ramp', 'Sine', 'Triangle', 'BadResult'];

/**
 * The inputs of a train before this one are repeats, scale, offset, period and the start of the
 * loop.
 */
const kFirstSegmentInput = 5;

/** What the player leaves to others. */
export interface WaveformHost {
  /** The number at a node, now; undefined when it is a signal. */
  levelAt(place: number): (() => number) | undefined;
  /** Another function's result over waveforms, from its beginning. */
  compute(place: number, position: number): Wave;
}

/** Plays the waveform functions of an expression. An inner waveform begins anew with each use. */
export class WaveformPlayer {
  /** Own lengths of nodes for the numbers as they are now. */
  private readonly lengths = new Map<number, number>();
  /**
   * A segment keeps no state of its own playing, so one object serves every train and every pass
   * that uses the node.
   */
  private readonly segments = new Map<number, TrainSegment>();
  private readonly variables: { value: number }[];
  private numbers: number[] = [];
  private changes = 0;

  constructor(
    private readonly expression: Expression,
    private readonly samplesPerSec: number,
    private readonly host: WaveformHost,
    private readonly markers: SegmentMarkers,
  ) {
    // These are the nodes themselves and not copies, so a value set on one of them is seen by
    // `countChanges`.
    this.variables = expression.nodes.filter(node => 'variable' in node);
  }

  /** The waveform of a node on its own: once, then 0 for ever. */
  startAlone(place: number, position: number): TrainWave {
    const node = this.expression.nodes[place];
    // A train brings its own repeats and period; anything else is wrapped into one that plays a
    // single segment once.
    if ('fn' in node && node.fn === 'Train') return this.train(node.args, position);
    const isSegment = 'fn' in node && node.fn === 'Segment';
    return this.once(isSegment ? this.segmentAt(place) : this.asSegment(place), position);
  }

  /** A waveform that is to be `length` samples long. */
  private start(place: number, length: number, position: number): Wave {
    // Has to come first: a function whose result is a plain number is a level too, and is not to
    // be computed as a waveform.
    const level = this.host.levelAt(place);
    if (level) return new LevelWave(level);
    const node = this.expression.nodes[place];
    if (!('fn' in node)) return new LevelWave(() => Number.NaN);
    const [a, b] = node.args;
    switch (node.fn) {
      case 'BadResult':
        return new LevelWave(() => 0);
      case 'Ramp':
        return new RampWave(this.numberAt(a), this.numberAt(b), length);
      case 'Sine':
      case 'Triangle':
        return new PeriodicWave(node.fn, this.numberAt(a), this.numberAt(b), this.samplesPerSec);
      case 'Train':
        return this.train(node.args, position);
      case 'Segment':
        return this.once(this.segmentAt(place), position);
      default:
        return this.host.compute(place, position);
    }
  }

  private train(args: readonly number[], position: number): TrainWave {
    const [repeats, scale, offset, period] = args;
    // Nodes with a `value` of their own are no segments and are left out here.
    const segments = args
      .slice(kFirstSegmentInput)
      .filter(place => !('value' in this.expression.nodes[place]))
      .map(place => this.segmentAt(place));
    return new TrainWave(
      {
        changes: () => this.countChanges(),
        segments,
        loopStart: numberOf(this.expression.nodes[args[4]]) ?? 0,
        repeats: () => this.passesAt(repeats),
        period: () => this.periodAt(period),
        scale: this.numberAt(scale),
        offset: this.numberAt(offset),
      },
      position,
    );
  }

  private once(segment: TrainSegment, position: number): TrainWave {
    const changes = () => this.countChanges();
    // With a period of 0 the pass is due where it began, so no padding follows the segment.
    const numbers = { loopStart: 0, repeats: () => 1, period: () => 0, scale: () => 1, offset: () => 0 };
    return new TrainWave({ changes, segments: [segment], ...numbers }, position);
  }

  private segmentAt(place: number): TrainSegment {
    const known = this.segments.get(place) ?? this.makeSegment(place);
    this.segments.set(place, known);
    return known;
  }

  private makeSegment(place: number): TrainSegment {
    const node = this.expression.nodes[place];
    if (!('fn' in node) || node.fn !== 'Segment') return this.asSegment(place);
    const [input, , name, flags] = node.args;
    const isMarked = ((numberOf(this.expression.nodes[flags]) ?? 0) & QelEnumHRESULTs.kQelHRSegmentMarker) !== 0;
    return {
      length: left => this.segmentLength(node.args, left),
      isWhole: this.lastsAsLongAsInput(node.args),
      // The position counts from the start of the whole stimulus, and a marker is added each time
      // the segment starts, thus once per pass.
      start: (length, position) => {
        if (isMarked) this.markers.add(position, String((this.expression.nodes[name] as { value?: unknown }).value));
        return this.start(input, length, position);
      },
    };
  }

  private asSegment(place: number): TrainSegment {
    return {
      length: () => this.lengthOf(place),
      isWhole: true,
      start: (length, position) => this.start(place, length, position),
    };
  }

  /**
   * `left` is called only for a segment that fills up the period. Callers that just measure give
   * 0, so such a segment adds nothing to a sum.
   */
  private segmentLength([input, duration]: readonly number[], left: () => number): number {
    switch (writtenNumberOf(this.expression.nodes[duration])) {
      case SpecialSegmentLengths.kSegmentLengthUnlimited:
        return Number.POSITIVE_INFINITY;
      case SpecialSegmentLengths.kSegmentLengthFromSource:
        return this.lengthOf(input);
      case SpecialSegmentLengths.kSegmentMinPeriodPadding:
        return left();
      default:
        return samplesIn(this.numberAt(duration)(), this.samplesPerSec);
    }
  }

  private lastsAsLongAsInput([input, duration]: readonly number[]): boolean {
    const { nodes } = this.expression;
    const node = nodes[input];
    if (writtenNumberOf(nodes[duration]) === SpecialSegmentLengths.kSegmentLengthFromSource) return true;
    if (!('fn' in node)) return false;
    if (node.fn === 'Ramp') return true;
    // Other inputs can be cut off when the duration becomes shorter, as nothing in them is
    // counted.
    if (node.fn !== 'Sine' && node.fn !== 'Triangle') return false;
    // So many waves: the script has divided their number by their frequency.
    const ofInput = this.variablesOf(input);
    // For example, 20 waves at 10 Hz are written as 20 / frequency, so both inputs share that
    // variable. After 10 waves a change to 20 Hz makes the duration 1 s, but the 10 waves left are
    // still given.
    return this.variablesOf(duration).some(name => ofInput.includes(name));
  }

  private variablesOf(place: number): string[] {
    const { nodes } = this.expression;
    const places = new Set([place]);
    // A set that grows while it is iterated also visits what was added, so this reaches all nodes
    // below, each once even if it is used twice.
    for (const one of places) {
      const node = nodes[one];
      if ('fn' in node) for (const arg of node.args) places.add(arg);
    }
    return [...places].flatMap(one => ('variable' in nodes[one] ? nodes[one].variable : []));
  }

  /** Samples after which a waveform has ended by itself; a level never does. */
  private lengthOf(place: number): number {
    // Must come before the lookup, since it empties `lengths` when a variable has changed;
    // otherwise an old length would be answered.
    this.countChanges();
    const known = this.lengths.get(place);
    if (known !== undefined) return known;
    const length = this.measure(place);
    this.lengths.set(place, length);
    return length;
  }

  private measure(place: number): number {
    const node = this.expression.nodes[place];
    if (!('fn' in node) || this.host.levelAt(place)) return Number.POSITIVE_INFINITY;
    if (node.fn === 'Ramp') return samplesIn(this.numberAt(node.args[2])(), this.samplesPerSec);
    if (node.fn === 'Segment') return this.segmentLength(node.args, () => 0);
    // This train is only measured and never played: `rest` starts no segment, so no markers are
    // added.
    if (node.fn === 'Train') return this.train(node.args, 0).rest();
    // What is made of waveforms lasts as long as the longest of them that ends.
    const lengths = node.args.map(arg => this.lengthOf(arg)).filter(Number.isFinite);
    // Lengths of 30, 50 and Infinity give 50; when none of them ends, the result does not end
    // either.
    return lengths.length > 0 ? Math.max(...lengths) : Number.POSITIVE_INFINITY;
  }

  private numberAt(place: number): () => number {
    // A signal has no single number, so it counts as 0 here.
    return this.host.levelAt(place) ?? (() => 0);
  }

  private passesAt(place: number): number {
    const repeats = this.numberAt(place)();
    const isEndless = repeats >= kEndlessRepeats || (writtenNumberOf(this.expression.nodes[place]) ?? 0) < 0;
    // 2.5 repeats make 3 passes, and what is no number makes none. A negative number means endless
    // only when it is written in the expression; otherwise it gives 0 passes.
    return isEndless ? Number.POSITIVE_INFINITY : Math.max(0, Math.ceil(repeats) || 0);
  }

  /**
   * In samples. The script can do without one. One that has come to nothing, as that of 0 Hz, has no end: the next pulse waits until
   * there is a period again.
   */
  private periodAt(place: number): number {
    const seconds = this.numberAt(place)();
    if (seconds > 0) return seconds * this.samplesPerSec;
    return writtenNumberOf(this.expression.nodes[place]) === undefined ? Number.POSITIVE_INFINITY : 0;
  }

  /**
   * A count and not a flag, because each train compares it with the one it saw last; a flag
   * cleared by the first to ask would hide the change from the others.
   */
  private countChanges(): number {
    // `Object.is` finds NaN equal to itself; with `!==` a variable that is NaN would count as
    // changed at each call. The first call finds no numbers yet and counts as a change if there
    // are variables.
    if (this.variables.some(({ value }, i) => !Object.is(value, this.numbers[i]))) {
      this.numbers = this.variables.map(({ value }) => value);
      this.lengths.clear();
      this.changes++;
    }
    return this.changes;
  }
}
