/*
 * Draws a function node of a waveform's graph by giving the general node content a name, a lock
 * rule and a highlight state. The name is the display name, else what getCalcName finds, else
 * empty. Inputs are locked while the host samples its output, except those that take a source.
 */
import type { NodeContentProps } from 'libs/diagram/components/node-view-content';
import type { IDiagramTraits } from 'libs/diagram/diagram-traits';
import { type GraphNode, isFunctionNode } from 'libs/signal-calculation-graph/calculation-graph-types';
import { FunctionNodeContent } from 'libs/signal-calculation-graph/components/calculation-node-component-types';
import { nodeTraitsWithDefaults } from 'libs/signal-calculation-graph/components/node-traits-with-defaults';
import { isInputParamASource } from 'libs/signal-calculation-graph/input-param-types';
import { observer } from 'mobx-react-lite';
import { WaveformDefinition } from '../../waveform-definition';
import { getCalcName } from './calc-name';
import { getHighlightState } from './highlight-state';

/** A function inside a waveform. While the preview plays, only what the engine has a variable for can be changed. */
export const StimulatorFunctionNodeContent = observer(function StimulatorFunctionNodeContent({
  traits: givenTraits,
  ...props
}: Omit<NodeContentProps, 'traits'> & { traits?: Partial<IDiagramTraits> }) {
  // Completed with defaults first, since callers may leave traits out and getHighlightState needs
  // connectionTypesMatch.
  const traits = nodeTraitsWithDefaults(givenTraits);
  const node = props.node as unknown as GraphNode;
  // Other kinds of node have no function to show.
  if (!isFunctionNode(node)) return null;
  const { func, host } = node.state;
  // The lock rule reads isOutputSampling from the host, so another kind of host fails here with a
  // clear message.
  if (!(host instanceof WaveformDefinition)) throw new Error(`The function ${func.name} belongs to no waveform.`);
  return (
    <FunctionNodeContent
      {...props}
      traits={traits}
      name={func.displayName ?? getCalcName(func) ?? ''}
      isLocked={({ attributes }) => host.isOutputSampling && !isInputParamASource(attributes)}
      stateOfLabel={(kind, index) => getHighlightState(props.dragDrop, props.node, index, kind, traits)}
    />
  );
});
