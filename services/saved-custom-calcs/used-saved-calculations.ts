/** Which saved calculations are used by others. */
import type { SignalCalculation } from 'libs/signal-calculation/signal-calculation';
import type { CalculationDefinition } from 'libs/signal-calculation-definition/calculation-definition';
import { isCalculationGraphDefinition } from 'libs/signal-calculation-definition/calculation-definition-interfaces';
import { findNamesOfUsedCustomFunctions } from 'libs/signal-calculation-definition/used-saved-calculations';
import type { CalculationFunction } from 'libs/signal-calculation-functions/calculation-function-types';

/** Each once, behind those that it uses itself. None for a definition that cannot be run. */
export function findUsedSavedCalculations(definition: CalculationDefinition): CalculationFunction[] {
  if (!isCalculationGraphDefinition(definition)) return [];
  return findNamesOfUsedCustomFunctions(definition).flatMap(name => definition.functions.all.get(name) ?? []);
}

/** Those that use one of the saved calculations, directly or through another. */
export const findConflictingCalculations = (
  calculations: readonly SignalCalculation[],
  conflictingCalcs: readonly { name: string }[],
): SignalCalculation[] =>
  calculations.filter(({ definition }) =>
    findUsedSavedCalculations(definition).some(({ name }) => conflictingCalcs.some(saved => saved.name === name)),
  );
