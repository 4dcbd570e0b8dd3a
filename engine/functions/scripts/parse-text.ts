import {
  type AssignmentExpression,
  type ClassDeclaration,
  type Expression,
  type MethodDefinition,
  type Node,
  parse,
  type Statement,
} from 'acorn';
import { assignmentOf, NodeReader, type Simple } from './node-reader';
import { type ApplyBody, ApplyReader, isReserved } from './parse-apply';
import { notAllowed, textErrors } from './text-errors';

/** What a calculation text says, checked from its first character to its last. */
export interface CalculationText {
  classes: ReadonlyMap<string, CalculationClass>;
  /** Of what the text gives instances, by the names of their classes. */
  result: { kind: 'nothing' } | { kind: 'instance'; name: string } | { kind: 'exports'; names: string[] };
}

export interface CalculationClass extends ApplyBody {
  name: string;
  /** Its own text. */
  text: string;
  members: [key: string, data: Data][];
}

export type Data =
  | { kind: 'simple'; value: Simple }
  | { kind: 'list'; items: Data[] }
  | { kind: 'record'; entries: [key: string, data: Data][] };

const kLongestText = 2 ** 20;

/**
 * Reads the texts that this program writes: a calculation class, alone or with its instance, or a calculation file.
 * Everything else that the language knows is refused, with its place.
 */
export function parseCalculationText(text: string): CalculationText {
  if (text.length > kLongestText) throw textErrors.tooLarge();
  try {
    return new TextReader(text).read();
  } catch (error) {
    // Reading goes down into what is nested, and a hostile text may go deeper than the stack.
    if (error instanceof RangeError) throw textErrors.tooLarge();
    if (error instanceof SyntaxError) throw notAllowed(text, (error as SyntaxError & { pos: number }).pos);
    throw error;
  }
}

class TextReader extends NodeReader {
  private readonly classes = new Map<string, CalculationClass>();

  read(): CalculationText {
    const { classes } = this;
    const body = parse(this.text, { ecmaVersion: 2022, sourceType: 'script' }).body as Statement[];
    const last = body.at(-1);
    if (!last) throw notAllowed(this.text, this.text.length);
    const exported = assignmentOf(last);
    const parts = exported ? body.slice(0, -1) : body;
    const instances = parts.map(part => this.classOrInstance(part));
    if (exported) return { classes, result: { kind: 'exports', names: this.exported(exported) } };
    if (parts.length === 1) return { classes, result: { kind: 'nothing' } };
    const [, name] = instances;
    if (name === undefined || parts.length > 2) return this.refuse(parts[name === undefined ? 1 : 2]);
    return { classes, result: { kind: 'instance', name } };
  }

  /** The name in "new Name"; undefined for a class, which is kept. */
  private classOrInstance(part: Statement): string | undefined {
    if (part.type === 'ExpressionStatement') return this.instance(part.expression);
    if (part.type !== 'ClassDeclaration') return this.refuse(part);
    const made = this.class(part as ClassDeclaration);
    this.classes.set(made.name, made);
    return undefined;
  }

  /** "new Name", without parentheses. */
  private instance(node: Expression): string {
    if (node.type !== 'NewExpression' || node.callee.type !== 'Identifier' || node.end !== node.callee.end) {
      return this.refuse(node);
    }
    return this.classes.has(node.callee.name) ? node.callee.name : this.refuse(node.callee);
  }

  /** module.exports = { features() { return [new A, new B]; } } */
  private exported({ left, right }: AssignmentExpression): string[] {
    if (this.text.slice(left.start, left.end) !== 'module.exports') this.refuse(left);
    if (right.type !== 'ObjectExpression' || right.properties.length !== 1) return this.refuse(right);
    const [features] = right.properties;
    if (features.type !== 'Property' || !features.method || this.keyOf(features) !== 'features') {
      return this.refuse(features);
    }
    const [first, second] = this.bodyOf(features.value, []);
    if (first?.type !== 'ReturnStatement' || first.argument?.type !== 'ArrayExpression' || second) {
      return this.refuse(second ?? features);
    }
    const list = first.argument;
    return list.elements.map(item =>
      item && item.type !== 'SpreadElement' ? this.instance(item) : this.refuse(item ?? list),
    );
  }

  private class(node: ClassDeclaration): CalculationClass {
    if (isReserved(node.id.name)) this.refuse(node.id);
    if (node.superClass) this.refuse(node.superClass);
    const [first, apply, other] = node.body.body;
    if (!first || !apply || other) return this.refuse(other ?? node);
    const members = this.method(first, 'constructor', []).map(statement => this.member(statement));
    const steps = this.method(apply, 'apply', ['params', 'Calculations']);
    return {
      name: node.id.name,
      text: this.text.slice(node.start, node.end),
      members,
      ...new ApplyReader(this.text).read(steps, apply),
    };
  }

  private method(node: Node, name: string, params: string[]): Statement[] {
    const { type, static: isStatic, computed, key, kind, value } = node as MethodDefinition;
    const isMethod =
      type === 'MethodDefinition' && !isStatic && !computed && (kind === 'method' || kind === 'constructor');
    if (!isMethod || key.type !== 'Identifier' || key.name !== name) return this.refuse(node);
    return this.bodyOf(value, params);
  }

  /** The statements of a plain function with exactly these parameters. */
  private bodyOf(node: Expression, params: string[]): Statement[] {
    if (node.type !== 'FunctionExpression' || node.async || node.generator) return this.refuse(node);
    const given = node.params.map(param => (param.type === 'Identifier' ? param.name : this.refuse(param)));
    return given.join() === params.join() ? node.body.body : this.refuse(node);
  }

  /** this.key = data; */
  private member(statement: Statement): [string, Data] {
    const { left, right } = this.assignment(statement);
    if (left.type !== 'MemberExpression' || left.object.type !== 'ThisExpression' || left.computed) {
      return this.refuse(left);
    }
    const { property } = left;
    // A member called "apply" would take the place of the method.
    if (property.type !== 'Identifier' || property.name === '__proto__' || property.name === 'apply') {
      return this.refuse(left);
    }
    return [property.name, this.data(right)];
  }

  private data(node: Expression): Data {
    if (node.type === 'TemplateLiteral') {
      const { cooked } = node.quasis[0].value;
      return node.expressions.length > 0 || typeof cooked !== 'string'
        ? this.refuse(node)
        : { kind: 'simple', value: cooked };
    }
    if (node.type === 'ArrayExpression') {
      const items = node.elements.map(item =>
        item && item.type !== 'SpreadElement' ? this.data(item) : this.refuse(item ?? node),
      );
      return { kind: 'list', items };
    }
    if (node.type === 'ObjectExpression') {
      return { kind: 'record', entries: this.entries(node).map(({ key, value }) => [key, this.data(value)]) };
    }
    const simple = this.simple(node);
    return simple ? { kind: 'simple', value: simple.value } : this.refuse(node);
  }
}
