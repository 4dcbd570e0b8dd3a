import { CalcParamAttributes, QelEnumDataType } from 'engine/protocol/enums';
import type { CalcInput } from 'engine/protocol/types';

/**
 * What users and scripts see of a calculation function. Projects hold the names, the order of the inputs, the texts of the
 * options and the defaults: never change one. New inputs go to the end, with a default that changes nothing.
 */
export interface FunctionDescriptor {
  name: string;
  /** For titles and error texts. */
  displayName: string;
  /** What the function makes of a signal, for names of results: "smoothed". */
  shortName: string;
  /** The first one is its group in the library; none: only scripts call it. */
  categories: string[];
  /** Words that people search for. */
  aliases: string[];
  description: string;
  inputs: FunctionInput[];
  outputs: { name: string; outputType: number }[];
}

/** A numeric `value` makes the script writer turn a constant into a variable, which can change while a stimulus plays. */
export type FunctionInput = CalcInput & { value?: number };

/** The default of an input that finds its own value. */
export const kAuto = 'auto';

export const kSource = signalInput('Source', 'The signal to use.');

export function signalInput(name: string, description: string): FunctionInput {
  return { name, type: 'source', attributes: CalcParamAttributes.kCalcParamSource, description };
}

export function numberInput(
  name: string,
  defaultValue: number,
  range: [number, number] | undefined,
  description: string,
): FunctionInput {
  return {
    name,
    type: 'number',
    attributes: CalcParamAttributes.kCalcParamNumber,
    default: defaultValue,
    ...(range && { range: { rangeMin: range[0], rangeMax: range[1] } }),
    description,
  };
}

export function autoInput(name: string, description: string): FunctionInput {
  const attributes = CalcParamAttributes.kCalcParamNumber | CalcParamAttributes.kCalcParamAttributesAuto;
  return { name, type: 'number', attributes, default: kAuto, description };
}

/** A whole number. */
export function wholeInput(
  name: string,
  defaultValue: number,
  range: [number, number] | undefined,
  description: string,
): FunctionInput {
  return { ...numberInput(name, defaultValue, range, description), resolution: 1 };
}

export function operandInput(name: string, defaultValue: number, description: string): FunctionInput {
  return {
    name,
    type: 'source or number',
    attributes: CalcParamAttributes.kCalcParamSourceOrNumber,
    default: defaultValue,
    description,
  };
}

/** The first option is the default. */
export function optionInput(name: string, options: readonly string[], description: string): FunctionInput {
  return {
    ...textInput(name, options[0], description),
    options: options.map(option => ({ name: option, description: '' })),
  };
}

export function textInput(name: string, defaultValue: string, description: string): FunctionInput {
  return {
    name,
    type: 'string',
    attributes: CalcParamAttributes.kCalcParamString,
    default: defaultValue,
    description,
  };
}

export function result(outputType = QelEnumDataType.Float): FunctionDescriptor['outputs'] {
  return [{ name: 'Result', outputType }];
}
