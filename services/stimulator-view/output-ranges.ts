/** What the outputs of one protocol can do together. */
import { kDefaultStimOutputSamplesPerSec, LegacyIsoStimulators, TOutputType, UnitPrefix } from 'engine/protocol/enums';
import type { OutputRange } from 'engine/protocol/types';
import type { PhysicalOutputDescriptor } from 'libs/zorbel-sys/zorbel-types';
import { OutputMode } from './stimulator-enums';
import { rangeIncludesSecondary, rangesAreEqual } from './util/stimulator-types-and-utilities';

const kUnitsOfModes: Readonly<Record<OutputMode, string>> = { Voltage: 'V', Current: 'A' };
/** Whether a number of this unit can be what an output gives. */
export const isUnitOfOutputs = (units: string): boolean => Object.values(kUnitsOfModes).includes(units);
/**
 * Everything but 'A' counts as voltage, also units that isUnitOfOutputs turns down.
 */
export const modeOfRange = ({ units }: { units: string }): OutputMode =>
  units === kUnitsOfModes.Current ? OutputMode.Current : OutputMode.Voltage;

/** For protocols without outputs. */
export const kDefaultRanges: Readonly<Record<OutputMode, OutputRange>> = {
  Voltage: { min: -10, max: 10, units: 'V', suggestedPrefix: UnitPrefix.kNoPrefix, resolution: 0.001 },
  Current: { min: -0.1, max: 0.1, units: 'A', suggestedPrefix: UnitPrefix.kMilli, resolution: 0.00001 },
};

/** Which stimulators a protocol plays on. */
export type HardwareType = 'legacyIso' | 'KV_DAC' | 'RStim';

export interface CollectiveCapabilities {
  maximumFrequency: { units: string; value: number };
  maximumPulseRate: { units: string; value: number };
  maximumPulseWidth: { min: number; max: number; units: string };
  maximumAmplitudeRange: OutputRange;
  maximumOutputSamplesPerSecond: { units: string; value: number };
  /**
   * Steers getOutputDefaultForInput, where an amplitude starts at a tenth of the maximum for
   * legacyIso and at half of it for the others.
   */
  hardwareType: HardwareType;
}

type Descriptors = readonly PhysicalOutputDescriptor[];

/** Those that all outputs have, in the order of the first. */
export function commonOutputRanges(...outputs: readonly { outputRanges: OutputRange[] }[]): OutputRange[] {
  // No outputs give an empty list. A single output keeps all its ranges, since every holds for an
  // empty list of others.
  const [first, ...others] = outputs;
  return (first?.outputRanges ?? []).filter(range =>
    others.every(({ outputRanges }) => outputRanges.some(other => rangesAreEqual(range, other))),
  );
}

/** Ranges that differ only in the other quantity are one choice; the one with the most room for it is kept. */
export function removeDuplicatePrimaryRanges(ranges: readonly OutputRange[]): OutputRange[] {
  const kept: OutputRange[] = [];
  for (const range of ranges) {
    const place = kept.findIndex(({ max, units }) => max === range.max && units === range.units);
    // For a range not met before, findIndex gives -1 and reading that place yields undefined,
    // which leads to the push. If the kept range has a second maximum of 0.01 and a later match
    // has 0.02, the later one takes over the same place, so the order of choices stays.
    const known = kept[place];
    if (!known) kept.push(range);
    else if (rangeIncludesSecondary(known) && (known.secondaryMax ?? 0) < (range.secondaryMax ?? 0))
      kept[place] = range;
  }
  return kept;
}

/**
 * An empty list gives Infinity here and -Infinity in most.
 */
const least = (values: readonly number[]): number => Math.min(...values);
const most = (values: readonly number[]): number => Math.max(...values);

/** Of outputs that can give volts and amperes, only the ranges of the mode in force are looked at. */
export function collectiveCapabilities(outputs: Descriptors, mode: OutputMode): CollectiveCapabilities | undefined {
  const [first] = outputs;
  if (!first) return undefined;
  const rangesOf = ({ outputRanges }: PhysicalOutputDescriptor): OutputRange[] => {
    const ofMode = outputRanges.filter(range => modeOfRange(range) === mode);
    // An output without a range of this mode still takes part, with whatever ranges it has.
    return ofMode.length > 0 ? ofMode : outputRanges;
  };
  // Units, prefix and step of the common amplitude are taken from the first output alone; bounds
  // of the others are compared as plain numbers.
  const { units, suggestedPrefix, resolution } = rangesOf(first)[0] ?? kDefaultRanges[mode];
  // A limit must hold for all outputs at once, so the lowest maximum and the highest minimum win.
  // For amplitudes, each output first offers the furthest bounds of its ranges: one with ±5 and
  // ±10 offers 10, another with just ±5 offers 5, and the result is -5 to 5. Pulses are also never
  // shorter than one sample at the default rate.
  return {
    maximumFrequency: {
      units: first.maximumFrequency.units,
      value: least(outputs.map(({ maximumFrequency }) => maximumFrequency.value)),
    },
    maximumPulseRate: {
      units: first.maximumPulseRate.units,
      value: least(outputs.map(({ maximumPulseRate }) => maximumPulseRate.value)),
    },
    maximumPulseWidth: {
      max: least(outputs.map(({ pulseWidthRange }) => pulseWidthRange.max)),
      min: most([1 / kDefaultStimOutputSamplesPerSec, ...outputs.map(({ pulseWidthRange }) => pulseWidthRange.min)]),
      units: first.pulseWidthRange.units,
    },
    maximumAmplitudeRange: {
      max: least(outputs.map(output => most(rangesOf(output).map(({ max }) => max)))),
      min: most(outputs.map(output => least(rangesOf(output).map(({ min }) => min)))),
      units,
      suggestedPrefix,
      resolution,
    },
    maximumOutputSamplesPerSecond: {
      units: 's',
      value: least(outputs.map(({ outputSamplesPerSecond }) => outputSamplesPerSecond)),
    },
    hardwareType: getHardwareType(outputs),
  };
}

/**
 * Typed as unknown so that includes accepts a plain number.
 */
const kLegacyTypes: readonly unknown[] = Object.values(LegacyIsoStimulators);

export function getHardwareType(outputs: readonly { type: number }[]): HardwareType {
  // An empty list ends here too, since every is true for it.
  if (outputs.every(({ type }) => kLegacyTypes.includes(type))) return 'legacyIso';
  if (outputs.every(({ type }) => type === TOutputType.KVDAC)) return 'KV_DAC';
  if (outputs.every(({ type }) => type === TOutputType.RSSv1)) return 'RStim';
  // Mixed kinds are reported but still get an answer, so callers need not handle a missing type.
  console.warn('A protocol has stimulators of different kinds');
  return 'legacyIso';
}
