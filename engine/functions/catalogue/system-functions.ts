import { type FunctionDescriptor, kSource, numberInput, operandInput, result, textInput } from './descriptor';

/** Functions that only scripts call. */
export const kSystemFunctions: readonly FunctionDescriptor[] = [
  {
    name: 'Arithmetic',
    displayName: 'Arithmetic',
    shortName: 'result',
    categories: ['System'],
    aliases: [],
    description: 'Computes an expression of signals and numbers.',
    inputs: [
      textInput('Expression', 'A', 'For example (A + B) / 2.'),
      ...Array.from('ABCDEFGH', name => operandInput(name, 0, 'Signal or number of this name.')),
    ],
    outputs: result(),
  },
  {
    name: 'FToShort',
    displayName: 'Whole numbers',
    shortName: 'rounded',
    categories: ['System'],
    aliases: [],
    description: 'Rounds every value to a whole number from −32768 to 32767.',
    inputs: [kSource],
    outputs: result(),
  },
  {
    name: 'CreateVariable',
    displayName: 'Create variable',
    shortName: 'variable',
    categories: ['System'],
    aliases: [],
    description: 'Makes a number that can change while a stimulus plays.',
    inputs: [textInput('Name', '', 'Name of the variable.'), numberInput('Value', 0, undefined, 'Its first value.')],
    outputs: result(),
  },
  {
    name: 'BadResult',
    displayName: 'No result',
    shortName: 'zero',
    categories: [],
    aliases: [],
    description: 'A signal that is 0 everywhere.',
    inputs: [],
    outputs: result(),
  },
];
