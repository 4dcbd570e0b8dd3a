import type { Signal } from 'libs/chart-dataset/signal';
import { SignalCalculation } from 'libs/signal-calculation/signal-calculation';
import { customizableExtn } from 'libs/signal-calculation-definition/extensions/calculation-definition-customize';
import { GraphNodeTypes, isFunctionNode, isSourceNode } from 'libs/signal-calculation-graph/calculation-graph-types';

const kKeepShape = 'SmoothSeconds Smoothing LowPass HighPass BandPass Notch Scale Clip Shift'.split(' ');

/** What the signal still looks like. Nothing when a function on the way has made something else of it. */
export function recordedSignalBehind(signal: Signal): Signal | undefined {
  if (!signal.isCalculated) return signal;
  const { calculation, dataset } = signal;
  if (!(calculation instanceof SignalCalculation)) return undefined;
  const { definition } = calculation;
  const { graph } = customizableExtn(definition).customizable?.customFunction?.definition ?? definition;
  const outputName = calculation.getOutputNameFromSignal(signal.id) ?? '';
  let node = graph.find(outputName, GraphNodeTypes.Output);
  while (node && !isSourceNode(node)) {
    if (isFunctionNode(node) && !kKeepShape.includes(node.state.func.name)) return undefined;
    node = node.inputs.find(({ ownIndex }) => ownIndex === 0)?.node;
  }
  // A customized calculation gives its sources the names that they have inside.
  const sourceId = node && definition.getSourceSignal(node.state.displayName);
  const source = sourceId && dataset.signals.get(sourceId);
  return source && recordedSignalBehind(source);
}
