import type { AssignmentExpression, Expression, Node, ObjectExpression, Property, Statement } from 'acorn';
import { notAllowed } from './text-errors';

export type Simple = string | number | boolean | null | undefined;

/** What all parts of a calculation text are made of. Each method answers what a node says, or refuses it with its place. */
export class NodeReader {
  constructor(protected readonly text: string) {}

  refuse(node: Node): never {
    throw notAllowed(this.text, node.start, node.end);
  }

  /** A text, a number with its sign, or one of the words for a value; undefined for anything else. */
  simple(node: Expression): { value: Simple } | undefined {
    if (node.type === 'Literal') {
      const { value } = node;
      // Regular expressions and whole numbers of any length are no plain values.
      return typeof value === 'object' || typeof value === 'bigint' || node.regex
        ? value === null && !node.regex
          ? { value }
          : undefined
        : { value };
    }
    if (node.type === 'Identifier') {
      if (node.name === 'undefined') return { value: undefined };
      if (node.name === 'NaN') return { value: Number.NaN };
      return node.name === 'Infinity' ? { value: Number.POSITIVE_INFINITY } : undefined;
    }
    if (node.type !== 'UnaryExpression' || node.operator !== '-' || node.argument.type === 'UnaryExpression') {
      return undefined;
    }
    const value = this.simple(node.argument)?.value;
    return typeof value === 'number' ? { value: -value } : undefined;
  }

  /** The members of `{ key: value, … }`. */
  entries(node: Expression): { key: string; value: Expression }[] {
    if (node.type !== 'ObjectExpression') return this.refuse(node);
    return (node as ObjectExpression).properties.map(property => {
      if (property.type !== 'Property' || property.kind !== 'init' || property.method || property.shorthand) {
        return this.refuse(property);
      }
      return { key: this.keyOf(property), value: property.value };
    });
  }

  keyOf(property: Property): string {
    const { key, computed } = property;
    const name = key.type === 'Identifier' ? key.name : key.type === 'Literal' ? key.value : undefined;
    return computed || typeof name !== 'string' || name === '__proto__' ? this.refuse(property) : name;
  }

  /** left = right; */
  assignment(statement: Statement): AssignmentExpression {
    const expression = assignmentOf(statement);
    return expression ?? this.refuse(statement);
  }
}

export function assignmentOf(statement: Statement): AssignmentExpression | undefined {
  if (statement.type !== 'ExpressionStatement' || statement.expression.type !== 'AssignmentExpression') {
    return undefined;
  }
  return statement.expression.operator === '=' ? statement.expression : undefined;
}
