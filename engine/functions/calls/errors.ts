/*
 * Builds the errors that the argument checks throw, with their texts localised at the moment of
 * the call. The members only return an error, so the caller has to throw it. Placeholders such as
 * ${0} stand in ordinary strings and are numbered in the order of the values after the text.
 */
import { localise } from 'libs/localisation/localise';

/** What users read when an argument does not fit. `input` is the input's name. */
export const argumentErrors = {
  signal: (input: string) => new Error(localise('calculation-error.signal', "'${0}' needs a signal.", input)),
  number: (input: string) => new Error(localise('calculation-error.number', "'${0}' must be a number.", input)),
  // Both limits are allowed values. For the loop start of a train with 3 segments they are 0 and
  // 2.
  between: (input: string, min: number, max: number) =>
    new Error(localise('calculation-error.between', "'${0}' must be between ${1} and ${2}.", input, min, max)),
  // Meant for a negative number that came from a changed variable; a −1 written in the script is
  // accepted as endless.
  repeats: (input: string, endless: number) =>
    new Error(localise('calculation-error.repeats', "'${0}' must be 0 or more. ${1} is without end.", input, endless)),
  option: (input: string, options: readonly string[]) =>
    new Error(localise('calculation-error.option', "'${0}' must be one of: ${1}.", input, options.join(', '))),
  // Equal numbers fail as well: 5 and 5 leave nothing between them.
  order: (lower: string, higher: string) =>
    new Error(localise('calculation-error.order', "'${0}' must be less than '${1}'.", lower, higher)),
  earlier: (input: string) =>
    new Error(localise('calculation-error.earlier', "'${0}' has no value, because an earlier function failed.", input)),
  noSignal: () => new Error(localise('calculation-error.no-signal', 'At least one input must be a signal.')),
  events: (input: string) =>
    new Error(
      localise(
        'calculation-error.events',
        "'${0}' needs a signal with events, such as a result of CyclicMeasurement.",
        input,
      ),
    ),
  expression: (character: number) =>
    new Error(localise('calculation-error.expression', 'The expression has an error at character ${0}.', character)),
  waveform: () =>
    new Error(localise('calculation-error.waveform', 'A stimulus waveform cannot use a recorded signal.')),
  tooDeep: () =>
    new Error(localise('calculation-error.too-deep', 'The calculation has too many functions one after the other.')),
  tooMany: (displayName: string, most: number) =>
    new Error(localise('calculation-error.too-many', '${0} takes at most ${1} values.', displayName, most)),
};
