/** Where every chain of steps begins that makes or changes a calculation. */
export { defineSignalCalculation } from './define-signal-calculation';
export { editSignalCalculation, editSignalCalculationDefinition } from './edit-signal-calculation';
