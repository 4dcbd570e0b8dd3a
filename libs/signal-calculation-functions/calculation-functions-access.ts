/** The one catalogue of calculation functions of a window. It stays as projects come and go. */
import { getFeaturesStore } from 'libs/varn-features/features-store-access';
import { getProject } from 'libs/varn-project/project-access';
import { CalculationsSysImpl } from 'libs/zorbel/index';
import type { ScriptFunction } from './calculation-function-types';
import { type CalculationFunctions, makeCalculationFunctions } from './calculation-functions';
import { createCalculationFunctionsOperation, takeBackMissing } from './operation-proxy';
import type { CalculationFunctionsOperation } from './operations';

export interface CalculationFunctionsProvider {
  readonly publicFunctions: readonly ScriptFunction[];
}

/** Project models that are such ones contribute their functions. */
export const isCalculationFunctionsProvider = (object: unknown): object is CalculationFunctionsProvider =>
  Array.isArray((object as Partial<CalculationFunctionsProvider> | null | undefined)?.publicFunctions);

let shared: CalculationFunctions | undefined;

export function getCalculationFunctionsCollection(): CalculationFunctions {
  return shared ?? refreshCalculationFunctions();
}

/** For one run of a calculation. */
export const getCalculationFunctions = (operation: CalculationFunctionsOperation): object =>
  createCalculationFunctionsOperation(operation, getCalculationFunctionsCollection());

/** After plug-ins were loaded, and when a project has. */
export function refreshCalculationFunctions(): CalculationFunctions {
  shared ??= makeCalculationFunctions();
  const models = (getProject() as { models?: Iterable<unknown> } | undefined)?.models ?? [];
  shared.refresh(new CalculationsSysImpl(), [
    ...(getFeaturesStore().allOfType('Channel Calculation Function') as unknown as ScriptFunction[]),
    ...[...models].filter(isCalculationFunctionsProvider).flatMap(({ publicFunctions }) => publicFunctions),
  ]);
  takeBackMissing(shared);
  return shared;
}

/** The returned function puts the former one back. */
export function overrideCalculationFunctions(replacement: CalculationFunctions): () => void {
  const before = shared;
  shared = replacement;
  return () => {
    shared = before;
  };
}
