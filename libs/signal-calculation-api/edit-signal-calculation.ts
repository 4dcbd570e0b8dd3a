/** The ways to change a calculation, or a definition that no calculation uses yet. */
export { editSignalCalculation, editSignalCalculationDefinition } from './signal-calculation-builder';
