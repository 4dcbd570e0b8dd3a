import type { JsCalculation } from 'libs/signal-calculation-functions/calculation-function';
import type { CalculationFunctions } from 'libs/signal-calculation-functions/calculation-functions';
import { createCalculationFunctionsOperation } from 'libs/signal-calculation-functions/operation-proxy';
import { getErrorObject } from 'libs/varn-errors/handle-error';
import type { GraphNode } from '../calculation-graph-types';
import { standFor } from './build-calculation-graph';

/**
 * The errors of each call that the calculation's own text makes, in the order of the calls, which is that of the function
 * nodes. Those of calls inside a function stand before its own; a call without errors has an empty list.
 */
export function detectGraphErrors(
  calculation: JsCalculation,
  functions: CalculationFunctions,
  inputNodes: readonly GraphNode[] = [],
): string[][] {
  const groups: string[][] = [];
  let group: string[] = [];
  const operation = createCalculationFunctionsOperation(
    {
      type: 'detect errors',
      callback: (error, isForInnerFunction) => {
        if (error !== undefined) group.push(error);
        if (isForInnerFunction) return;
        groups.push(group);
        group = [];
      },
    },
    functions,
  );
  try {
    calculation.apply(
      calculation.inputs.map((_input, i) => standFor(inputNodes[i])),
      operation,
    );
  } catch (thrown) {
    const { message, stack } = getErrorObject(thrown);
    console.warn(`Errors found in graph: ${message} ${stack}`);
  }
  return groups;
}
