/**
 * What calculation functions answer, and what hangs on it. The engine's functions answer a symbol, which describes a
 * computation; all others a record of such, by output. While a diagram is read or checked, values also say which node they
 * come from.
 */
import type { IDiagramNodeConnection } from 'libs/diagram/diagram-interfaces';
import { action } from 'mobx';
import type { CalculationFunction } from './calculation-function-types';

/** A value that stands for a node of a diagram. */
export interface NodeValue {
  ___node___?: IDiagramNodeConnection<object>;
  /** Where a function has passed on one of its sources: that source. */
  ___source___?: IDiagramNodeConnection<object>;
}

export interface CalculationOutput {
  name: string;
  value: unknown;
}

const kHiddenMembers = ['___node___', '___source___', '___metadata___'];
/** The name of an only output. */
export const kResult = 'Result';

export const isObject = (value: unknown): value is object =>
  value !== null && (typeof value === 'object' || typeof value === 'function');

/** Known by its members, which copies have, too. */
function isCalcSymbol(value: unknown): value is { isChannel: boolean; defaultOutputName: string } {
  const { isChannel, defaultOutputName } = (value ?? {}) as { isChannel?: unknown; defaultOutputName?: unknown };
  return isChannel !== undefined && defaultOutputName !== undefined;
}

/** A plug-in may answer its failure instead of throwing it. */
export function isIPluginError(result: unknown): result is { descriptor: unknown; type: unknown; message: string } {
  const { descriptor, type, message } = (result ?? {}) as Record<string, unknown>;
  return Boolean(descriptor && type && message);
}

export function throwPluginError<T>(result: T): T {
  if (isIPluginError(result)) throw new Error(result.message);
  return result;
}

/** The engine's result is also its own member, so that texts can read it like any other record of outputs. */
export function nameResult(func: CalculationFunction, result: unknown): unknown {
  if (isObject(result)) Reflect.set(result, func.outputs?.[0]?.name ?? kResult, result);
  return result;
}

/** The same with a record for a single symbol. Every value is a copy, as one may be the result of several calls. */
export function getOutputsObjectFromFunctionResult(result: unknown, unnamedOutput?: string): Record<string, unknown> {
  if (!isObject(result)) return {};
  if (isCalcSymbol(result)) {
    const name = unnamedOutput ?? result.defaultOutputName;
    if (!name) throw new Error();
    return { [name]: withoutNode(result) };
  }
  const outputs = Object.entries(result).filter(([key]) => !kHiddenMembers.includes(key));
  return Object.fromEntries(outputs.map(([key, value]) => [key, isObject(value) ? { ...value } : value]));
}

export const getOutputsArrayFromFunctionResult = (result: object): CalculationOutput[] =>
  Object.entries(result)
    .filter(([key]) => !kHiddenMembers.includes(key))
    .map(([name, value]) => ({ name, value }));

function withoutNode(symbol: object): object {
  const { ___node___, ...others } = symbol as NodeValue;
  return others;
}

/** Lets a calculation text place the node of a value. Hidden, so that copies and lists of outputs leave it out. */
export function exposeMetadataToJs(value: NodeValue): void {
  if (Object.hasOwn(value, '___metadata___')) return;
  Object.defineProperty(value, '___metadata___', kMetadata);
}

/** One for all: made anew for each value, it would keep that, and with it a closed project, in the browser's memory. */
const kMetadata: PropertyDescriptor & ThisType<NodeValue> = {
  get: () => undefined,
  set(position: unknown) {
    if (!position) throw new Error('Expected ___metadata___ to be defined');
    const node = this.___node___?.node as { ___metadata___?: unknown } | undefined;
    action(() => {
      if (node) node.___metadata___ = position;
    })();
  },
};
