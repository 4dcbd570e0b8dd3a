/** The way to a new calculation. */
export { defineSignalCalculation } from './signal-calculation-builder';
