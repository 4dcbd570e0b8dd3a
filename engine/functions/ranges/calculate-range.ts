import { UnitPrefix } from 'engine/protocol/enums';
import { type BlockCycles, findCycles } from '../cycles/find-cycles';
import { kDefaultCyclePreset } from '../cycles/presets';
import type { SignalReader } from '../run/signal-reader';
import { keepsPrefix } from '../units';
import { cyclesInRange } from './cycle-statistics';
import { kRangeClasses, type RangeClass } from './range-classes';
import { type RangePart, RangeSamples } from './range-samples';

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
  /** Unprefixed. */
  value: number | string;
  /** Unprefixed; a difference from the delta reference is marked apart. */
  unit: string;
  /** In which the result is shown. */
  prefix: UnitPrefix;
  isDelta: boolean;
}

const kDefaultRangeClass = 'Mean';
const classesByName = new Map(kRangeClasses.map(one => [one.className, one]));

/** The class of this name; '' is the default one. Throws for a name that is not known. */
export function findRangeClass(name: string): RangeClass {
  const found = classesByName.get(name || kDefaultRangeClass);
  if (!found) throw new Error(`There is no range calculation "${name}".`);
  return found;
}

/** Works one thing out for a range of one signal, given as its part of each block that it touches. */
export function calculateRange(name: string, range: readonly RangePart[], options: RangeOptions = {}): RangeResult {
  const found = findRangeClass(name);
  const samples = new RangeSamples(range);
  const units = new Set(samples.parts.map(({ signal }) => signal.unit));
  if (found.isInSignalUnit && units.size > 1) return plain('Multiple Units');
  if (found.needsOneBlock && samples.parts.length > 1) return plain('Discontinuous');
  const cyclesOf = options.cyclesOf ?? (signal => findCycles(signal, kDefaultCyclePreset.name, undefined));
  const value = found.calculate({
    parts: range,
    samples,
    cycles: () => cyclesInRange(samples.isBetween ? [] : samples.parts, ({ signal }) => cyclesOf(signal)),
    comments: options.comments ?? [],
  });
  if (value === undefined || typeof value === 'string') return plain(value ?? '');

  const signal = samples.parts[0]?.signal ?? range[0]?.signal;
  const unit = found.unit(signal?.unit ?? '');
  const prefix = found.isInSignalUnit && keepsPrefix(unit, signal.unit) ? signal.prefix : UnitPrefix.kNoPrefix;
  const { delta } = options;
  const isDelta = found.isRelative && delta !== undefined && !Number.isNaN(delta.value) && delta.unit === signal.unit;
  return { value: isDelta ? value - delta.value : value, unit, prefix, isDelta };
}

function plain(value: string): RangeResult {
  return { value, unit: '', prefix: UnitPrefix.kNoPrefix, isDelta: false };
}
