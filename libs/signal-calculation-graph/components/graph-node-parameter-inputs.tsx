/** The fields in which the values of parameters are typed, within nodes and in lists of parameters. */
import { NumberInput } from 'libs/components/number-input';
import { SelectDropdown } from 'libs/components/select-dropdown';
import { StringInput } from 'libs/components/string-input';
import { kAutoCalculateParam } from 'libs/signal-calculation/calculation-interfaces';
import type { NumberType } from 'libs/signal-calculation-definition/calculation-definition-interfaces';
import type { FunctionInput } from 'libs/signal-calculation-functions/calculation-function-types';
import { isInputParamAString } from '../input-param-types';

export interface ParameterInputProps {
  attributes: number | undefined;
  paramInfo: Partial<Pick<FunctionInput, 'name' | 'default' | 'range' | 'options'>> & {
    numberType?: NumberType | undefined;
  };
  /** "auto" where the engine is to find it. */
  value: unknown;
  placeholder?: string;
  disableInput?: boolean;
  /** The empty text for no value. */
  setValue: (text: string) => void;
  onFocus?: () => void;
  id?: string;
  /** False drops what was not handed over when the field goes away. */
  commitOnUnmount?: boolean;
}

/** All such fields are called alike: the group around each is to say whose value it is. */
export const Parameter = (props: ParameterInputProps) =>
  isInputParamAString(props.attributes) ? <StringParameterInput {...props} /> : <NumberParameterInput {...props} />;

/** What was typed away to be found by the engine is stored as this text. */
const isAuto = (value: unknown): boolean => value === kAutoCalculateParam || value === 'undefined';

function NumberParameterInput(props: ParameterInputProps) {
  const { value, paramInfo, placeholder, disableInput, setValue, onFocus, id, commitOnUnmount } = props;
  const number = Number.parseFloat(String(value));
  return (
    <NumberInput
      id={id}
      ariaLabel="Calculation parameter field"
      initialValue={Number.isNaN(number) ? '' : number}
      placeholder={isAuto(value) && !disableInput ? '(auto)' : placeholder}
      range={paramInfo.range}
      unit={/\(([^)]+)\)$/.exec(paramInfo.name ?? '')?.[1]} // as in "Cutoff (Hz)"
      numberType={paramInfo.numberType}
      isDisabled={disableInput}
      commitOnUnmount={commitOnUnmount}
      onFocus={onFocus}
      onValueChanged={typed => setValue(typed === undefined ? '' : String(typed))}
    />
  );
}

function StringParameterInput(props: ParameterInputProps) {
  const { value, paramInfo, placeholder, disableInput, setValue, onFocus, id, commitOnUnmount } = props;
  const text = isAuto(value) ? '' : String(value ?? paramInfo.default ?? '');
  if (paramInfo.options) {
    return (
      <SelectDropdown
        id={id}
        ariaLabel="Dropdown for graph node parameter"
        value={text}
        options={paramInfo.options.map(option => ({ id: option.name, value: option.name }))}
        disabled={disableInput}
        onChange={({ target }) => setValue(target.value)}
      />
    );
  }
  return (
    <StringInput
      id={id}
      ariaLabel="graph node parameter input"
      initialValue={text}
      placeholder={isAuto(value) ? '(auto)' : placeholder}
      isDisabled={disableInput}
      emptyStringsIfDisabled
      commitOnUnmount={commitOnUnmount}
      onFocus={onFocus}
      onValueChanged={setValue}
    />
  );
}
