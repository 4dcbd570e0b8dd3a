import type { CalcFunctionSys, CalculationsSys } from 'engine/protocol/types';
import { kCatalogue } from '../catalogue/catalogue';
import type { FunctionDescriptor } from '../catalogue/descriptor';
import { CalcVariableSysImpl } from './calculation-variable';
import { callFunction } from './call-function';

/**
 * The calculation functions as scripts call them. A call checks its arguments and describes a computation; no sample is
 * touched. Cheap to make, also while modules are loading.
 */
export class CalculationsSysImpl implements CalculationsSys {
  [memberKey: string]: CalcFunctionSys;

  constructor() {
    Object.assign(this, kFunctions);
  }
}

const kFunctions = Object.fromEntries([...kCatalogue.values()].map(descriptor => [descriptor.name, make(descriptor)]));

function make(descriptor: FunctionDescriptor): CalcFunctionSys {
  const call = (...args: unknown[]) => callFunction(descriptor, args);
  const members: Record<string, unknown> = { ...descriptor };
  // The waveform preview scales and limits with these two, from a list of arguments.
  if (descriptor.name === 'Multiply' || descriptor.name === 'Clip') members.create = (args: unknown[]) => call(...args);
  // Stands for a result where there is none, so the function itself can be used as one.
  if (descriptor.name === 'BadResult') Object.assign(members, call());
  const callable =
    descriptor.name === 'CreateVariable'
      ? (name: unknown, value: unknown) => new CalcVariableSysImpl({ name, default: value })
      : call;
  for (const [key, value] of Object.entries(members)) {
    Object.defineProperty(callable, key, { value, enumerable: true, writable: true, configurable: true });
  }
  return callable as unknown as CalcFunctionSys;
}
