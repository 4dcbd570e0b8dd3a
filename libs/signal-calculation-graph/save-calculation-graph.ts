/**
 * Writes a calculation as text, the form in which it is stored: one class, whose `apply` calls a function for every function
 * node. The graph must be ordered.
 */
import { getSanitizedClassName, getSanitizedVariableName, VariableNames } from './calculation-function-string-sanitize';
import type { CalculationGraphModel } from './calculation-graph-model';
import type { GraphNode, OutputNode } from './calculation-graph-types';
import { nodeToJS, valueToJs } from './node-types/traits/node-to-js';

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
    `      this.inputs = [\n${listToJs([...graph.sourceNodes, ...graph.parameterNodes])}      ];`,
    `      this.outputs = [\n${listToJs(graph.outputNodes)}      ];`,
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

const listToJs = (nodes: readonly GraphNode[]): string => nodes.map(node => nodeToJS(node, '         ')).join('');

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
    ...graph.functionNodes.map(node => nodeToJS(node, '      ', names)),
    '',
    ['      return {', outputs.join(',\n')].filter(Boolean).join('\n'),
    '      };',
  ];
}

function outputValue(node: OutputNode, names: VariableNames): string {
  const [feed] = node.inputs;
  return feed ? valueToJs(feed.node, feed.index, names) : 'undefined';
}
