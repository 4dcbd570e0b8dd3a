/** Calculations shown in channels. The service that keeps them extends every list of channels. */
import { isExtensible } from 'libs/service-api/api-base';
import type { SignalCalculation } from 'libs/signal-calculation/signal-calculation';
import type { CalculationDefinition } from 'libs/signal-calculation-definition/calculation-definition';
import { kChannelSignalCalculationsExtension } from 'libs/varn-channels-api/channel-extensions';
import { requireInterface } from 'libs/varn-interfaces/query-interface';

export interface ApplyOptions {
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

const isAppliedCalculations = (object: unknown): object is AppliedCalculations =>
  typeof (object as Partial<AppliedCalculations> | null | undefined)?.uaApplySignalCalculation === 'function';

export function appliedCalculations(channels: object): AppliedCalculations {
  const extensible = requireInterface(channels, isExtensible);
  const extension = extensible.hasExtension(kChannelSignalCalculationsExtension)
    ? extensible.accessExtension(kChannelSignalCalculationsExtension)
    : undefined;
  if (isAppliedCalculations(extension)) return extension;
  throw new Error(`Missing expected built in extension: '${kChannelSignalCalculationsExtension}'`);
}
