/**
 * How each node stands in the text of a calculation: a function as a call, all others as a record in the list of inputs or
 * outputs.
 */
import { escapeJsString, VariableNames } from '../../calculation-function-string-sanitize';
import { queryRequestedSignalName } from '../../calculation-graph-queries';
import {
  type FunctionNode,
  FunctionParamOptions,
  type GraphNode,
  isFunctionNode,
  isOutputNode,
  isParameterNode,
  isSourceNode,
  type OutputNode,
  type ParameterNode,
  type SourceNode,
} from '../../calculation-graph-types';
import { kUseOutputScaling } from '../parameter-node-state';

/** Every line is indented and ends with a line feed. The names are those that are taken in the text, for functions only. */
export function nodeToJS(node: GraphNode, indentation: string, names = new VariableNames()): string {
  return linesOf(node, names)
    .map(line => `${indentation}${line}\n`)
    .join('');
}

/**
 * A function takes several lines, any other node exactly one. An unknown type throws, so that no
 * node is silently left out of the text.
 */
function linesOf(node: GraphNode, names: VariableNames): string[] {
  if (isFunctionNode(node)) return callToJs(node, names);
  if (isOutputNode(node)) return [outputToJs(node)];
  if (isParameterNode(node)) return [parameterToJs(node)];
  if (isSourceNode(node)) return [sourceToJs(node)];
  throw new Error('nodeJS() failed: unsupported node type');
}

const quote = (text: string): string => `'${escapeJsString(text)}'`;
/**
 * False at the origin, which makes `record` leave the position out. A node at x 0 and y 40 is
 * written as `graphPos: { x: 0, y: 40 }`.
 */
const position = ({ layout: { x, y } }: GraphNode) => (x !== 0 || y !== 0) && `graphPos: { x: ${x}, y: ${y} }`;
const describe = (description: string | undefined) =>
  Boolean(description) && `description: ${quote(description ?? '')}`;
const hide = ({ state }: GraphNode) => !state.isOutputSignalVisible(0) && 'visibleInPreview: false';
/**
 * Drops false, undefined and empty items, so that callers can write an optional member as
 * `condition && text`. The items `a: 1`, false and `b: 2` become `{ a: 1, b: 2 },` with the comma
 * that separates records in the list.
 */
const record = (...items: (string | false | undefined)[]): string => `{ ${items.filter(Boolean).join(', ')} },`;

function sourceToJs(node: SourceNode): string {
  const { displayName, default: value, description } = node.state;
  return record(
    `name: ${quote(displayName)}`,
    "type: 'source'",
    value !== undefined && `default: ${value}`,
    position(node),
    describe(description),
    hide(node),
  );
}

function parameterToJs(node: ParameterNode): string {
  const { displayName, nameSetByUser, description, numberType, default: value, paramOptions, range } = node.state;
  // Tested as a bit, so the name is also written when further options are set beside it.
  const scaling = (paramOptions ?? 0) & FunctionParamOptions.kUseOutputScaling ? quote(kUseOutputScaling) : '';
  return record(
    `name: ${quote(displayName)}`,
    `type: '${node.type}'`,
    nameSetByUser && 'nameSetByUser: true',
    describe(description),
    numberType && `numberType: '${numberType}'`,
    value !== undefined && `default: ${typeof value === 'number' ? value : quote(value)}`,
    Boolean(paramOptions) && `properties: [${scaling}]`,
    range && `range: { rangeMin: ${range.rangeMin}, rangeMax: ${range.rangeMax} }`,
    position(node),
  );
}

function outputToJs(node: OutputNode): string {
  const { displayName, requestedSignalName, description } = node.state;
  // Goes under a key of its own, which keeps it apart in the text from the name requested on this
  // node itself.
  const inherited = queryRequestedSignalName(node, 'inherited');
  return record(
    `name: ${quote(displayName)}`,
    position(node),
    hide(node),
    requestedSignalName && `requestedSignalName: ${quote(requestedSignalName)}`,
    inherited && `___inherited___: { requestedSignalName: ${quote(inherited)} }`,
    describe(description),
  );
}

/**
 * Writes one constant for each expected input, then the call that takes those constants in the
 * same order, then the position if there is one.
 */
function callToJs(node: FunctionNode, names: VariableNames): string[] {
  const { state } = node;
  const { func } = state;
  // Other nodes read a function's result by the name of an output, so a function without outputs
  // is refused before any line is made.
  if (!func.outputs?.length) {
    throw new Error(
      `Error converting calculation graph function: ${func.name} to script. Expected this.outputs to contain at least one item`,
    );
  }
  // In a whole calculation the name has been taken beforehand and is found by `get`. A function
  // written alone takes it here, ahead of its arguments, whose names then have to give way.
  const name = names.get(node) ?? names.add(state.variableName(node), node);
  const lines: string[] = [];
  const args = state.getExpectedInputs().map((input, index) => {
    const local = names.add(state.makeUniqueParamName(input.name));
    // Matched by `ownIndex` and not by place in the array, so connections may be stored in any
    // order and inputs may be unconnected. A connection wins over the value that the function node
    // holds itself.
    const feed = node.inputs.find(({ ownIndex }) => ownIndex === index);
    const value = feed ? `${valueToJs(feed.node, feed.index, names)};` : state.toJs(input, local);
    lines.push(`const ${local} = ${value}`);
    return local;
  });
  lines.push(`const ${name} = Calculations.${func.name}(${args.join(', ')});`);
  const { x, y } = node.layout;
  // Has to follow the call, since it sets a member on the constant declared there.
  if (x !== 0 || y !== 0) lines.push(`${name}.___metadata___ = {`, `   x: ${x}, y: ${y}`, '}');
  return lines;
}

/** What a node gives out, by the name of its constant. */
export function valueToJs(node: GraphNode, output: number, names: VariableNames): string {
  // A node that is not in `names` gets its plain variable name, which is neither checked against
  // the others nor added.
  const name = names.get(node) ?? node.state.variableName(node);
  const outputName = isFunctionNode(node) ? node.state.func.outputs?.[output]?.name : undefined;
  // The result of a function is read by output name: output `y` of the constant `n` is `n['y']`.
  // Sources and parameters are their value themselves, so the bare name is enough.
  return outputName === undefined ? name : `${name}['${escapeJsString(outputName)}']`;
}
