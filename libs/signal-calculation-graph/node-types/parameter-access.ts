/** The values of a function's arguments. Variables of a stimulus tell their observers by a hook of their own. */
import type { FunctionInput } from 'libs/signal-calculation-functions/calculation-function-types';
import type { IAtom } from 'mobx';

type Hook = Pick<IAtom, 'reportObserved' | 'reportChanged'>;

/** `default` is the value, unless there is a `value`: then that has it. */
export interface ParameterRecord extends FunctionInput {
  atom?: Hook;
}

interface Variable {
  value: unknown;
  atom?: Hook;
}

const asVariable = (value: unknown): Variable | undefined =>
  typeof value === 'object' && value !== null && (value as Partial<Variable>).value !== undefined
    ? (value as Variable)
    : undefined;

export function valueFromParam(record: ParameterRecord | undefined): unknown {
  if (!record) return undefined;
  if (record.value === undefined) return record.default;
  const variable = asVariable(record.value);
  (variable ?? record).atom?.reportObserved();
  return (variable ? variable.value : record.value) ?? record.default;
}

export function setValueOnParam(record: ParameterRecord | undefined, value: unknown): void {
  if (!record) return;
  // Also where nothing was given so far: only the key tells that the value belongs there.
  if ('default' in record) record.default = value;
  if (record.value === undefined) return;
  const variable = asVariable(record.value);
  if (variable && typeof value === 'number') variable.value = value;
  else record.value = value;
  (variable ?? record).atom?.reportChanged();
}
