/*
 * Puts a proxy between a calculation text and the catalogue: reading a string name gives a
 * function, and calling that goes through call(). For a function that runs as a step, the
 * operation hears of the start, the end and then the outcome, an order on which its count of
 * nested calls rests. Script functions get the same proxy, so their inner calls take the same
 * path. Names that the catalogue lacks are noted in a map of the module until takeBackMissing()
 * finds them there.
 */
import { getErrorDisplay } from 'libs/varn-errors/error-display';
import { getErrorObject, handleError, kProjectErrorNotificationId } from 'libs/varn-errors/handle-error';
import { kFunctionApi } from '../signal-calculation-plugins/calculation-function-api';
import type { ScriptFunction } from './calculation-function-types';
import type { CalculationFunctions } from './calculation-functions';
import { getOutputsObjectFromFunctionResult, isIPluginError, nameResult } from './function-results';
import { type CalculationFunctionsOperation, makeOperation, type OperationBase } from './operations';

/**
 * Stands for the functions while a calculation runs, and tells the operation of every call, also of those inside functions.
 * For one run only. A function that fails answers an empty record, and the calculation goes on.
 */
export const createCalculationFunctionsOperation = (
  operation: CalculationFunctionsOperation,
  functions: CalculationFunctions,
): object => makeOperationProxy(functions, makeOperation(operation));

export function makeOperationProxy(functions: CalculationFunctions, operation: OperationBase): object {
  const proxy: object = new Proxy(Object.create(null), {
    get: (_none, name) =>
      typeof name === 'string' ? (...args: unknown[]) => call(functions, operation, proxy, name, args) : undefined,
  });
  return proxy;
}

function call(
  functions: CalculationFunctions,
  operation: OperationBase,
  proxy: object,
  name: string,
  params: readonly unknown[],
): unknown {
  // No operation hears of a missing function, and the text gets undefined, so reading an output of
  // it throws in the text.
  if (!functions.all.has(name)) return reportMissing(name);
  // A variable is a value, not a step of the calculation.
  if (name === 'CreateVariable') return functions.call(name, params);
  const func = functions.byName(name);
  const isZorbelFunction = functions.isZorbelFunction(func);
  let result: unknown;
  let anyError: string | undefined;
  operation.onBeforeApply(func);
  try {
    if (isZorbelFunction) {
      result = functions.call(name, params);
    } else {
      const filled = kFunctionApi.populateParamsWithDefaults(params, func.inputs);
      // Applied here and not through functions.call(), which would hand over the catalogue's own
      // callables and hide the inner calls from the operation.
      const raw = (func as ScriptFunction).apply(filled, proxy);
      if (isIPluginError(raw)) throw new Error(describePluginError(name, raw));
      result = getOutputsObjectFromFunctionResult(raw, func.name);
      warnOfOutputCount(func.outputs?.length ?? 1, Object.keys(result as object).length);
    }
  } catch (error) {
    anyError = getErrorObject(error).message;
    result = {};
  } finally {
    // Comes before doOperation(), so that the depth counts just the calls around this one, and
    // stands in finally, so that a failure leaves no entry behind.
    operation.onAfterApply();
  }
  operation.doOperation({ func, result, params, isZorbelFunction, anyError });
  // After a failure the record is new and has no output yet. Naming it gives the text an object to
  // read there, which later calls can take as an argument.
  return isZorbelFunction ? nameResult(func, result) : result;
}

function describePluginError(name: string, { descriptor, message }: { descriptor: unknown; message: string }): string {
  const { name: plugin = '' } = descriptor as { name?: string };
  return `The function '${name}' of the plug-in '${plugin}' has failed: ${message.replace(/^Error: /, '')}`;
}

const missing = new Map<string, string>();

/** Some functions that were missing may have come. */
export function takeBackMissing({ all }: CalculationFunctions): void {
  // Deleting the entry being visited is allowed while a Map is iterated.
  for (const [name, message] of missing) {
    if (!all.has(name)) continue;
    missing.delete(name);
    // The notification is found by the text that reportMissing() gave as onceOnly, so the two must
    // stay equal.
    getErrorDisplay().takeBackNotification(message);
  }
}

function reportMissing(name: string): undefined {
  const message = `A calculation function of name: '${name}' is in use but could not be found.`;
  missing.set(name, message);
  handleError(
    () => {
      throw new Error(message);
    },
    // A calculation runs many times.
    {
      type: 'notify and log',
      id: kProjectErrorNotificationId,
      title: 'Required saved calculation missing',
      onceOnly: message,
    },
  );
  return undefined;
}

function warnOfOutputCount(expected: number, received: number): void {
  if (expected === received) return;
  console.warn(`Number of calculation results was unexpected. Expected: ${expected} received: ${received}`);
}
