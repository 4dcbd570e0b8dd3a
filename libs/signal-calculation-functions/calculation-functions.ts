import { kCallableFunctions } from 'engine/functions/scripts/run-text';
import type { CalculationsSys } from 'engine/protocol/types';
import { isParameterNode, isSourceNode } from 'libs/signal-calculation-graph/calculation-graph-types';
import { log } from 'libs/varn-log/log';
import { CalculationsSysImpl, updateWorkerCalculationLibraryAsync } from 'libs/zorbel/index';
import { CalcVariableSys } from 'libs/zorbel-sys/zorbel-calc-types';
import { queryCast } from 'libs/zorbel-sys/zorbel-interfaces';
import { action, observable } from 'mobx';
import { kFunctionApi } from '../signal-calculation-plugins/calculation-function-api';
import {
  type CalculationFunction,
  isCalculationFunctionDescriptor,
  type ScriptFunction,
} from './calculation-function-types';
import { isObject, type NodeValue, nameResult, throwPluginError } from './function-results';

export { createCalculationFunctionsOperation, makeOperationProxy } from './operation-proxy';

type Callable = (...args: unknown[]) => unknown;

export interface CalculationFunctionsOptions {
  suppressErrors: boolean;
}
export const kDefaultCalculationFunctionsOptions: CalculationFunctionsOptions = { suppressErrors: false };

/** By name, for all catalogues of the window: a calculation reaches the function that was added last. */
const callables = new Map<string, Callable>();

/** All calculation functions by name: the engine's, those of plug-ins and those that users have saved. */
export class CalculationFunctions {
  readonly all = observable.map<string, CalculationFunction>(undefined, { deep: false });
  zorbelFunctions = new Map<string, CalculationFunction>();
  /** What calculations may call; they never reach the methods of the catalogue. */
  readonly [kCallableFunctions]: object;

  constructor(
    other?: CalculationFunctions,
    readonly options = kDefaultCalculationFunctionsOptions,
  ) {
    this[kCallableFunctions] = new Proxy(Object.create(null), {
      get: (_none, name) => (typeof name === 'string' ? (callables.get(name) ?? this.missing) : undefined),
    });
    if (!other) return;
    this.all.replace(other.all);
    this.zorbelFunctions = new Map(other.zorbelFunctions);
  }

  clone(options: CalculationFunctionsOptions): CalculationFunctions {
    return new CalculationFunctions(this, options);
  }
  /** Records that hold a catalogue are written without it. */
  toJSON(): undefined {
    return undefined;
  }

  /** Adds and replaces; what is not provided any more stays until it is removed. */
  refresh(calculations: CalculationsSys, scriptFunctions: readonly ScriptFunction[] = []): void {
    this.addZorbelFunctions(calculations);
    this.addJsFunctions(scriptFunctions);
  }

  @action addZorbelFunctions(calculations: CalculationsSys): void {
    this.zorbelFunctions = new Map();
    for (const [key, func] of Object.entries(calculations)) {
      if (!key || !isCalculationFunctionDescriptor(func)) continue;
      this.all.set(func.name, func);
      this.zorbelFunctions.set(func.name, func);
      callables.set(func.name, (...args) =>
        nameResult(func, calculations[key]?.(...mapArgsToSomethingZorbelCanHandle(func, args))),
      );
    }
  }
  addJsFunctions(functions: readonly ScriptFunction[]): void {
    for (const func of functions) this.add(func);
  }

  @action add(func: ScriptFunction): void {
    this.all.set(func.name, func);
    // It may have taken the name of one.
    this.zorbelFunctions.delete(func.name);
    callables.set(func.name, (...args) =>
      throwPluginError(
        func.apply(kFunctionApi.populateParamsWithDefaults(args, func.inputs), this[kCallableFunctions]),
      ),
    );
  }
  @action remove(name: string): void {
    this.all.delete(name);
    callables.delete(name);
  }

  byName(name: string): CalculationFunction {
    const func = this.all.get(name);
    if (!func) throw new Error(`byName() error: there is no function named: '${name}'`);
    return func;
  }
  isZorbelFunction({ name }: { name: string }): boolean {
    return this.zorbelFunctions.has(name);
  }
  /** Runs a function by its name. */
  call(name: string, args: readonly unknown[]): unknown {
    return (callables.get(name) ?? this.missing)(...args);
  }

  /** The engine learns of saved calculations, so that it can run calculations that use them. */
  async addToZorbel({ jsString, name }: CalculationFunction): Promise<void> {
    if (jsString) await updateWorkerCalculationLibraryAsync(jsString, name);
  }

  private readonly missing = (): void => {
    if (!this.options.suppressErrors) log('Non existent method called on Calculations object');
  };
}

export interface MakeCalculationFunctionsOptions extends CalculationFunctionsOptions {
  zorbelCalculations: CalculationsSys;
  jsCalculations: readonly ScriptFunction[];
}

export function makeCalculationFunctions(options: Partial<MakeCalculationFunctionsOptions> = {}): CalculationFunctions {
  const { zorbelCalculations = new CalculationsSysImpl(), jsCalculations = [], suppressErrors = false } = options;
  const functions = new CalculationFunctions(undefined, { suppressErrors });
  functions.refresh(zorbelCalculations, jsCalculations);
  return functions;
}

/** Answers every name with a function that computes nothing: shows which outputs a calculation has. */
export const makeFakeCalculationFunctions = (): object =>
  new Proxy(Object.create(null), { get: (_none, name) => (typeof name === 'string' ? () => ({}) : undefined) });

/** Nodes stand for values that are not there while a diagram is read or checked. */
export const mapArgsToSomethingZorbelCanHandle = (_func: CalculationFunction, args: readonly unknown[]): unknown[] =>
  args.map(arg => {
    if (!isObject(arg)) return arg;
    const { sys, ___node___, ___source___ } = arg as NodeValue & { sys?: unknown };
    if (sys !== undefined) return sys;
    const node = ___node___?.node as { type: string; state: { default?: unknown } } | undefined;
    if (!node) return arg;
    if (isSourceNode(node)) return node;
    if (isParameterNode(node)) {
      // Functions take a variable for a signal, as when a stimulus is played.
      return queryCast(CalcVariableSys, node.state.value) ?? { ...(node as object), default: node.state.default };
    }
    return ___source___ ? ___source___.node : arg;
  });
