/*
 * Runs every diagram edit through `edit` or `batch`, which write the text from the changed graph,
 * read it back and then tell the listeners. Edits made inside another edit or batch join the
 * outermost one, so the text is written once, and a failure puts the whole group back. After a
 * graph change the diagram is rebuilt from the text, so methods look up the nodes they are given,
 * and those they answer, by key through `present`. The list `inputSources` runs parallel to the
 * graph's source nodes, so adding or removing a source has to change both in the same edit.
 */
import type { SignalId } from 'libs/chart-dataset/signal-id';
import type { CalculationFunction } from 'libs/signal-calculation-functions/calculation-function-types';
import { CalculationGraphModel } from 'libs/signal-calculation-graph/calculation-graph-model';
import { makeUniqueNameForNode } from 'libs/signal-calculation-graph/calculation-graph-model-traits';
import {
  type FunctionNode,
  type GraphNode,
  isFunctionNode,
  isParameterNode,
  isSourceNode,
  type OutputNode,
  type ParameterNode,
  type SourceNode,
} from 'libs/signal-calculation-graph/calculation-graph-types';
import { isInputParamASource, isInputParamASourceOrNumber } from 'libs/signal-calculation-graph/input-param-types';
import type { FunctionNodeState } from 'libs/signal-calculation-graph/node-types/function-node-state';
import type { ParameterRecord } from 'libs/signal-calculation-graph/node-types/parameter-access';
import { requireExists } from 'libs/utility/assert';
import type {
  CalculationInputs,
  CalculationParameters,
  CommonGraphEditOperations,
  InputInfo,
  ParameterValue,
} from './calculation-definition-interfaces';
import { DefinitionSignals } from './definition-signals';

interface Position {
  x: number;
  y: number;
}

/**
 * The edits of a calculation's diagram. Each stores the text and tells the listeners before it answers. A node is another
 * object afterwards, which the edit answers; the former ones still stand for it in further edits.
 */
export abstract class DefinitionEditing
  extends DefinitionSignals
  implements CalculationInputs, CalculationParameters, CommonGraphEditOperations
{
  // Whole calculations

  addIdentity(source?: { id: SignalId }): this {
    // Inside the batch the graph is not rebuilt, so the nodes read from it are still the live
    // ones. The first source and the first output are connected, which are the two just added when
    // the calculation was empty before.
    this.batch(() => {
      this.addSource('Source', source?.id);
      this.addOutput('Output');
      const { sourceNodes, outputNodes } = this.graph;
      this.connect(requireExists(sourceNodes[0]), 0, requireExists(outputNodes[0]), 0);
    });
    return this;
  }

  /**
   * Only the first of `sources` is used. Parameter i goes to input i + 1, because input 0 takes
   * the signal: [5, undefined, 2] sets input 1 to 5, leaves input 2 as it is and sets input 3 to
   * 2. Values beyond the function's last input are dropped.
   */
  addSimple(
    func: CalculationFunction,
    sources?: readonly { id: SignalId }[],
    parameters: readonly ParameterValue[] = [],
  ): this {
    this.batch(() => {
      this.addIdentity(sources?.[0]);
      const { state } = this.addFunction(func);
      parameters.forEach((value, i) => {
        const input = func.inputs[i + 1];
        if (value !== undefined && input) this.setFunctionParameterValue(state, input.name, value);
      });
      const { sourceNodes, functionNodes, outputNodes } = this.graph;
      const node = requireExists(functionNodes[0]);
      // `addIdentity` has already led the source straight to the output. The second connection
      // here ends at that same output input, so the function comes to stand between the two.
      this.connect(requireExists(sourceNodes[0]), 0, node, 0);
      this.connect(node, 0, requireExists(outputNodes[0]), 0);
    });
    return this;
  }

  /** Leaves nothing of the calculation. */
  clear(): void {
    // The source list has to be emptied along with the graph, or its entries would be paired by
    // index with sources that are added later.
    this.edit({ type: 'graph changed' }, () => {
      this.replaceGraph(new CalculationGraphModel());
      this.inputSources = [];
    });
  }

  /**
   * Makes it a calculation of this function alone, or one that passes its signal on. Every input that wants a signal gets a
   * source. Sources that nothing uses any more go with the former function, and so do outputs that the new one cannot feed.
   */
  setOnlyFunction(func: CalculationFunction | undefined): void {
    this.edit({ type: 'graph changed', clearSelected: false }, graph => {
      const { functionNodes, outputNodes } = graph;
      const former = functionNodes.length === 1 ? functionNodes[0] : undefined;
      const inputs = inputsForSignals(func);
      // Sources that fed the former function come first, in the order of its inputs, so they are
      // the ones kept when the list is cut below. With graph sources A and B, where B fed input 0
      // and A input 1, the list is B, A; a function with one signal input keeps B. The set drops
      // repeats and keeps the first place of each.
      const sources = [...new Set([...(former ? sourcesOf(former) : []), ...graph.sourceNodes])];
      // At least one source is kept even without a function, since it then feeds the outputs
      // itself. Added sources take the signal of the first one.
      while (sources.length < Math.max(1, inputs.length)) sources.push(this.addSource('', sources[0]?.state.signalId));
      sources.length = Math.max(1, inputs.length);

      // An output stays only if the new function has an output at the index it hung on. One fed
      // from index 2 is dropped when the new function has two outputs, 0 and 1. Without a function
      // the count is 0, so none qualifies and the fallback below picks the first output or adds
      // one.
      const fed = outputNodes.flatMap(node => {
        const index = node.inputs.find(input => input.node === former)?.index;
        return index !== undefined && index < (func?.outputs?.length ?? 0) ? [{ node, index }] : [];
      });
      const outputs = fed.length > 0 ? fed : [{ node: outputNodes[0] ?? this.addOutput(), index: 0 }];
      const staying: GraphNode[] = [...sources, ...outputs.map(({ node }) => node)];
      // Everything not kept goes, parameter nodes and the former function included. Using `remove`
      // rather than the graph's own method keeps `inputSources` in step.
      for (const node of graph.nodes) if (!staying.includes(node)) this.remove(node, false);

      // Without a function the first source becomes the origin, so the loop below connects it
      // directly to the output.
      const origin = func ? graph.addFunction(this, func) : requireExists(sources[0]);
      if (func && former) origin.layout.setPosition(former.layout.x, former.layout.y);
      for (const [i, input] of inputs.entries()) graph.addConnection(requireExists(sources[i]), 0, origin, input);
      for (const { node, index } of outputs) graph.addConnection(origin, index, node, 0);
    });
  }

  // Nodes

  addSource(uniqueName?: string, defaultSignal?: SignalId, atPos?: Position): SourceNode {
    return this.place(atPos, graph => {
      // The default has to be set first, because `addInputSource` appends whatever the default is
      // at that moment. The signal given here therefore also becomes the default for sources added
      // later without one.
      if (defaultSignal) this.updateDefaultSource(defaultSignal);
      this.addInputSource();
      return graph.addSource(this, uniqueName);
    });
  }
  addParameter(uniqueName?: string, atPos?: Position): ParameterNode {
    return this.place(atPos, graph => graph.addParameter(this, uniqueName));
  }
  addOutput(uniqueName?: string, _signal?: SignalId, atPos?: Position): OutputNode {
    return this.place(atPos, graph => graph.addOutput(this, uniqueName));
  }
  /** Unconnected. */
  addFunction(func: CalculationFunction, atPos?: Position): FunctionNode {
    return this.place(atPos, graph => graph.addFunction(this, func), false);
  }

  /** Without neighbours it goes to the end of the calculation, when that has only one. */
  insertFunction(
    func: CalculationFunction,
    inNode?: GraphNode,
    inNodeOutputIndex?: number,
    outNode?: GraphNode,
    outNodeInputIndex?: number,
    sourceOutputType = this.sourceOutputType,
  ): FunctionNode {
    // With exactly one output, a missing `outNode` means that output and a missing `inNode` means
    // the last function, if there is one. With several outputs there is no clear end, so missing
    // neighbours are passed on as undefined.
    const inserted = this.edit({ type: 'graph changed', clearSelected: false }, graph => {
      const { outputNodes, functionNodes } = graph;
      const onlyOutput = outputNodes.length === 1 ? outputNodes[0] : undefined;
      return graph.insertFunction(
        this,
        func,
        inNode ? this.present(inNode) : onlyOutput && functionNodes.at(-1),
        inNodeOutputIndex,
        outNode ? this.present(outNode) : onlyOutput,
        outNodeInputIndex,
        sourceOutputType,
      );
    });
    // `inserted` belongs to the diagram the text was written from. Outside a batch that diagram
    // has been rebuilt by now, so the node is looked up again by its key.
    return this.present(inserted);
  }

  /** Nodes that are no functions stay. */
  replaceFunction(node: GraphNode, func: CalculationFunction): GraphNode {
    if (!isFunctionNode(node)) return node;
    const replacement = this.edit({ type: 'graph changed', clearSelected: false }, graph =>
      graph.replaceFunction(this, this.present(node), func, this.sourceOutputType),
    );
    return this.present(replacement);
  }

  /**
   * Answers the node it was given, since a removed node has no counterpart in the rebuilt diagram.
   */
  readonly remove = (node: GraphNode, maintainConnections?: boolean): GraphNode =>
    this.edit({ type: 'graph changed' }, graph => {
      const removed = this.present(node);
      // The index must be taken before `removeNode`, while the node is still in the list. Removing
      // the second of the sources A, B, C leaves A, C. For a node that is no source the index is
      // -1 and the list stays untouched.
      const index = graph.sourceNodes.indexOf(removed as SourceNode);
      if (index >= 0) this.inputSources = this.inputSources.toSpliced(index, 1);
      graph.removeNode(removed, maintainConnections);
      return node;
    });

  // Connections. The diagram's view holds these as callbacks.

  readonly connect = (from: GraphNode, output: number, to: GraphNode, input: number): void =>
    this.edit({ type: 'graph changed' }, graph =>
      graph.addConnection(this.present(from), output, this.present(to), input),
    );
  readonly disconnect = (from: GraphNode, output: number, to: GraphNode, input: number): void =>
    this.edit({ type: 'graph changed' }, graph =>
      graph.removeConnection(this.present(from), output, this.present(to), input),
    );
  readonly rerouteConnection = (
    ...[fixed, fixedIndex, former, formerIndex, target, ...rest]: Parameters<CalculationGraphModel['rerouteConnection']>
  ): void =>
    this.edit({ type: 'graph changed' }, graph => {
      // All three nodes may stem from an earlier diagram, so each is looked up; the indexes are
      // passed on unchanged. The cast restores the tuple type that `map` loses.
      const [from, before, to] = [fixed, former, target].map(node => this.present(node)) as [
        GraphNode,
        GraphNode,
        GraphNode,
      ];
      graph.rerouteConnection(from, fixedIndex, before, formerIndex, to, ...rest);
    });

  /** Leads a connection through a function that stands alone, if that takes what the connection carries. */
  putBetween(node: GraphNode, from: GraphNode, output: number, to: GraphNode, input: number): void {
    this.edit({ type: 'graph changed' }, graph => {
      const [inserted, origin, destination] = [this.present(node), this.present(from), this.present(to)];
      if (!isFunctionNode(inserted)) return;
      // The answer serves as an input index of the inserted function, whatever the method's name
      // suggests. A negative one means that no input fits; the edit then ends without touching a
      // connection.
      const taking = graph.firstMatchingOutputOfType(inserted.state.func, origin, this.sourceOutputType, output);
      if (taking < 0) return;
      graph.addConnection(origin, output, inserted, taking);
      graph.addConnection(inserted, 0, destination, input);
      graph.traits.placeInsertedNode?.(graph.nodes, origin, inserted, destination);
    });
  }

  /** For nodes that the user has moved. */
  saveLayout(): void {
    // The work is empty because the nodes have already moved; the edit only writes the text. A
    // layout change does not rebuild the diagram, so the node objects stay in use.
    this.edit({ type: 'layout changed' }, () => {});
  }

  // Inputs and parameters, by the names of their nodes

  getInputInfo(inputName: string): InputInfo {
    // An unknown name gives an empty object here, while the setters that go through `editInput`
    // throw.
    const node = this.graph.inputNodes.find(({ state }) => state.displayName === inputName);
    if (!node) return {};
    const { description } = node.state;
    if (!isParameterNode(node)) return { description };
    const { numberType, default: value, range } = node.state;
    return { description, numberType, default: value, range };
  }
  setInputInfo(inputName: string, info: InputInfo): void {
    this.editInput(inputName, node => {
      if (isSourceNode(node)) node.state.updateInfo(info.description);
      else node.state.updateInfo(info.description, info.numberType, info.default, info.range);
    });
  }
  setInputName(inputName: string, newName: string): void {
    this.editInput(inputName, (node, graph) => {
      // The stored name is the one that `makeUniqueNameForNode` answers, so a caller should not
      // count on finding the input under `newName` afterwards.
      node.state.updateName(makeUniqueNameForNode(graph, newName, node));
      if (isParameterNode(node)) node.state.nameSetByUser = true;
    });
  }
  setInputDefaultValue(inputName: string, value: ParameterValue): void {
    this.editInput(inputName, ({ state }) => state.setDefaultValue(value));
  }
  /**
   * Looks among parameter nodes only and ignores an unknown name, unlike `setInputDefaultValue`,
   * which also reaches sources and throws.
   */
  setParameterValue(parameterName: string, value: ParameterValue): void {
    this.edit({ type: 'input changed' }, graph =>
      graph.parameterNodes
        .find(({ state }) => state.displayName === parameterName)
        ?.state.updateDefaultValue(value, false),
    );
  }
  /**
   * The state is written to directly and not looked up by key, so it must belong to the present
   * diagram. Setting a value does not rebuild that, so the same state can be used again.
   */
  setFunctionParameterValue(state: FunctionNodeState, parameterName: string, value: ParameterValue): void {
    this.editParameter(state, parameterName, value, () => state.setParameterValue(parameterName, value));
  }
  setFunctionParameterValueByIndex(
    state: FunctionNodeState,
    index: number,
    value: ParameterValue,
  ): ParameterRecord | undefined {
    // An index without a parameter ends here, before any edit starts.
    const name = state.parameterValues[index]?.name;
    if (name === undefined) return undefined;
    return this.editParameter(state, name, value, () => state.setParameterValueByIndex(index, value));
  }

  /**
   * This is no edit: no text is written and no listener is told, though MobX observers of the flag
   * react.
   */
  disableAutoLayout(): void {
    this.autoLayout = false;
  }

  /**
   * The change carries the name from `makeUniqueParamName`, not the plain one. When a batch holds
   * several such edits, only the last is told, and none of them if the graph changes too.
   */
  private editParameter<T>(funcNodeState: FunctionNodeState, name: string, value: ParameterValue, work: () => T): T {
    const parameterName = funcNodeState.makeUniqueParamName(name);
    return this.edit({ type: 'input changed', parameterName, value, funcNodeState }, work);
  }

  private editInput(
    name: string,
    work: (node: SourceNode | ParameterNode, graph: CalculationGraphModel) => void,
  ): void {
    this.edit({ type: 'input changed' }, graph => {
      const node = graph.inputNodes.find(({ state }) => state.displayName === name);
      // Throwing inside the edit makes it a refusal: the former content is restored, the reason is
      // kept and the caller gets the error.
      if (!node) throw new Error(`There is no input node named: ${name}`);
      work(node, graph);
    });
  }

  private place<Node extends GraphNode>(
    atPos: Position | undefined,
    add: (graph: CalculationGraphModel) => Node,
    clearSelected?: false,
  ): Node {
    // Spreading `false` adds nothing, so the key is present only when `clearSelected` was given as
    // false.
    const change = { type: 'graph changed' as const, ...(clearSelected === false && { clearSelected }) };
    const added = this.edit(change, graph => {
      const node = add(graph);
      if (!atPos) return node;
      node.layout.setPosition(atPos.x, atPos.y);
      // A chosen position ends automatic layout. The flag is part of the stored content, so a
      // refused edit brings it back.
      this.autoLayout = false;
      return node;
    });
    return this.present(added);
  }
}

/**
 * Sorted by input index, on a copy. A source that feeds two inputs appears twice, which the
 * caller's set evens out.
 */
const sourcesOf = ({ inputs }: FunctionNode): SourceNode[] =>
  inputs
    .toSorted((a, b) => a.ownIndex - b.ownIndex)
    .map(({ node }) => node)
    .filter(isSourceNode);

/** Those that take nothing but a signal; of a function without such the first that may take one. */
function inputsForSignals(func: CalculationFunction | undefined): number[] {
  // Answers input indexes. If input 0 takes a signal or a number, input 1 only a signal and input
  // 2 only a number, the result is [1]. If inputs 0 and 1 both take either, it is [0]. Without a
  // function it is empty.
  const taking = (func?.inputs ?? []).flatMap(({ attributes }, index) =>
    isInputParamASource(attributes) ? [{ index, isForSignals: !isInputParamASourceOrNumber(attributes) }] : [],
  );
  const forSignals = taking.filter(({ isForSignals }) => isForSignals);
  return (forSignals.length > 0 ? forSignals : taking.slice(0, 1)).map(({ index }) => index);
}
