import type { Value } from './parse-apply';
import { type CalculationClass, type CalculationText, type Data, parseCalculationText } from './parse-text';
import { textErrors } from './text-errors';

/** What a text makes: an object as a plug-in would offer it. */
export interface CalculationInstance {
  name: string;
  type?: string;
  description?: string;
  /** The same objects each time: callers write values into them. */
  inputs: { name: string; type: string; [member: string]: unknown }[];
  outputs?: { name: string; [member: string]: unknown }[];
  [member: string]: unknown;
  /** Calls the functions that it is given, by name, and answers the outputs. */
  apply(params: readonly unknown[], functions: object): Record<string, unknown>;
  /** The text of the class alone. */
  classText: string;
}

export interface CalculationFile {
  features(): CalculationInstance[];
}

/**
 * An object with methods of its own offers the functions that texts may call as a record under this key; of all others the
 * members are called. So a text reaches functions, never methods, and a calculation may have the name of a method.
 */
export const kCallableFunctions = Symbol.for('varnel-tarvix.callable-functions');

/** Diagrams hang these on results; they are no outputs. */
const kHiddenMembers = ['___node___', '___source___', '___metadata___'];
const kMostCalls = 10_000;
const kDeepestNesting = 32;

/** Of the run that goes on now. A calculation that calls others, or itself, runs inside it. */
const run = { depth: 0, calls: 0 };

/**
 * Runs a calculation text that may come from anybody. It is never given to the language: an interpreter carries out the few
 * things that such texts do, and reaches nothing but what `apply` is given. Answers the instance that the text makes, the
 * exports of a calculation file, or nothing for a class alone.
 */
export function runCalculationText(text: string): CalculationInstance | CalculationFile | undefined {
  const { classes, result }: CalculationText = parseCalculationText(text);
  const make = (name: string) => instantiate(classes.get(name) as CalculationClass);
  if (result.kind === 'instance') return make(result.name);
  return result.kind === 'exports' ? { features: () => result.names.map(make) } : undefined;
}

function instantiate(made: CalculationClass): CalculationInstance {
  const instance = {
    ...recordOf(made.members),
    apply: (params: readonly unknown[], functions: object) => apply(made, params, functions),
    classText: made.text,
  } as unknown as CalculationInstance;
  if (typeof instance.name !== 'string' || !Array.isArray(instance.inputs)) throw textErrors.incomplete(made.name);
  return instance;
}

function recordOf(entries: readonly [string, Data][]): Record<string, unknown> {
  return Object.fromEntries(entries.map(([key, data]) => [key, dataOf(data)]));
}

function dataOf(data: Data): unknown {
  if (data.kind === 'simple') return data.value;
  return data.kind === 'list' ? data.items.map(dataOf) : recordOf(data.entries);
}

function apply(made: CalculationClass, params: readonly unknown[], functions: object): Record<string, unknown> {
  if (run.depth >= kDeepestNesting) throw textErrors.callsItself(made.name);
  if (run.depth === 0) run.calls = 0;
  run.depth++;
  try {
    const names = new Map<string, unknown>();
    const evaluate = (value: Value): unknown => {
      if (value.kind === 'simple') return value.value;
      if (value.kind === 'name') return names.get(value.name);
      if (value.kind === 'param') return params[value.index];
      if (value.kind === 'member') return readMember(names.get(value.name), value);
      if (++run.calls > kMostCalls) throw textErrors.tooManyCalls();
      return findFunction(functions, value.name)?.(...value.args.map(evaluate));
    };
    for (const step of made.steps) {
      if (step.kind === 'const') names.set(step.name, evaluate(step.value));
      else move(names.get(step.name), step);
    }
    return Object.fromEntries(made.outputs.map(([key, value]) => [key, evaluate(value)]));
  } finally {
    run.depth--;
  }
}

function findFunction(functions: object, name: string): ((...args: unknown[]) => unknown) | undefined {
  const offered: unknown = Reflect.get(functions, kCallableFunctions);
  const isOffered = typeof offered === 'object' && offered !== null;
  const holder: object = isOffered ? offered : functions;
  // That of a function would make programs from text, and a proxy may hand it out as its own.
  if (name === 'constructor' && !Object.hasOwn(holder, name)) return undefined;
  const found: unknown = Reflect.get(holder, name);
  // What the object has from its class is a method of its own.
  const inherited: unknown = Reflect.get(Object.getPrototypeOf(holder) ?? {}, name);
  return typeof found === 'function' && found !== inherited
    ? (...args) => Reflect.apply(found, holder, args)
    : undefined;
}

/** Only what the object itself holds: nothing of its class, and no getter runs. */
function readMember(object: unknown, { name, key }: { name: string; key: string }): unknown {
  if (object === undefined || object === null) throw textErrors.noResult(name);
  if (kHiddenMembers.includes(key)) return undefined;
  return Object.getOwnPropertyDescriptor(object, key)?.value;
}

/** Where the function stands in the diagram. Results that belong to a diagram have an accessor for it. */
function move(object: unknown, { name, x, y }: { name: string; x: number; y: number }): void {
  if (typeof object !== 'object' || object === null) throw textErrors.noResult(name);
  Reflect.set(object, '___metadata___', { x, y });
}
