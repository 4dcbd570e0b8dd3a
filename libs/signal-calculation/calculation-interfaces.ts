import { queryCloneableUsingOptions, requireCloneableUsingOptions } from 'libs/varn-interfaces/cloneable';
import type { SignalCalculation, SignalCalculationOptions } from './signal-calculation';

export { isCalculationFunctionDescriptor } from 'libs/signal-calculation-functions/calculation-function-types';
export { isCalculationFunctionsProvider } from 'libs/signal-calculation-functions/calculation-functions-access';
export { isIPluginError } from 'libs/signal-calculation-functions/function-results';

/** The value of a parameter that the engine is to find. */
export const kAutoCalculateParam = 'auto';

/** Functions that texts call, but that no user chooses. */
export const kDisallowedFunctions: readonly string[] = ['Arithmetic', 'Train', 'FToShort', 'CreateVariable'];

export const querySignalCalcCloneable = queryCloneableUsingOptions<SignalCalculationOptions, SignalCalculation>();
export const requireSignalCalcCloneable = requireCloneableUsingOptions<SignalCalculationOptions, SignalCalculation>();
