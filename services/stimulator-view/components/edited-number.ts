import type { ProtocolVariable } from '../protocol-variables';
import type { ValueRange } from '../waveform-parameter';

/** What a field needs of a number that the user edits, in the unit in which it is shown. */
export interface EditedNumber {
  readonly name: string;
  readonly displayValue: number | undefined;
  readonly displayRange: ValueRange;
  /** The default step when absent. */
  readonly amountToIncrementBy: number | undefined;
  readonly error?: { readonly message: string } | undefined;
  /** One step of the undo history; repeated ones merge. */
  uaSetValue(value: number): void;
  incrementCurrentValue(isUp: boolean): void;
}

/** A variable has no range. */
export const asEditedNumber = (variable: ProtocolVariable): EditedNumber => ({
  name: variable.name,
  displayValue: variable.value,
  displayRange: {},
  amountToIncrementBy: variable.increment,
  uaSetValue: value => variable.uaSetValue(value),
  incrementCurrentValue: isUp => variable.incrementCurrentValue(isUp),
});
