/*
 * Maps each reason why an output cannot be used, or needs the user's consent, to words for the
 * user. Most entries are finished strings, localised once when the module loads, so a later change
 * of language does not reach them. The entry for different units is a function, because its text
 * depends on both outputs; it is localised at each call. Callers therefore have to treat that
 * entry apart from the others.
 */
import { localise } from 'libs/localisation/localise';
import { OutputCompatibilityError } from './stimulator-enums';

const kLongUnitNames: Readonly<Record<string, string>> = { A: 'Amps', V: 'Volts' };
/**
 * Only the bare units have a long name. Others pass through unchanged: 'V' gives 'Volts', but 'mV'
 * stays 'mV'.
 */
const longUnitName = (units: string): string => kLongUnitNames[units] ?? units;

/**
 * The key is completed with the prefix that all entries share, and the English text goes along
 * with it.
 */
const text = (key: string, english: string): string =>
  localise(`outputProxy.output-compatibility-errors.${key}`, english);

/** In words. That of different units is made from the units of the protocol's other outputs and those of the output. */
export const OutputCompatibilityErrorMessages = {
  [OutputCompatibilityError.DeviceNotConnected]: text('device-not-connected', 'Device not found.'),
  [OutputCompatibilityError.DeviceErrorDetected]: text('device-error-detected', 'Device error detected.'),
  [OutputCompatibilityError.HardwareDoesNotMatch]: text(
    'hardware-doesnt-match',
    'The connected physical device does not match the device previously used by this protocol.',
  ),
  [OutputCompatibilityError.NumberOfOutputsError]: text(
    'insufficient-number-of-outputs',
    'Connected device has an insufficient number of outputs.',
  ),
  [OutputCompatibilityError.OutputTypeError]: text(
    'output-type',
    'The corresponding output on the connected device is not the same type of stimulator.',
  ),
  [OutputCompatibilityError.MaxAmplitudeRangeError]: text(
    'maximum-amplitude-range',
    'The corresponding output on the connected device does not support the same amplitude range as the previously used device.',
  ),
  [OutputCompatibilityError.MaxFrequencyError]: text(
    'maximum-frequency-range',
    'The corresponding output on the connected device does not support the same frequency range as the previously used device.',
  ),
  [OutputCompatibilityError.OutputSampleRateError]: text(
    'output-sample-rate',
    'The corresponding output on the connected device does not support the same output sampling rate as the previously used device.',
  ),
  // The placeholders stand in plain quotes, so JavaScript leaves them for `localise` to fill by
  // position: `${0}` is the unit of the others and `${1}` that of this output, although the
  // sentence names them the other way round. Swapping the arguments would swap the units.
  [OutputCompatibilityError.UnitsDoNotMatch]: (unitsOfOthers: string, units: string): string =>
    localise(
      'outputProxy.output-compatibility-errors.units-do-not-match',
      'The units do not match with the other connected device outputs. (This output uses ${1}, other connected outputs use ${0}).',
      longUnitName(unitsOfOthers),
      longUnitName(units),
    ),
  [OutputCompatibilityError.AmplitudeRangesDoNotIntersect]: text(
    'amplitude-ranges-do-not-intersect',
    'The amplitude ranges do not match with the other connected device outputs.',
  ),
  [OutputCompatibilityError.DACStepsDoNotMatch]: text(
    'dac-steps-do-not-match',
    'The amplitude resolution does not match with the other connected device outputs.',
  ),
} as const;
