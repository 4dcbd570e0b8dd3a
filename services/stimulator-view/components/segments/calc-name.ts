import { VarnCalculationFunction } from 'libs/signal-calculation-functions/calculation-function';
import type { CalculationFunction, ScriptFunction } from 'libs/signal-calculation-functions/calculation-function-types';
import { getCalculationFunctionsCollection } from 'libs/signal-calculation-functions/calculation-functions-access';
import { isFunctionNode } from 'libs/signal-calculation-graph/calculation-graph-types';
import { isInputParamANumber } from 'libs/signal-calculation-graph/input-param-types';
import { WaveformDefinition } from '../../waveform-definition';

/** What a function without a name for people is called: by what its train plays. Nothing for an empty train. */
export function getCalcName(func: CalculationFunction): string | undefined {
  if (getCalculationFunctionsCollection().isZorbelFunction(func)) return func.name;
  const definition = new WaveformDefinition(VarnCalculationFunction.fromJsCalc(func as ScriptFunction, false));
  definition.open();
  const train = definition.getOuterTrainNode();
  if (!train) return func.name;
  // The other inputs say how it is repeated.
  const parts = train.inputs.filter(
    ({ ownIndex }) => !isInputParamANumber(train.state.func.inputs[ownIndex]?.attributes),
  );
  if (parts.length > 1) return 'Composite';
  const [part] = parts;
  return part && isFunctionNode(part.node) ? part.node.state.func.name : undefined;
}
