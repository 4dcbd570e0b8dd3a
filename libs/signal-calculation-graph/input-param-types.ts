/** What the inputs of calculation functions take, as bits and as the words that texts have for it. */
import { CalcParamAttributes } from 'engine/protocol/enums';

const {
  kCalcParamUnknown,
  kCalcParamNumber,
  kCalcParamString,
  kCalcParamSource,
  kCalcParamSourceOrNumber,
  kCalcParamAttributesAuto,
  kCalcParamAttributesOptionalMask,
} = CalcParamAttributes;

const has = (attributes: number | undefined, bits: number): boolean => ((attributes ?? 0) & bits) !== 0;

export const isInputParamASource = (attributes?: number): boolean => has(attributes, kCalcParamSource);
export const isInputParamANumber = (attributes?: number): boolean => has(attributes, kCalcParamNumber);
export const isInputParamAString = (attributes?: number): boolean => has(attributes, kCalcParamString);
/** Takes a value in place of a signal, or takes only a number. */
export const isInputParamASourceOrNumber = isInputParamANumber;
/** The engine finds the value when none is given. */
export const isInputParamAuto = (attributes?: number): boolean =>
  ((attributes ?? 0) & kCalcParamAttributesOptionalMask) === kCalcParamAttributesAuto;

const kWords: Readonly<Record<string, CalcParamAttributes>> = {
  source: kCalcParamSource,
  number: kCalcParamNumber,
  string: kCalcParamString,
  'source or number': kCalcParamSourceOrNumber,
};

export const stringToCalcInputParamType = (words: string | undefined): CalcParamAttributes =>
  words !== undefined && Object.hasOwn(kWords, words) ? (kWords[words] ?? kCalcParamUnknown) : kCalcParamUnknown;

export const calcInputParamTypeToString = (attributes?: number): string =>
  [
    isInputParamASource(attributes) && 'source',
    isInputParamANumber(attributes) && 'number',
    isInputParamAString(attributes) && 'string',
  ]
    .filter(Boolean)
    .join(' or ');

/** Plug-ins may give the bits themselves. */
export const jsInputToCalcParamAttributes = (input: { type?: string; attributes?: number }): number =>
  input.attributes ?? stringToCalcInputParamType(input.type);
