import type { Expression, Identifier, Node, Statement, VariableDeclaration } from 'acorn';
import { NodeReader, type Simple } from './node-reader';

export type Value =
  | { kind: 'simple'; value: Simple }
  | { kind: 'name'; name: string }
  | { kind: 'member'; name: string; key: string }
  | { kind: 'param'; index: number }
  | { kind: 'call'; name: string; args: Value[] };

/** const name = value; or the position of a node in the diagram */
export type Step = { kind: 'const'; name: string; value: Value } | { kind: 'move'; name: string; x: number; y: number };

export interface ApplyBody {
  steps: Step[];
  outputs: [key: string, value: Value][];
}

const kReservedNames = ['params', 'Calculations', 'undefined', 'NaN', 'Infinity', '__proto__'];

export function isReserved(name: string): boolean {
  return kReservedNames.includes(name);
}

/** Reads the body of `apply`: constants, each used only behind its declaration, then the record of outputs. */
export class ApplyReader extends NodeReader {
  private readonly declared = new Set<string>();

  read(statements: readonly Statement[], method: Node): ApplyBody {
    const last = statements.at(-1);
    if (last?.type !== 'ReturnStatement' || !last.argument) return this.refuse(last ?? method);
    return {
      steps: statements.slice(0, -1).map(statement => this.step(statement)),
      outputs: this.entries(last.argument).map(({ key, value }) => [key, this.value(value)]),
    };
  }

  private step(statement: Statement): Step {
    return statement.type === 'VariableDeclaration' ? this.constant(statement) : this.move(statement);
  }

  private constant(statement: VariableDeclaration): Step {
    const [{ id, init }, other] = statement.declarations;
    if (statement.kind !== 'const' || !init) return this.refuse(statement);
    if (other) return this.refuse(other);
    if (id.type !== 'Identifier' || isReserved(id.name)) return this.refuse(id);
    const value = this.value(init);
    this.declared.add(id.name);
    return { kind: 'const', name: id.name, value };
  }

  /** Name.___metadata___ = { x: 1, y: 2 } */
  private move(statement: Statement): Step {
    const { left, right } = this.assignment(statement);
    if (left.type !== 'MemberExpression' || left.computed || left.object.type !== 'Identifier')
      return this.refuse(left);
    if (left.property.type !== 'Identifier' || left.property.name !== '___metadata___') return this.refuse(left);
    const [x, y, other] = this.entries(right);
    if (x?.key !== 'x' || y?.key !== 'y' || other) return this.refuse(right);
    return { kind: 'move', name: this.nameOf(left.object), x: this.number(x.value), y: this.number(y.value) };
  }

  private value(node: Expression): Value {
    if (node.type === 'MemberExpression') return this.member(node);
    if (node.type !== 'CallExpression') return this.argument(node);
    const { callee, arguments: args, optional } = node;
    if (optional || callee.type !== 'MemberExpression' || callee.computed) return this.refuse(node);
    if (callee.object.type !== 'Identifier' || callee.object.name !== 'Calculations') return this.refuse(callee);
    if (callee.property.type !== 'Identifier' || callee.property.name === '__proto__') return this.refuse(callee);
    return {
      kind: 'call',
      name: callee.property.name,
      args: args.map(arg => (arg.type === 'SpreadElement' ? this.refuse(arg) : this.argument(arg))),
    };
  }

  /** params[0] or Name['Output'] */
  private member(node: Expression & { type: 'MemberExpression' }): Value {
    const { object, property, computed } = node;
    if (!computed || object.type !== 'Identifier' || property.type !== 'Literal') return this.refuse(node);
    const key = property.value;
    if (object.name === 'params') {
      return typeof key === 'number' && Number.isInteger(key) ? { kind: 'param', index: key } : this.refuse(property);
    }
    if (typeof key !== 'string' || key === '__proto__') return this.refuse(property);
    return { kind: 'member', name: this.nameOf(object), key };
  }

  private argument(node: Expression): Value {
    const simple = this.simple(node);
    if (simple) return { kind: 'simple', value: simple.value };
    return node.type === 'Identifier' ? { kind: 'name', name: this.nameOf(node) } : this.refuse(node);
  }

  private number(node: Expression): number {
    const value = this.simple(node)?.value;
    return typeof value === 'number' ? value : this.refuse(node);
  }

  private nameOf(node: Identifier): string {
    return this.declared.has(node.name) ? node.name : this.refuse(node);
  }
}
