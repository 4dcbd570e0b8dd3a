import { UnitPrefix } from 'engine/protocol/enums';
import { type BlockCycles, findCycles } from '../cycles/find-cycles';
import { kDefaultCyclePreset } from '../cycles/presets';
import type { SignalReader } from '../run/signal-reader';
import { keepsPrefix } from '../units';
import { cyclesInRange, type RangeCycles } from './cycle-statistics';
import { kRangeClasses, type RangeClass, type RangeView } from './range-classes';
import { firstSampleFrom, type RangePart, RangeSamples } from './range-samples';

/** A range of one signal, given as its part of each block that it touches. Several things can be worked out of it. */
export class CalculatedRange implements RangeView {
  readonly samples: RangeSamples;
  readonly comments: readonly string[];
  private foundCycles: RangeCycles | undefined;

  constructor(
    readonly parts: readonly RangePart[],
    readonly options: RangeOptions = {},
  ) {
    this.samples = new RangeSamples(parts);
    this.comments = options.comments ?? [];
  }

  cycles(): RangeCycles {
    const { isBetween, parts } = this.samples;
    const cyclesOf = this.options.cyclesOf ?? (signal => findCycles(signal, kDefaultCyclePreset.name, undefined));
    this.foundCycles ??= cyclesInRange(isBetween ? [] : parts, ({ signal }) => cyclesOf(signal));
    return this.foundCycles;
  }

  /** The block still fills, and what comes next may change what is found in the range: a calculated signal lags behind. */
  isOpenFor({ source }: RangeClass): boolean {
    if (source === 'comments') return false;
    const lacksSamples = this.parts.some(
      ({ signal, right }) => !signal.isFinished && firstSampleFrom(signal, right) > signal.samples,
    );
    return lacksSamples || (source === 'cycles' && !this.cycles().areCertain);
  }
}

export interface RangeOptions {
  /** The signal's value at the delta reference, unprefixed, where it has one and results may use it. */
  delta?: { value: number; unit: string };
  /** Texts of the comments in the range. */
  comments?: readonly string[];
  /** The cycles of a whole block, so that many ranges can share them; absent: found anew with the default preset. */
  cyclesOf?: (signal: SignalReader) => BlockCycles;
}

/** '' where there is nothing to work out; texts also for what cannot be one number. */
export interface RangeResult {
  /** Unprefixed, whether or not there is a delta reference. */
  value: number | string;
  /** Unprefixed. */
  unit: string;
  /** In which the result is shown. */
  prefix: UnitPrefix;
  /** The signal's value at the delta reference, where the result is shown as the difference from it. */
  reference?: number;
}

const kDefaultRangeClass = 'Mean';
const classesByName = new Map(kRangeClasses.map(one => [one.className, one]));

/** The class of this name; '' is the default one. Throws for a name that is not known. */
export function findRangeClass(name: string): RangeClass {
  const found = classesByName.get(name || kDefaultRangeClass);
  if (!found) throw new Error(`There is no range calculation "${name}".`);
  return found;
}

export function calculateRange(kind: RangeClass, range: CalculatedRange): RangeResult {
  const { parts } = range.samples;
  const signal = parts[0]?.signal ?? range.parts[0]?.signal;
  if (parts.length > 1) {
    if (kind.isInSignalUnit && parts.some(part => part.signal.unit !== signal?.unit)) return plain('Multiple Units');
    if (kind.needsOneBlock) return plain('Discontinuous');
  }
  const value = kind.calculate(range);
  if (value === undefined || typeof value === 'string') return plain(value ?? '');

  const unit = kind.unit(signal?.unit ?? '');
  const prefix = kind.isInSignalUnit && keepsPrefix(unit, signal.unit) ? signal.prefix : UnitPrefix.kNoPrefix;
  const { delta } = range.options;
  const isRelative = kind.isRelative && delta !== undefined && !Number.isNaN(delta.value) && delta.unit === signal.unit;
  return { value, unit, prefix, reference: isRelative ? delta.value : undefined };
}

function plain(value: string): RangeResult {
  return { value, unit: '', prefix: UnitPrefix.kNoPrefix };
}
