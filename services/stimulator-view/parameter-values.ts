/** Numbers of waveform parameters: their prefixes and rounding, and what the outputs of a protocol say about them. */
import type { UnitPrefix } from 'engine/protocol/enums';
import { roundToOrderOfMagnitude, snapToResolution } from 'libs/utility/rounding';
import { kUnitPrefixes } from 'libs/zorbel-sys/zorbel-enums';
import type { StimulatorProtocolOutputs } from './protocol-outputs';
import type { ScriptInput } from './util/stimulator-script-accessors';

/** The step of buttons, in display units. */
export const kDefaultIncrementAmount = 1;
/** In display units. */
export const kDefaultWaveformParameterResolution = 0.001;

/** Tie an input to one capability of the outputs. An input has one of them at most. */
export const kFunctionParamCapabilityPropertyStrings = [
  'stimulatorAmplitude',
  'stimulatorPulseWidth',
  'stimulatorPulseRate',
  'stimulatorFrequency',
] as const;
type CapabilityProperty = (typeof kFunctionParamCapabilityPropertyStrings)[number];

export type OutputState = Pick<StimulatorProtocolOutputs, 'collectiveOutputCapabilities' | 'activeOutputRange'>;

export const valueOfPrefix = (prefix: UnitPrefix): number => kUnitPrefixes.getPrefixValueForEnum(prefix) ?? 1;

export const getUnitsString = (units: string, prefix: UnitPrefix): string =>
  units && `${kUnitPrefixes.getPrefixNameForEnum(prefix) ?? ''}${units}`;

export const convertFromOnePrefixToAnother = (value: number, current: UnitPrefix, desired: UnitPrefix): number =>
  (value * valueOfPrefix(current)) / valueOfPrefix(desired);

/** Without prefix: a rhythm is the same in hertz and as a period. Nothing for units of different things. */
export function convertUnits(value: number, current: string, desired: string): number | undefined {
  if (current === desired) return value;
  const isRhythm = [current, desired].toSorted().join() === 'Hz,s';
  return isRhythm && value !== 0 ? 1 / value : undefined;
}

/** Value and resolution are without prefix, the answer has it. */
export function roundAndApplyPrefix(value: number, resolution: number, prefix: UnitPrefix): number {
  const factor = valueOfPrefix(prefix);
  const step = resolution / factor;
  // Two digits more than the first one of the step: a step of 0.25 has them, and noise lies further back.
  return roundToOrderOfMagnitude(snapToResolution(value / factor, step), Math.floor(Math.log10(step)) - 2);
}

export const frequencyToPeriodMs = (frequency: number): number => 1000 / frequency;

const capabilitiesOf = ({ properties = [] }: ScriptInput): CapabilityProperty[] =>
  kFunctionParamCapabilityPropertyStrings.filter(property => properties.includes(property));

export interface InputCapability {
  min?: number;
  max?: number;
  resolution?: number;
  units?: string;
  unitPrefix?: UnitPrefix;
}

/** Nothing without outputs, and for inputs that no output limits. All numbers are without prefix. */
export function getInputCapability(input: ScriptInput, outputs: OutputState): InputCapability | undefined {
  const [property] = capabilitiesOf(input);
  const together = property && outputs.collectiveOutputCapabilities;
  if (!together) return undefined;
  switch (property) {
    case 'stimulatorAmplitude': {
      const { min, max, resolution, units, suggestedPrefix: unitPrefix } = outputs.activeOutputRange;
      return { min, max, resolution, units, unitPrefix };
    }
    case 'stimulatorPulseWidth': {
      const { min, max } = together.maximumPulseWidth;
      const resolution = 1 / together.maximumOutputSamplesPerSecond.value;
      return { min, resolution, ...(Number.isFinite(max) && { max }) };
    }
    case 'stimulatorPulseRate':
      return { max: together.maximumPulseRate.value };
    case 'stimulatorFrequency':
      return { max: together.maximumFrequency.value };
  }
}

/** What suits the hardware, for an input that the user has not set. */
export function getOutputDefaultForInput(input: ScriptInput, outputs: OutputState): number | undefined {
  const together = outputs.collectiveOutputCapabilities;
  if (!together || !input.properties) return undefined;
  const properties = capabilitiesOf(input);
  if (properties.length > 1) {
    console.warn('Multiple mutually exclusive stimulator properties are present, behaviour is undefined.');
  }
  const isLegacy = together.hardwareType === 'legacyIso';
  // The first level of a step stays at 0.
  const isZero = input.value === 0 || input.default === 0;
  if (properties.includes('stimulatorAmplitude') && !isZero)
    return outputs.activeOutputRange.max * (isLegacy ? 0.1 : 0.5);
  if (properties.includes('stimulatorPulseWidth') && isLegacy) {
    return Number(together.maximumPulseWidth.max.toPrecision(1)) / 2;
  }
  return undefined;
}
