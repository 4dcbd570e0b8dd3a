import type { ProtocolVariable } from '../protocol-variables';
import type { ValueRange } from '../waveform-parameter';

/** What a field needs of a number that the user edits, in the unit in which it is shown. */
export interface EditedNumber {
  readonly name: string;
  readonly displayValue: number | undefined;
  readonly displayPrefixedUnit: string;
  readonly displayRange: ValueRange;
  /** The default step when absent. */
  readonly amountToIncrementBy: number | undefined;
  readonly error?: { readonly message: string } | undefined;
  /** False of a default that is the same number: it may follow the outputs, and a number of the user's stays. */
  isSetTo(value: number): boolean;
  /** One step of the undo history; repeated ones merge. */
  uaSetValue(value: number): void;
  incrementCurrentValue(isUp: boolean): void;
}

/** A variable has no range. */
export const asEditedNumber = (variable: ProtocolVariable): EditedNumber => ({
  name: variable.name,
  displayValue: variable.value,
  displayPrefixedUnit: variable.unitString,
  displayRange: {},
  amountToIncrementBy: variable.increment,
  isSetTo: value => value === variable.value,
  uaSetValue: value => variable.uaSetValue(value),
  incrementCurrentValue: isUp => variable.incrementCurrentValue(isUp),
});
