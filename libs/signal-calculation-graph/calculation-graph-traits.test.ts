/*
 * Checks the traits of calculation graphs against nodes from real definitions: which ends may be
 * joined, how large the editor's view is, where notches and click targets lie, and how the compact
 * layout lines up signals. Expected positions are written as numbers, so changes to the shared
 * size constants can break these tests.
 */
import { ConnectionEnd, DiagramConnection } from 'libs/diagram/diagram-connection';
import type { DiagramNode } from 'libs/diagram/diagram-node';
import type { IDiagramTraits } from 'libs/diagram/diagram-traits';
import { layoutDiagram } from 'libs/diagram/layout/diagram-layout';
import { CalculationDefinition } from 'libs/signal-calculation-definition/calculation-definition';
import { makeCalculationFunctions } from 'libs/signal-calculation-functions/calculation-functions';
import { expect, test } from 'vitest';
import {
  calculationGraphTraits,
  calculationGraphTraitsBase,
  liteCalculationGraphTraits,
} from './calculation-graph-traits';
import type { GraphNode } from './calculation-graph-types';

const functions = makeCalculationFunctions();
const traits = calculationGraphTraits();

/** A source, a number and an output beside functions that nothing feeds. */
function makeNodes(...names: string[]): GraphNode[] {
  const definition = new CalculationDefinition({ functions });
  definition.addSource('Source');
  definition.addParameter('Number');
  definition.addOutput('Output');
  for (const name of names) definition.addFunction(functions.byName(name));
  return definition.graph.nodes;
}

test('connections join what fits: signals to signals, numbers to numbers', () => {
  const nodes = makeNodes('LowPass', 'Add');
  const node = (name: string) => nodes.find(({ state }) => state.displayName === name) as DiagramNode;
  // Both ends come from one connection. The origin is judged by its node and the destination by
  // the input slot too, which is why the slot matters for functions.
  const fits = (from: string, to: string, input = 0) => {
    const connection = new DiagramConnection(node(from), 0, node(to), input);
    return traits.connectionTypesMatch(
      new ConnectionEnd(connection, 'origin'),
      new ConnectionEnd(connection, 'destination'),
    );
  };
  // Input 0 of LowPass takes signals and input 1 numbers, while input 0 of Add takes either.
  expect([fits('Source', 'LowPass'), fits('Source', 'LowPass', 1), fits('Source', 'Add')]).toEqual([true, false, true]);
  expect([fits('Number', 'LowPass'), fits('Number', 'LowPass', 1), fits('Number', 'Add')]).toEqual([false, true, true]);
  expect([fits('LowPass', 'Output'), fits('Number', 'Output')]).toEqual([true, false]);
});

test('the measures of the editor grow in large steps', () => {
  // Taken off their object, width and height lose their this, which the editor's versions need to
  // reach extent; call supplies it.
  const measure = ({ width, height }: typeof traits) => [width, height].map(of => of.call(traits, []));
  // An empty graph measures 0, and the editor rounds that up to a full step of 1000.
  expect([measure(calculationGraphTraitsBase()), measure(traits)]).toEqual([
    [0, 0],
    [1000, 1000],
  ]);
});

test('rows, notches and the places where connections begin lie level', () => {
  const node = makeNodes('LowPass').find(({ state }) => state.displayName === 'LowPass')!;
  node.layout.setPosition(100, 200);
  const positioning = traits.notchPositioning(node)!;
  expect(positioning.getNotchTopAndBottomY('left', 0)).toEqual({ top: 26, bottom: 43 });
  // The y is the node's 200 plus the middle of the notch, (26 + 43) / 2 = 34.5.
  expect(positioning.getInputPosition(0)).toMatchObject({ x: 100.5, y: 234.5 });
  // Input 1 is missing because it takes a number, and open number inputs get no click target.
  expect(traits.clickHandlersForNode(node, positioning)).toEqual([
    { type: 'output', index: 0, pos: positioning.getOutputPosition(0) },
    { type: 'input', index: 0, pos: positioning.getInputPosition(0) },
  ]);
  const lastRow = positioning.getNotchTopAndBottomY('right', 0);
  expect(traits.nodeHeight(node)).toBeGreaterThanOrEqual(lastRow.bottom);
});

test('a compact diagram has each signal level with its row of the function', () => {
  const definition = new CalculationDefinition({ functions });
  definition.addSimple(functions.byName('LowPass'));
  const lite = liteCalculationGraphTraits();
  const { nodes } = definition.graph;
  layoutDiagram(nodes as object[] as DiagramNode[], lite as IDiagramTraits);
  const [source, func, output] = nodes as [GraphNode, GraphNode, GraphNode];
  // Each column begins after the widths of those before it, plus a gap of 40 for each.
  expect([source.layout.x, func.layout.x, output.layout.x]).toEqual([
    0,
    lite.nodeWidth(source) + 40,
    lite.nodeWidth(source) + lite.nodeWidth(func) + 80,
  ]);
  // Compares middles, since a signal's node and a row of the function differ in height.
  const middle = (node: GraphNode) => node.layout.y + lite.nodeHeight(node) / 2;
  const rows = lite.notchPositioning(func)!;
  expect([middle(source), middle(output)]).toEqual([rows.getInputPosition(0).y, rows.getOutputPosition(0).y]);
  // The function itself shows no arrow; the source shows one because it feeds a function.
  expect(nodes.map(lite.nodeShowDataFlowIndicators)).toEqual([true, false, true]);
});
