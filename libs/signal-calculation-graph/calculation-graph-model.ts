/*
 * Holds one calculation as a graph of sources, parameters, functions and outputs, and edits it.
 * New nodes come in through append, which the add methods call; insertFunction and replaceFunction
 * build on addFunction and then wire the new node. A connection is recorded twice, in the inputs
 * of the node it reaches and in the outputs of the node it leaves, and both records must agree.
 * insertFunction ends with rationalize, which puts feeding nodes first and names functions to fit
 * that order; the add methods leave order and existing names alone.
 */
import { QelEnumDataType } from 'engine/protocol/enums';
import { generateUniqueName, kAppendNumberPolicy } from 'libs/chart-dataset/generate-unique-name';
import type { SignalId } from 'libs/chart-dataset/signal-id';
import { DiagramModel } from 'libs/diagram/diagram';
import { connectionIsValid, DiagramConnection } from 'libs/diagram/diagram-connection';
import { type IDiagramNodeConnection, isDiagramNodeConnection } from 'libs/diagram/diagram-interfaces';
import { localise } from 'libs/localisation/localise';
import type {
  CalculationFunction,
  FunctionInput,
  FunctionOutput,
} from 'libs/signal-calculation-functions/calculation-function-types';
import type { CalcVariableSys } from 'libs/zorbel-sys/zorbel-calc-types';
import { action } from 'mobx';
import {
  type CalculationGraphModelTraits,
  kCalculationGraphModelTraits,
  makeUniqueNameForNode,
} from './calculation-graph-model-traits';
import { CalculationGraphNode } from './calculation-graph-node';
import {
  type CalculationNodeState,
  type FunctionNode,
  type GraphNode,
  GraphNodeTypes,
  isFunctionNode,
  isInputNode,
  isOutputNode,
  isParameterNode,
  isSourceNode,
  type OutputNode,
  type ParameterNode,
  type SourceNode,
} from './calculation-graph-types';
import { isInputParamASource } from './input-param-types';
import { makeFunctionNodeState } from './node-types/calculation-node-factory';
import type { FunctionNodeOptions } from './node-types/function-node-state';
import { OutputNodeState } from './node-types/output-node-state';
import { type ParameterDescriptor, ParameterNodeState } from './node-types/parameter-node-state';
import { SourceNodeState } from './node-types/source-node-state';

/**
 * Seen from the node that holds the record: node is the other end, index the slot there, and
 * ownIndex the slot on the holder.
 */
type Connection = IDiagramNodeConnection<GraphNode>;
/** What kind of data a signal has; floats when nobody says. */
export type SourceOutputType = (signalId: SignalId) => number | undefined;

export interface OutputDescriptor extends Omit<FunctionOutput, 'name'> {
  graphPos?: { x: number; y: number };
}

const kFeedsItself = localise('calculation-graph.feeds-itself', 'A calculation cannot use its own result.');
const kNoOutput = localise(
  'custom-calculation-builder.error.no-outputs',
  'The calculation is invalid as it needs at least one output',
);
const kOpenOutput = localise(
  'custom-calculation-builder.error.disconnected-outputs',
  'The calculation is invalid as it has disconnected outputs',
);
const kIdenticalOutputs =
  'A calculation cannot have two or more identical outputs. Additional identical outputs need to be deleted.';

/**
 * The diagram of one calculation. Once ordered, sources and parameters stand first, as they were added, and every other node
 * behind those that feed it: the text of the calculation is written in one pass.
 */
export class CalculationGraphModel extends DiagramModel<CalculationNodeState> {
  /** Why the text failed half-way, if it did. Then this is not all of it and must never replace it. */
  failure: string | undefined;

  constructor(override readonly traits: CalculationGraphModelTraits = kCalculationGraphModelTraits) {
    super(traits);
  }

  get sourceNodes(): SourceNode[] {
    return this.nodes.filter(isSourceNode);
  }
  get parameterNodes(): ParameterNode[] {
    return this.nodes.filter(isParameterNode);
  }
  get inputNodes(): (SourceNode | ParameterNode)[] {
    return this.nodes.filter(isInputNode);
  }
  get functionNodes(): FunctionNode[] {
    return this.nodes.filter(isFunctionNode);
  }
  get outputNodes(): OutputNode[] {
    return this.nodes.filter(isOutputNode);
  }
  /**
   * One function is enough here; whether outputs are wired or nodes have errors is left to
   * problem.
   */
  override get isValid(): boolean {
    return this.nodes.some(isFunctionNode);
  }
  get isIncomplete(): boolean {
    return this.failure !== undefined;
  }
  /** Why nothing can be computed with it as it is. */
  get problem(): string | undefined {
    // A failure goes first, because a graph that was read half-way may lack outputs or connections
    // for that reason alone.
    if (this.isIncomplete) return this.failure;
    if (this.numConnectedOutputNodes === 0) return kNoOutput;
    if (this.numDisconnectedOutputNodes > 0) return kOpenOutput;
    return this.nodes.find(({ state }) => state.error)?.state.error;
  }
  /** As the text has them. */
  get nodesInTextOrder(): GraphNode[] {
    return [...this.sourceNodes, ...this.parameterNodes, ...this.functionNodes, ...this.outputNodes];
  }

  /** Without a type it may be a function: these have the names of other nodes, too. */
  find(name: string, type?: string): GraphNode | undefined {
    // The first match in node order wins, so in an ordered graph a source or parameter is found
    // before a function of the same name.
    return this.nodes.find(node => node.state.displayName === name && (type === undefined || node.type === type));
  }

  // Inputs and outputs

  @action addSource(host: object, name = '', visibleInPreview?: boolean, description?: string): SourceNode {
    // An empty name counts as none and gets a default that is unique in the graph; a given name is
    // taken as it is, even if another node bears it.
    const used = name || this.traits.defaultNameForNewNode(GraphNodeTypes.Source, this.nodes);
    return this.append(new SourceNodeState(host, used, visibleInPreview, description)) as SourceNode;
  }

  @action addParameter(
    host: object,
    name = '',
    value?: string | number | CalcVariableSys,
    nameSetByUser?: boolean,
    descriptor?: ParameterDescriptor,
  ): ParameterNode {
    const used = name || this.traits.defaultNameForNewNode(GraphNodeTypes.Parameter, this.nodes);
    return this.append(new ParameterNodeState(host, used, value, nameSetByUser, descriptor)) as ParameterNode;
  }

  @action addOutput(
    host: object,
    name = '',
    inputNode?: GraphNode,
    functionOutputIndex = 0,
    descriptor: OutputDescriptor = {},
  ): OutputNode {
    const { visibleInPreview, requestedSignalName, description, graphPos } = descriptor;
    const used = name || this.traits.defaultNameForNewNode(GraphNodeTypes.Output, this.nodes);
    const state = new OutputNodeState(host, used, visibleInPreview, requestedSignalName, description);
    const node = this.append(state) as OutputNode;
    if (graphPos) node.layout.setPosition(graphPos.x, graphPos.y);
    if (!inputNode) return node;
    // The two records mirror each other: index here is ownIndex there. No check for loops is
    // needed, since a new output feeds nothing.
    node.inputs.push({ node: inputNode, index: functionOutputIndex, ownIndex: 0 });
    inputNode.outputs.push({ node, index: 0, ownIndex: functionOutputIndex });
    // The list already includes the new output, so a count of one is normal. With a second output
    // on the same slot, the newer one gets the error and the older one stays as it was.
    const alike = inputNode.outputs.filter(one => isOutputNode(one.node) && one.ownIndex === functionOutputIndex);
    if (alike.length > 1) state.updateError(kIdenticalOutputs);
    return node;
  }

  // Functions

  /** The arguments may be connections, which are then recorded on both ends. */
  @action addFunction(host: object, func: CalculationFunction, options: FunctionNodeOptions = {}): FunctionNode {
    // Chosen before the node is appended, so that it does not compete with itself for the name.
    const name = freeFunctionName(func, this.functionNodes);
    const node = this.append(makeFunctionNodeState(func, options, host, name)) as FunctionNode;
    options.arguments?.forEach((argument, ownIndex) => {
      // Other arguments reach the node's state through the options. The slot is the place among
      // all arguments: for a number followed by a connection, the connection gets ownIndex 1.
      if (!isDiagramNodeConnection(argument)) return;
      const { node: origin, index } = argument as Connection;
      node.inputs.push({ node: origin, index, ownIndex });
      origin.outputs.push({ node, index: ownIndex, ownIndex: index });
    });
    return node;
  }

  /** Between two nodes that are connected, or behind one. */
  @action insertFunction(
    host: object,
    func: CalculationFunction,
    inNode?: GraphNode,
    inNodeOutputIndex = 0,
    outNode?: GraphNode,
    outNodeInputIndex = 0,
    sourceOutputType?: SourceOutputType,
  ): FunctionNode {
    const node = this.addFunction(host, func);
    // Without inNode the function stays unconnected, even if outNode is given.
    if (inNode) {
      this.traits.placeInsertedNode?.(this.nodes, inNode, node, outNode);
      if (outNode) {
        // An output gives up whatever feeds it; another node gives up just the connection at the
        // chosen input and keeps the rest.
        const replaced = isOutputNode(outNode)
          ? outNode.inputs
          : outNode.inputs.filter(({ ownIndex }) => ownIndex === outNodeInputIndex);
        // Runs over a copy, because the loop removes connections from the very list that it was
        // taken from.
        for (const { node: origin, index, ownIndex } of [...replaced]) {
          this.removeConnection(origin, index, outNode, ownIndex);
        }
      }
      // When no input takes this kind of data the result is −1: the function is then left unfed
      // but still feeds outNode.
      const input = this.firstMatchingOutputOfType(func, inNode, sourceOutputType, inNodeOutputIndex);
      // Calling super passes by the override below, with its loop check, its freeing of the input
      // and its message to parameters. The new node has no connections yet, and the input of
      // outNode was freed above.
      if (input >= 0) super.addConnection(inNode, inNodeOutputIndex, node, input);
      if (outNode) super.addConnection(node, 0, outNode, outNodeInputIndex);
    }
    this.rationalize();
    return node;
  }

  /** What the function fed, the new one feeds. Of what fed it, each kind of data finds its first input. */
  replaceFunction(
    host: object,
    node: GraphNode,
    func: CalculationFunction,
    sourceOutputType?: SourceOutputType,
  ): FunctionNode {
    if (this.nodes.length === 0) {
      return this.insertFunction(host, func, undefined, 0, undefined, 0, sourceOutputType);
    }
    // Both lists are copied first, since the node is removed before they are used.
    const inputs = [...node.inputs];
    const outputs = [...node.outputs];
    // The old node is still in the graph at this point, so its name counts as taken when the new
    // one is chosen.
    const replacement = this.addFunction(host, func);
    replacement.layout.setPosition(node.layout.x, node.layout.y);
    super.removeNode(node, false);

    // Each old connection is used at most once. If two float signals fed the old function and the
    // new one has two float inputs, input 0 takes the first signal; input 1 finds that same one
    // again, sees it is taken, and stays open.
    const taken = new Set<number>();
    func.inputs.forEach((input, index) => {
      // Inputs for plain values are skipped, so connections from parameters are not carried over.
      if (!isInputParamASource(input.attributes)) return;
      const found = this.firstMatchingInputOfType(input, inputs, sourceOutputType);
      const origin = found === undefined || taken.has(found) ? undefined : inputs[found];
      if (found === undefined || !origin) return;
      taken.add(found);
      super.addConnection(origin.node, origin.index, replacement, index);
    });
    // In these records ownIndex is the output slot of the old function, which the new one uses
    // unchanged, and index is the input slot at the receiver.
    for (const { node: to, index, ownIndex } of outputs) super.addConnection(replacement, ownIndex, to, index);
    return replacement;
  }

  /** The input of the function that takes what the node gives out; −1 when there is none. */
  firstMatchingOutputOfType(
    func: CalculationFunction,
    node?: GraphNode,
    sourceOutputType?: SourceOutputType,
    outputIndex = 0,
  ): number {
    const type = node ? typeOfOutput(node, outputIndex, sourceOutputType) : QelEnumDataType.Float;
    // The types are bits, and one shared bit is enough. An input without a preference takes any
    // signal.
    const takes = ({ attributes, preferredSourceType }: FunctionInput) =>
      isInputParamASource(attributes) && (!preferredSourceType || (preferredSourceType & type) !== 0);
    return func.inputs.findIndex(takes);
  }

  /** The place of the first connection that carries exactly what the input prefers. */
  firstMatchingInputOfType(
    input: FunctionInput,
    inputs: readonly Connection[],
    sourceOutputType?: SourceOutputType,
  ): number | undefined {
    // Unlike the test above, this one wants equality: an input that prefers two kinds does not
    // match a signal of one of them. No preference means float here.
    const expected = input.preferredSourceType || QelEnumDataType.Float;
    // Parameters must be left out by hand, because typeOfOutput reports float for them as well.
    const found = inputs.findIndex(
      ({ node, index }) => !isParameterNode(node) && typeOfOutput(node, index, sourceOutputType) === expected,
    );
    return found < 0 ? undefined : found;
  }

  // Connections and order

  override addConnection(origin: GraphNode, output: number, destination: GraphNode, input: number): void {
    // Checked before anything changes, so a refused connection leaves the graph as it was.
    if (!connectionIsValid(new DiagramConnection(origin, output, destination, input))) throw new Error(kFeedsItself);
    this.freeInput(destination, input);
    // The parameter hears of the function before the connection is recorded. The first callback
    // makes a name unique among the other nodes, ignoring the parameter's own; the second reads
    // values from the function's state.
    if (isParameterNode(origin) && isFunctionNode(destination)) {
      const { state } = destination;
      origin.state.onConnectToFunction(
        state.func,
        input,
        name => makeUniqueNameForNode(this, name, origin),
        name => state.getParameterValue(name),
      );
    }
    super.addConnection(origin, output, destination, input);
  }

  /**
   * As a diagram that is read from its text has them. Sources and parameters keep their order, since the definition's lists of
   * values run parallel to them.
   */
  @action orderGraph(): void {
    const { inputNodes, functionNodes, outputNodes } = this;
    // A Set keeps the order of insertion, so starting with the inputs puts them first, in their
    // present order, and add passes over them later.
    const ordered = new Set<GraphNode>(inputNodes);
    const addFeeding = ({ inputs }: GraphNode): void => {
      for (const { node } of inputs.toSorted((one, other) => one.ownIndex - other.ownIndex)) add(node);
    };
    // A node is added after all that feeds it. The recursion ends only if the graph has no loops,
    // since a node is not marked until its feeders are done.
    const add = (node: GraphNode): void => {
      if (ordered.has(node)) return;
      addFeeding(node);
      ordered.add(node);
    };
    // Outputs are not added themselves, just what feeds them, so functions come in the order in
    // which the outputs need them.
    for (const output of outputNodes) addFeeding(output);
    // Picks up functions that no output depends on; those already placed are skipped.
    for (const func of functionNodes) add(func);
    // For example, with a source S feeding L, L feeding A and A feeding the output O, the list O,
    // A, L, S becomes S, L, A, O.
    this.nodes = [...ordered, ...outputNodes];
  }
  /** Brings nodes and names of functions into the form in which they would be read from the text. */
  @action rationalize(): void {
    // Has to come first, because the names depend on the order.
    this.orderGraph();
    // Each function is compared with those before it, which have their final names by then. The
    // first of a kind thus gets the plain name and later ones get numbers.
    this.functionNodes.forEach(({ state }, i, all) => {
      const name = freeFunctionName(state.func, all.slice(0, i));
      if (name !== state.displayName) state.updateName(name);
    });
  }

  private append(state: CalculationNodeState): GraphNode {
    const node = new CalculationGraphNode(state.type, state);
    this.nodes.push(node);
    return node;
  }
}

/**
 * Compares with the variable names of the other functions, not with their displayed names.
 */
const freeFunctionName = (func: CalculationFunction, others: readonly FunctionNode[]): string =>
  generateUniqueName(
    func.name,
    others.map(node => node.state.variableName(node)),
    kAppendNumberPolicy,
  );

/**
 * Falls back to float for an undeclared type, a missing output, a source without a signal, a
 * signal of unknown type, and for parameters and outputs.
 */
function typeOfOutput(node: GraphNode, index: number, sourceOutputType?: SourceOutputType): number {
  if (isFunctionNode(node)) return node.state.func.outputs?.[index]?.outputType || QelEnumDataType.Float;
  const signalId = isSourceNode(node) ? node.state.signalId : undefined;
  return (signalId && sourceOutputType?.(signalId)) || QelEnumDataType.Float;
}
