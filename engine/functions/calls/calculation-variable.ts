import { isSameIid, kCalcNumberVariableId, kCalcVariableId } from 'engine/protocol/interface-ids';
import type { CalcVariableSys, Iid } from 'engine/protocol/types';

/** A number with a name, which a stimulus can be told to change while it plays. Made from the input of a script. */
export class CalcVariableSysImpl implements CalcVariableSys {
  name: string;
  value: number;
  readonly written: number;
  paramOptions?: number;
  paramIndex?: number;

  constructor(inputDescriptor: object) {
    const { name, default: value } = inputDescriptor as { name?: unknown; default?: unknown };
    this.name = String(name ?? '');
    // NaN stays, and the function that gets it refuses it: as 0 it would be a period without a pause.
    const number = typeof value === 'string' ? Number(value) || 0 : value;
    this.value = typeof number === 'number' ? number : 0;
    this.written = this.value;
  }

  queryInterface(iid: Iid): object | undefined {
    return [kCalcVariableId, kCalcNumberVariableId].some(own => isSameIid(own, iid)) ? this : undefined;
  }
}

export function queryVariable(object: object): CalcVariableSys | undefined {
  const { queryInterface } = object as { queryInterface?: unknown };
  if (typeof queryInterface !== 'function') return undefined;
  return queryInterface.call(object, kCalcVariableId) as CalcVariableSys | undefined;
}
