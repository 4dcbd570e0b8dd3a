/** What the outputs of each kind can do. A range's place in its list is its range index. */
import { StimulatorAttributes, TOutputType, UnitPrefix } from '../protocol/enums';
import type { OutputCapabilities, OutputRange } from '../protocol/types';
import type { DeviceModel, OutputModel } from './device-model';

const kSteps = 65_536;

/**
 * A largest value of 1 or more is shown without prefix, anything smaller in thousandths: 5 V stays
 * in volts, 0.5 V is offered as millivolts. The resolution is a ten-thousandth of `max` alone,
 * whatever `min` is, so 10 V gives 0.001 V.
 */
function range(min: number, max: number, units: string): OutputRange {
  const suggestedPrefix = max >= 1 ? UnitPrefix.kNoPrefix : UnitPrefix.kMilli;
  return { min, max, units, suggestedPrefix, resolution: max / 10_000 };
}

/**
 * Puts two units into one entry, so that a single range index selects both. Neither argument is
 * changed.
 */
function withSecond(first: OutputRange, second: OutputRange): OutputRange {
  return {
    ...first,
    secondaryMin: second.min,
    secondaryMax: second.max,
    secondaryUnits: second.units,
    secondarySuggestedPrefix: second.suggestedPrefix,
    secondaryResolution: second.resolution,
  };
}

const around = (full: number, units: string) => range(-full, full, units);

const kAnalogRanges = [10, 5, 2, 1, 0.5, 0.2].map(full => around(full, 'V'));
/**
 * Indices 0 and 1 are led by volts, with ±0.1 A as the second unit; indices 2 to 4 are led by
 * amperes, with ±10 V second. Add new ranges at the end, since an insertion would shift the
 * indices behind it.
 */
const kStimulatorRanges = [
  ...[10, 1].map(full => withSecond(around(full, 'V'), around(0.1, 'A'))),
  ...[0.1, 0.01, 0.001].map(full => withSecond(around(full, 'A'), around(10, 'V'))),
];
/**
 * These start at zero, unlike the ranges above, which reach equally far to both sides.
 */
const kIsolatedRanges = [range(0, 0.01, 'A'), range(0, 0.001, 'A')];

/**
 * The capability record of one output; `internalIsoStim` asks about the isolated stimulator built into it. Throws for an
 * output that the unit does not have.
 */
export function outputCapabilities(
  model: DeviceModel,
  outputIndex: number,
  internalIsoStim = false,
): OutputCapabilities {
  const output = model.outputs[outputIndex];
  if (!output) throw new Error(`${model.modelName} has no output ${outputIndex + 1}.`);
  // An isolated output can be asked about both ways: with the flag it answers as the stimulator,
  // without it as a plain analog output that carries the `kSSSTCanInternIso` bit.
  if (internalIsoStim && output.kind !== 'isolated') {
    throw new Error(`Output ${outputIndex + 1} of ${model.modelName} has no isolated stimulator.`);
  }
  const common = { outputIndex, internalIsoStim, outputSamplesPerSecond: 20_000, numberOfDacSteps: kSteps };
  // Spread anew into each field below, so that the two maxima of a record are separate objects.
  const rate = { value: 2000, units: 'Hz' };
  if (internalIsoStim) {
    return {
      type: TOutputType.QelStim,
      attributes: StimulatorAttributes.kSSSTCanIsolate | StimulatorAttributes.kSSSTCanInternIso,
      ...common,
      outputRanges: copied(kIsolatedRanges),
      maximumFrequency: { ...rate },
      maximumPulseRate: { ...rate },
      pulseWidthRange: { min: 0.00005, max: 0.002, units: 's' },
    };
  }
  return {
    type: output.kind === 'stimulator' ? TOutputType.RSSv1 : TOutputType.KVDAC,
    attributes: attributesOf(output),
    ...common,
    outputRanges: copied(output.kind === 'stimulator' ? kStimulatorRanges : kAnalogRanges),
    maximumFrequency: { ...rate },
    maximumPulseRate: { ...rate },
    pulseWidthRange: { min: 0.00005, max: Number.POSITIVE_INFINITY, units: 's' },
  };
}

/**
 * A stimulator returns early, so `canSingleEnded` counts only for the other kinds. A zero adds no
 * bit.
 */
function attributesOf(output: OutputModel): number {
  const a = StimulatorAttributes;
  if (output.kind === 'stimulator') return a.kSSSTCanAnalogue | a.kSSSTIsBipolar | a.kSSSTCanVoltsAndAmps;
  return (
    a.kSSSTCanAnalogue |
    a.kSSSTIsBipolar |
    (output.canSingleEnded ? a.kSSSTCanSingleEnded : 0) |
    (output.kind === 'isolated' ? a.kSSSTCanInternIso : 0)
  );
}

/**
 * The range lists are shared by all calls; a caller that changes its record must not change them.
 * One level of copying is enough, as a range holds only plain values.
 */
function copied(ranges: OutputRange[]): OutputRange[] {
  return ranges.map(one => ({ ...one }));
}
