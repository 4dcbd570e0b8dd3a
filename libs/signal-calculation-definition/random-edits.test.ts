/*
 * Walks through random edits of a calculation definition and checks after each one that nothing is
 * lost. Eight walks of 50 steps share one catalogue of functions, but each has its own definition
 * and random numbers. A step notes the state, attempts one edit and compares the state again after
 * a refusal, a second save, undo, redo and a round trip through JSON. The next step goes on from
 * the redone state.
 */
import { SignalId } from 'libs/chart-dataset/signal-id';
import { makeCalculationFunctions } from 'libs/signal-calculation-functions/calculation-functions';
import {
  type GraphNode,
  isFunctionNode,
  isInputNode,
  isOutputNode,
} from 'libs/signal-calculation-graph/calculation-graph-types';
import { makeRandom } from 'libs/varn-testing/make-random';
import { beforeEach, expect, test, vi } from 'vitest';
import { CalculationDefinition } from './calculation-definition';

vi.mock('libs/varn-log/log', () => ({ log: () => '', logToFileAndConsole: () => {} }));
// The void matters: Vitest calls a function returned from beforeEach as cleanup, and a spy is a
// function.
beforeEach(() => void vi.spyOn(console, 'warn').mockImplementation(() => {}));

const functions = makeCalculationFunctions();
const kFunctions = 'Scale LowPass Clip CyclicMeasurement EventRate Add Divide SmoothSeconds'.split(' ');
/**
 * Several of these cannot stand as identifiers in a script, such as one with a space, a quote, a
 * keyword or a digit, and "Scale" is also the name of a function.
 */
const kNames = ['Source', 'Output', 'Scale', 'a b', "it's", 'Parameter', 'class', '1', 'Ünit'];
const kSignals = [0, 1, 2].map(index => SignalId.fromRecorded(index, `Signal ${index}`));

/** What the diagram shows, by what feeds each node, with all that can be set. */
const shownBy = (definition: CalculationDefinition) => {
  // Nodes are told by their place in the list, not by identity, so that states can be compared
  // across different node objects. "1 0 2" means that input 1 is fed by output 2 of the first
  // node. Sorting makes the order of the connections irrelevant.
  const { nodes } = definition.graph;
  return nodes.map(({ type, state, layout, inputs }) => ({
    node: `${type} ${state.displayName} ${layout.x} ${layout.y} ${state.isOutputSignalVisible(0)}`,
    source: type === 'source' ? definition.getSourceSignal(state.displayName)?.localId : '',
    values:
      'parameterValues' in state ? state.func.inputs.map(input => state.getInputValue(input) ?? input.default) : [],
    value: 'default' in state ? state.default : undefined,
    inputs: inputs.map(({ node, index, ownIndex }) => `${ownIndex} ${nodes.indexOf(node)} ${index}`).sort(),
  }));
};
const stateOf = (definition: CalculationDefinition) => ({
  text: definition.functionJs,
  sources: definition.inputSources.map(source => source?.localId),
  parameters: definition.inputParameters,
  shown: shownBy(definition),
});

test.each(Array.from({ length: 8 }, (_, seed) => seed))('walk %i', seed => {
  const { below, pick } = makeRandom(seed + 1);
  const definition = new CalculationDefinition({ functions });
  definition.defaultSource = kSignals[0];
  // The first step needs nodes to pick from, as there are no former ones yet.
  definition.addSimple(functions.byName('Scale'), [{ id: kSignals[1]! }], [2]);
  let former: GraphNode[] = [];
  // The user may still hold nodes of the diagram before.
  const nameOf = (nodes: readonly GraphNode[]) => (nodes.length > 0 ? pick(nodes).state.displayName : undefined);
  const node = () =>
    pick(
      (below(4) === 0 && former.length > 0) || definition.graph.nodes.length === 0 ? former : definition.graph.nodes,
    );
  const func = () => functions.byName(pick(kFunctions));
  const place = () => (below(2) === 0 ? undefined : { x: below(500), y: below(300) });
  const edits: Record<string, () => unknown> = {
    source: () => definition.addSource(below(3) === 0 ? '' : undefined, pick(kSignals), place()),
    parameter: () => definition.addParameter('', place()),
    output: () => definition.addOutput('', undefined, place()),
    func: () => definition.addFunction(func(), place()),
    insert: () => definition.insertFunction(func()),
    replace: () => definition.replaceFunction(node(), func()),
    // Goes ahead only when below(4) gives 0. Otherwise the step changes nothing, and the checks
    // must hold all the same.
    only: () => below(4) === 0 && definition.setOnlyFunction(below(3) === 0 ? undefined : func()),
    remove: () => definition.remove(node(), below(2) === 0),
    connect: () => {
      const [from, to] = [node(), node()];
      // The number of places where a wire can end: a function has its expected inputs, an input
      // node none, an output one. With two expected inputs, below(2) picks place 0 or 1.
      const inputs = isFunctionNode(to) ? to.state.getExpectedInputs().length : isInputNode(to) ? 0 : 1;
      if (!isOutputNode(from) && inputs > 0) definition.connect(from, 0, to, below(inputs));
    },
    disconnect: () => {
      const to = node();
      const [feed] = to.inputs;
      if (feed) definition.disconnect(feed.node, feed.index, to, feed.ownIndex);
    },
    between: () => {
      const to = node();
      const [feed] = to.inputs;
      if (feed) definition.putBetween(node(), feed.node, feed.index, to, feed.ownIndex);
    },
    rename: () => {
      const name = nameOf(definition.graph.inputNodes);
      if (name !== undefined) definition.setInputName(name, pick(kNames));
    },
    describe: () => {
      const name = nameOf(definition.graph.outputNodes);
      if (name !== undefined) definition.setOutputDescription(name, pick(kNames));
    },
    request: () => {
      const name = nameOf(definition.graph.outputNodes);
      if (name !== undefined) definition.setRequestedSignalName(name, pick(kNames));
    },
    choose: () => {
      const name = nameOf(definition.graph.sourceNodes);
      if (name !== undefined) definition.setSourceSignal(name, pick(kSignals));
    },
    value: () => {
      const func = definition.graph.functionNodes.at(-1);
      const isFree = (place: number) => !func?.inputs.some(({ ownIndex }) => ownIndex === place);
      // Takes the first input with attributes of exactly 1 that no wire feeds. Without such an
      // input the step does nothing.
      const input = func?.state.func.inputs.find(({ attributes }, place) => attributes === 1 && isFree(place));
      if (func && input) definition.setFunctionParameterValue(func.state, input.name, below(100));
    },
    move: () => {
      // The position is set on the node directly, not through the definition, so saveLayout has to
      // follow.
      node().layout.setPosition(below(500), below(300));
      definition.saveLayout();
    },
    hide: () =>
      [...definition.graph.sourceNodes, ...definition.graph.outputNodes].at(-1)?.state.toggleOutputSignalVisible(0),
  };

  for (let step = 0; step < 50; step++) {
    // Both are read before the edit: the content is what undo restores, and the graph supplies the
    // former nodes of the next step.
    const { content, graph } = definition;
    const before = stateOf(definition);
    const name = pick(Object.keys(edits));
    const what = `${seed}/${step} ${name}`;
    definition.attempt(edits[name]!);
    const after = stateOf(definition);
    // A refused edit must leave no trace, not even in the layout or the requested values.
    if (definition.refusal !== undefined) expect(after, `${what}, refused`).toEqual(before);
    definition.save();
    expect(definition.functionJs, `${what}, saved again`).toBe(after.text);

    // Undo goes first, then redo with the content after the edit, so the walk continues from the
    // edited state.
    const changed = definition.content;
    definition.restoreContent(content);
    expect(stateOf(definition), `undo of ${what}`).toEqual(before);
    definition.restoreContent(changed);
    expect(stateOf(definition), `redo of ${what}`).toEqual(after);

    // Going through JSON text leaves only what a recording can hold; undefined members, for
    // example, disappear.
    const stored = JSON.parse(JSON.stringify(definition.write(() => null)));
    const read = CalculationDefinition.read(stored, () => undefined as never, new CalculationDefinition({ functions }));
    // Set as on the walked definition, so that both have the same default when their sources are
    // compared.
    read.defaultSource = kSignals[0];
    expect(stateOf(read), `${what}, read again`).toEqual(after);
    former = graph.nodes as GraphNode[];
  }
});
