/*
 * Makes the errors that tell a person why a calculation text cannot be used. The functions only
 * build an error and leave throwing to the caller. The sentences stand in ordinary quotes, not
 * backticks, so places such as `${0}` reach `localise` unfilled, followed by the values for them.
 */
import { localise } from 'libs/localisation/localise';

const kLongestQuote = 40;

/** A calculation text that cannot be used, in words for the person who reads them. */
export class CalculationTextError extends Error {}

/** Says what stands at a place of the text, and where that is. */
export function notAllowed(text: string, start: number, end = text.length): CalculationTextError {
  const lines = text.slice(0, start).split(/\r\n|[\n\r\u2028\u2029]/);
  const [quote] = text.slice(start, Math.min(end, start + kLongestQuote)).split(/[\n\r]/);
  return new CalculationTextError(
    localise(
      'calculation-error.not-allowed',
      "Line ${0}, column ${1}: '${2}' is not allowed in a calculation.",
      lines.length,
      (lines.at(-1) as string).length + 1,
      quote.trim() || localise('calculation-error.end-of-text', 'end of the text'),
    ),
  );
}

export const textErrors = {
  tooLarge: () =>
    new CalculationTextError(
      localise('calculation-error.text-too-large', 'The calculation text is too long or nested too deeply.'),
    ),
  incomplete: (name: string) =>
    new CalculationTextError(
      localise('calculation-error.text-incomplete', "The calculation '${0}' has no name or no inputs.", name),
    ),
  noResult: (name: string) =>
    new CalculationTextError(
      localise('calculation-error.no-result', "'${0}' has no result, because an earlier function is missing.", name),
    ),
  tooManyCalls: () =>
    new CalculationTextError(localise('calculation-error.too-many-calls', 'The calculation calls too many functions.')),
  callsItself: (name: string) =>
    new CalculationTextError(
      localise('calculation-error.calls-itself', "The calculation '${0}' calls itself, or is nested too deeply.", name),
    ),
};
