import type { CalcVariableSys, Iid } from 'engine/protocol/types';

const kCalcVariableId = '481d6e28-a55c-4af4-8876-f6314fbaef56';
const kCalcNumberVariableId = '6f873b57-e22f-47a2-93f1-97580f15bff7';

/** A number with a name, which a stimulus can be told to change while it plays. Made from the input of a script. */
export class CalcVariableSysImpl implements CalcVariableSys {
  name: string;
  value: number;
  paramOptions?: number;
  paramIndex?: number;

  constructor(inputDescriptor: object) {
    const { name, default: value } = inputDescriptor as { name?: unknown; default?: unknown };
    this.name = String(name ?? '');
    const number = typeof value === 'string' && value.trim() !== '' ? Number(value) : value;
    this.value = typeof number === 'number' && !Number.isNaN(number) ? number : 0;
  }

  queryInterface(iid: Iid): object | undefined {
    return [kCalcVariableId, kCalcNumberVariableId].includes(iid.toLowerCase()) ? this : undefined;
  }
}

export function queryVariable(object: object): CalcVariableSys | undefined {
  const { queryInterface } = object as { queryInterface?: unknown };
  if (typeof queryInterface !== 'function') return undefined;
  return queryInterface.call(object, kCalcVariableId) as CalcVariableSys | undefined;
}
