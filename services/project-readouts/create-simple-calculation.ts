/*
 * Runs a single function over one signal in the engine and hands back the output's id with the
 * means to release it. A definition is built from the signal, given its parameters and access to
 * the dataset, and its script is then applied to the dataset's engine side. Two waits lie on this
 * path, and after each the dataset may be gone, so the state is checked again both times. A signal
 * that is not in the dataset throws; the other checks that fail give None.
 */
import type { Dataset } from 'libs/chart-dataset/dataset';
import type { SignalId } from 'libs/chart-dataset/signal-id';
import type { SignalCalculation } from 'libs/signal-calculation/signal-calculation';
import { defineSignalCalculation } from 'libs/signal-calculation-api/signal-calculation-builder';
import type { ParameterValue } from 'libs/signal-calculation-definition/calculation-definition-interfaces';
import type { CalculationFunctions } from 'libs/signal-calculation-functions/calculation-functions';
import { createCalculationFunctionsOperation } from 'libs/signal-calculation-functions/operation-proxy';
import { type Maybe, None, Some } from 'libs/utility/maybe';
import { applySignalCalculation } from 'libs/zorbel/apply-signal-calculation';

export interface SimpleCalculation {
  /** The engine's id of the output. */
  signalId: string;
  /**
   * Whoever receives this owns it and must call release once the output is no longer read.
   */
  calculation: { release(): void };
}

/**
 * Has the engine compute one function of a signal. Only the engine knows the output: it is no signal of the dataset, so that
 * it stands in no list, takes no name away and is not stored.
 */
export async function createSimpleCalculation(
  functions: CalculationFunctions,
  functionName: string,
  signalId: SignalId,
  dataset: Dataset,
  parameters: readonly { name: string; value: ParameterValue }[],
): Promise<Maybe<SimpleCalculation>> {
  const signal = dataset.signals.get(signalId);
  if (!signal) throw new Error('no signal found');
  const calculation = signal.calculation as SignalCalculation | undefined;
  // A calculated signal may have no engine id until its own effects are through, and without that
  // id there is nothing to compute from.
  if (calculation && signal.id.zorbelId === undefined) await calculation.completeEffects();
  if (dataset.disposed || signal.id.zorbelId === undefined) return None();

  const { definition } = defineSignalCalculation({ functions }).simple(functionName, [signal]);
  const [functionNode] = definition.graph.functionNodes;
  for (const { name, value } of parameters) {
    // Without a function node the parameters are skipped; the check for an output and a script
    // below then decides whether to go on.
    if (functionNode) definition.setFunctionParameterValue(functionNode.state, name, value);
  }
  definition.initCalculationDefinitionSignalsAccess(dataset);
  const [output] = definition.graph.outputNodes;
  if (!output || !definition.functionJs) return None();

  // Built from the engine's id, not the display name: for 'SmoothSeconds' and an id 's7' it reads
  // 'SmoothSeconds of s7'.
  const name = `${functionName} of ${signal.id.zorbelId}`;
  const { calculationSys, outputSignalIdOutputNames } = await applySignalCalculation(
    dataset.datasetSys,
    definition.functionJs,
    createCalculationFunctionsOperation({ type: 'none' }, functions),
    definition.getInputValuesWithDefaults(dataset),
    new Map([[output.state.displayName, { id: '', _userName: '', _calcName: name }]]),
    false,
    true,
  );
  const id = outputSignalIdOutputNames[0]?.id;
  // The calculation already exists in the engine here. If it gave no id, or the dataset was
  // disposed during the wait, no caller will hold it, so it is released before None is returned.
  if (id && !dataset.disposed) return Some({ signalId: id, calculation: calculationSys });
  calculationSys.release();
  return None();
}
