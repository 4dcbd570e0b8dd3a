/** What can be done with the calculations that are shown in channels. */
import type { SignalCalculation } from 'libs/signal-calculation/signal-calculation';
import type { CalculationDefinition } from 'libs/signal-calculation-definition/calculation-definition';

interface ApplyOptions {
  channel: object;
  includeSourceSignalsInChannel: boolean;
}

export interface AppliedCalculations {
  /** Makes a new calculation. It can be undone, as can removing one; both fail for the channels of a preview. */
  uaApplySignalCalculation(definition: CalculationDefinition, options: ApplyOptions): unknown;
  uaRemoveSignalCalculation(calculation: SignalCalculation): unknown;
  createAppliedSignalCalculation(calculation: SignalCalculation, options: ApplyOptions): object;
  /** Puts the calculation's signals into the channel. */
  applySignalCalculation(applied: object): void;
}
