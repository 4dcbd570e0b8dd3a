import {
  type ArrayExpression,
  type CallExpression,
  type ClassDeclaration,
  type Expression,
  type MethodDefinition,
  type ObjectExpression,
  type Property,
  parse,
  type Statement,
  type VariableDeclaration,
} from 'acorn';
import { presentHeight } from '../cycles/former-heights';
import { assignmentOf } from './node-reader';
import { parseCalculationText } from './parse-text';

const kCall = 'Calculations.CyclicMeasurement(';

/**
 * A calculation text from when the peak heights of heart beats had another scale, with those of today. Only for texts that are
 * known to be so old: nothing in them tells.
 */
export function withPresentHeights(text: string): string {
  if (!text.includes(kCall)) return text;
  try {
    parseCalculationText(text);
  } catch {
    return text; // Whoever runs it says what is wrong.
  }
  const statements = parse(text, { ecmaVersion: 2022, sourceType: 'script' }).body as Statement[];
  const classes = statements.filter(statement => statement.type === 'ClassDeclaration');
  const heights = new Map(classes.flatMap(found => findHeights(found as ClassDeclaration)));
  let result = text;
  // From the end, so that the places before stay right.
  for (const [{ start, end }, height] of [...heights].reverse()) {
    result = result.slice(0, start) + height + result.slice(end);
  }
  return result;
}

/** The numbers that are peak heights, in the order of the text, with what they are today. */
function findHeights({ body }: ClassDeclaration): [number: Expression, height: number][] {
  const [create, apply] = (body.body as MethodDefinition[]).map(({ value }) => value.body.body);
  const inputs = create.flatMap(statement => {
    const { left, right } = assignmentOf(statement) ?? {};
    const isList = left?.type === 'MemberExpression' && 'name' in left.property && left.property.name === 'inputs';
    return isList ? (right as ArrayExpression).elements : [];
  }) as ObjectExpression[];
  const constants = new Map<string, Expression>();
  /** Where the value of an argument stands. */
  const sourceOf = (node: Expression): Expression | undefined => {
    if (node.type === 'Identifier') return constants.get(node.name);
    if (node.type !== 'MemberExpression' || node.property.type !== 'Literal') return node;
    const input = inputs[Number(node.property.value)];
    const isDefault = ({ key }: Property) => key.type === 'Identifier' && key.name === 'default';
    return (input?.properties as Property[] | undefined)?.find(isDefault)?.value;
  };
  const found: [Expression, number][] = [];
  for (const statement of apply) {
    if (statement.type !== 'VariableDeclaration') continue;
    const [{ id, init }] = (statement as VariableDeclaration).declarations;
    if (id.type !== 'Identifier' || !init) continue;
    const value = sourceOf(init);
    if (value) constants.set(id.name, value);
    if (init.type !== 'CallExpression') continue;
    const { callee, arguments: args } = init as CallExpression;
    if (callee.type !== 'MemberExpression' || !('name' in callee.property)) continue;
    if (callee.property.name !== 'CyclicMeasurement') continue;
    const [, , preset, height] = (args as Expression[]).map(sourceOf);
    if (preset?.type !== 'Literal' || height?.type !== 'Literal' || typeof height.value !== 'number') continue;
    found.push([height, presentHeight(String(preset.value), height.value)]);
  }
  return found.sort(([a], [b]) => a.start - b.start);
}
