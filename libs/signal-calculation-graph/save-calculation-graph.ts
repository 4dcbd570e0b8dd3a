/**
 * Writes a calculation as text, the form in which it is stored: one class, whose `apply` calls a function for every function
 * node. The graph must be ordered.
 */
import {
  escapeJsString,
  getSanitizedClassName,
  getSanitizedVariableName,
  VariableNames,
} from './calculation-function-string-sanitize';
import type { CalculationGraphModel } from './calculation-graph-model';
import { queryRequestedSignalName } from './calculation-graph-queries';
import {
  type FunctionNode,
  FunctionParamOptions,
  type GraphNode,
  isFunctionNode,
  type OutputNode,
  type ParameterNode,
  type SourceNode,
} from './calculation-graph-types';
import { kUseOutputScaling } from './node-types/parameter-node-state';

/** No constant of a text may be called so: words of the language, and what `apply` is given. */
export const kReservedNames =
  `__proto__ params Calculations undefined NaN Infinity arguments eval await break case catch class const continue debugger default
delete do else enum export extends false finally for function if implements import in instanceof interface let new null
package private protected public return static super switch this throw true try typeof var void while with yield`.split(
    /\s+/,
  );

/** With an instance at the end, running the text gives the calculation; without one, only the class. */
export function calculationGraphToJS(
  name: string,
  graph: CalculationGraphModel,
  createInstance = false,
  description = '',
): string {
  const className = getSanitizedClassName(name);
  const lines = [
    `class ${className} {`,
    '   constructor() {',
    `      this.name = '${className}';`,
    '',
    "      this.type = 'Channel Calculation Function';",
    '',
    ...(description ? [`      this.description = \`${description.replace(/[\\`]|\$\{/g, '\\$&')}\`;`, ''] : []),
    '      this.inputs = [',
    ...graph.sourceNodes.map(sourceToJs),
    ...graph.parameterNodes.map(parameterToJs),
    '      ];',
    '      this.outputs = [',
    ...graph.outputNodes.map(outputToJs),
    '      ];',
    '',
    '   }',
    '',
    '   apply(params, Calculations) {',
    ...applyBody(graph),
    '   }',
    '}',
    ...(createInstance ? [`new ${className};`] : []),
  ];
  return lines.join('\n');
}

// The lists of inputs and outputs

const quote = (text: string): string => `'${escapeJsString(text)}'`;
const position = ({ layout: { x, y } }: GraphNode) => (x !== 0 || y !== 0) && `graphPos: { x: ${x}, y: ${y} }`;
const describe = (description: string | undefined) =>
  Boolean(description) && `description: ${quote(description ?? '')}`;
const hide = ({ state }: GraphNode) => !state.isOutputSignalVisible(0) && 'visibleInPreview: false';
const record = (...items: (string | false | undefined)[]): string =>
  `         { ${items.filter(Boolean).join(', ')} },`;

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

// What is computed

function applyBody(graph: CalculationGraphModel): string[] {
  const names = new VariableNames(kReservedNames);
  const inputs = [...graph.sourceNodes, ...graph.parameterNodes].map(
    (node, index) => `      const ${names.add(node.state.variableName(node), node)} = params[${index}];`,
  );
  // Before any argument: those give way to the functions' names.
  for (const node of graph.functionNodes) names.add(node.state.variableName(node), node);
  const keys = new VariableNames();
  const outputs = graph.outputNodes.map(
    node => `         ${keys.add(getSanitizedVariableName(node.state.displayName))}: ${outputValue(node, names)}`,
  );
  return [
    ...inputs,
    ...graph.functionNodes.flatMap(node => [...callToJs(node, names), '']),
    '',
    ['      return {', outputs.join(',\n')].filter(Boolean).join('\n'),
    '      };',
  ];
}

function callToJs(node: FunctionNode, names: VariableNames): string[] {
  const { state } = node;
  const { func } = state;
  if (!func.outputs?.length) {
    throw new Error(
      `Error converting calculation graph function: ${func.name} to script. Expected this.outputs to contain at least one item`,
    );
  }
  const lines: string[] = [];
  const args = state.getExpectedInputs().map((input, index) => {
    const local = names.add(state.makeUniqueParamName(input.name));
    const feed = node.inputs.find(({ ownIndex }) => ownIndex === index);
    const value = feed ? `${jsOf(feed.node, feed.index, names)};` : state.toJs(input, local);
    lines.push(`      const ${local} = ${value}`);
    return local;
  });
  const name = names.get(node);
  lines.push(`      const ${name} = Calculations.${func.name}(${args.join(', ')});`);
  const { x, y } = node.layout;
  if (x !== 0 || y !== 0) lines.push(`      ${name}.___metadata___ = {`, `         x: ${x}, y: ${y}`, '      }');
  return lines;
}

function outputValue(node: OutputNode, names: VariableNames): string {
  const [feed] = node.inputs;
  return feed ? jsOf(feed.node, feed.index, names) : 'undefined';
}

/** What a node gives out, by the name of its constant. */
function jsOf(node: GraphNode, output: number, names: VariableNames): string {
  const name = names.get(node) ?? node.state.variableName(node);
  const outputName = isFunctionNode(node) ? node.state.func.outputs?.[output]?.name : undefined;
  return outputName === undefined ? name : `${name}['${escapeJsString(outputName)}']`;
}
