/*
 * Turns a calculation into a graph in three steps: a node for each input, one run of the text with
 * values that refer to those nodes, and an output for each visible member of what the run returns.
 * During the run a callback adds the function nodes, and connections come from the ___node___ that
 * arguments and results carry. Inputs have to come first, since the run needs their nodes.
 */
import type { ParameterValue } from 'libs/signal-calculation-definition/calculation-definition-interfaces';
import type { JsCalculation } from 'libs/signal-calculation-functions/calculation-function';
import type { CalculationFunctions } from 'libs/signal-calculation-functions/calculation-functions';
import {
  getOutputsArrayFromFunctionResult,
  isObject,
  type NodeValue,
} from 'libs/signal-calculation-functions/function-results';
import { createCalculationFunctionsOperation } from 'libs/signal-calculation-functions/operation-proxy';
import { getErrorObject } from 'libs/varn-errors/handle-error';
import { CalcVariableSys } from 'libs/zorbel-sys/zorbel-calc-types';
import { queryCast } from 'libs/zorbel-sys/zorbel-interfaces';
import { CalculationGraphModel, type OutputDescriptor } from '../calculation-graph-model';
import type { CalculationGraphModelTraits } from '../calculation-graph-model-traits';
import { CalculationGraphNode } from '../calculation-graph-node';
import { BuildCalcOptions, type GraphNode, GraphNodeTypes } from '../calculation-graph-types';
import { isInputParamASource, stringToCalcInputParamType } from '../input-param-types';
import { makeFunctionNodeState } from '../node-types/calculation-node-factory';
import type { ParameterDescriptor } from '../node-types/parameter-node-state';

interface InputDescriptor extends ParameterDescriptor {
  graphPos?: { x: number; y: number };
  visibleInPreview?: boolean;
}

/**
 * Makes the diagram of a calculation by running it without data: each call that its own text makes becomes a node. After a
 * failure the diagram has what was made until then, and says that it is incomplete.
 */
export function buildCalculationGraph(
  host: object,
  calculation: JsCalculation,
  inputValues: readonly unknown[],
  functions: CalculationFunctions,
  buildOptions = BuildCalcOptions.kDefault,
  traits?: CalculationGraphModelTraits,
): CalculationGraphModel {
  const graph = new CalculationGraphModel(traits);
  const inputs = calculation.inputs.map((descriptor, i) => addInput(graph, host, descriptor, inputValues[i]));

  const operation = createCalculationFunctionsOperation(
    {
      type: 'build',
      callback: (func, args, zorbelSymbol, depth, error) => {
        // What a function calls is its own affair: its nodes only stand for values.
        if (depth > 1) return new CalculationGraphNode(GraphNodeTypes.Function, makeFunctionNodeState(func));
        // The arguments are as the text gave them, so those left to their defaults are not among
        // them.
        return graph.addFunction(host, func, { arguments: args.map(asConnection), zorbelSymbol, error, buildOptions });
      },
    },
    functions,
  );
  // A failing function does not land here, as the proxy answers it with an empty record. This
  // catches what the text itself throws, for instance when it reads an output of a missing
  // function.
  try {
    const result = calculation.apply(inputs.map(standFor), operation) as object;
    for (const { name, value } of getOutputsArrayFromFunctionResult(result)) {
      const descriptor = calculation.outputs?.find(output => output.name === name) as OutputDescriptor | undefined;
      // A plain value such as 5, or an object that carries no node, still becomes an output of the
      // graph, but without a connection.
      const connection = isObject(value) ? (value as NodeValue).___node___ : undefined;
      graph.addOutput(host, name, connection?.node as GraphNode | undefined, connection?.index, descriptor);
    }
  } catch (thrown) {
    const { message, stack } = getErrorObject(thrown);
    console.warn(`Error building graph: ${message} ${stack}`);
    graph.failure = message;
  }
  return graph;
}

/** The value by which a calculation gets one of its inputs. */
export const standFor = (node: object | undefined): NodeValue => ({
  ___node___: { node: node as object, index: 0, ownIndex: 0 },
});

/**
 * A variable given for an input makes it a parameter, even when its type says source. Without one
 * the type decides, and for a source the given value is not used.
 */
function addInput(graph: CalculationGraphModel, host: object, descriptor: InputDescriptor, given: unknown): GraphNode {
  const { name, type, graphPos, visibleInPreview, description, nameSetByUser, default: stored } = descriptor;
  const variable = queryCast(CalcVariableSys, given);
  let node: GraphNode;
  if (!variable && isInputParamASource(stringToCalcInputParamType(type))) {
    const source = graph.addSource(host, name, visibleInPreview, description);
    source.state.default = stored;
    node = source;
  } else {
    // The text has the value, unless it is an old one.
    const value = variable ?? ((stored ?? given) as ParameterValue);
    // The value is the variable, else the stored default, else what was given. As ?? passes over
    // just null and undefined, a stored 0 wins over a given 3.
    node = graph.addParameter(host, name, value, nameSetByUser, descriptor);
  }
  if (graphPos) node.layout.setPosition(graphPos.x, graphPos.y);
  return node;
}

/**
 * For Scale(r, 3) the first argument becomes the connection that r carries, with its node and
 * output index, while 3 has none and goes in as it is.
 */
const asConnection = (argument: unknown): unknown =>
  (isObject(argument) ? (argument as NodeValue).___node___ : undefined) ?? argument;
