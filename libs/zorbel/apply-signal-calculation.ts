import type { CalculationSys, ChannelIdRecord, DatasetSys } from 'engine/protocol/types';
import { settle } from './settle';

export interface AppliedCalculationResult {
  outputSignalIdOutputNames: (ChannelIdRecord & { outputName: string })[];
  /** Belongs to the caller; the calculated channels go with it. */
  calculationSys: CalculationSys;
}

/** Completes when the channels of the calculation's outputs exist; their samples follow, or come when somebody asks for them. */
export const applySignalCalculation = (
  dataset: DatasetSys,
  functionJs: string,
  functions: object,
  inputValues: unknown[],
  outputsToSignals: Map<string, ChannelIdRecord>,
  isOnDemand = false,
  isPassing = false,
): Promise<AppliedCalculationResult> =>
  settle(done =>
    dataset.applySignalCalculation(functionJs, functions, inputValues, outputsToSignals, done, isOnDemand, isPassing),
  );
