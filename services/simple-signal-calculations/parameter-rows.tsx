import { NumberInput } from 'libs/components/number-input';
import { SelectDropdown } from 'libs/components/select-dropdown';
import { StringInput } from 'libs/components/string-input';
import { kAutoCalculateParam } from 'libs/signal-calculation/calculation-interfaces';
import type { FunctionInput } from 'libs/signal-calculation-functions/calculation-function-types';
import {
  isInputParamASource,
  isInputParamAString,
  isInputParamAuto,
} from 'libs/signal-calculation-graph/input-param-types';
import styled from 'libs/varn-styled-components';
import { observer } from 'mobx-react-lite';
import { useId } from 'react';
import type { SimpleCalculationViewModel } from './simple-calculation-view-model';

/** What can be set on the function, one value in a line. */
export const ParameterRows = observer(function ParameterRows({ model }: { model: SimpleCalculationViewModel }) {
  const { func, funcContents } = model;
  if (!func || !funcContents) return null;
  return func.inputs
    .filter(({ attributes }) => !isInputParamASource(attributes))
    .map(input => (
      <ParameterRow
        key={`${func.name} ${input.name}`}
        input={input}
        value={
          funcContents.getParameterValue(input.name) ??
          (isInputParamAuto(input.attributes) ? kAutoCalculateParam : input.default)
        }
        setValue={text => funcContents.onParameterValueChanged(input.name, text)}
      />
    ));
});

interface ParameterRowProps {
  input: FunctionInput;
  value: unknown;
  setValue: (text: string) => void;
}

function ParameterRow({ input, value, setValue }: ParameterRowProps) {
  const { name, description, attributes, options, range } = input;
  const id = useId();
  const isAuto = value === kAutoCalculateParam || value === 'undefined';
  const text = isAuto || value === undefined ? '' : String(value);
  const placeholder = isAuto ? '(auto)' : '';
  return (
    <Line title={description}>
      <Name htmlFor={id}>{name}</Name>
      {options ? (
        <SelectDropdown
          id={id}
          ariaLabel={name}
          value={text}
          options={options.map(option => ({ id: option.name, value: option.name }))}
          onChange={({ target }) => setValue(target.value)}
        />
      ) : isInputParamAString(attributes) ? (
        <StringInput id={id} ariaLabel={name} initialValue={text} placeholder={placeholder} onValueChanged={setValue} />
      ) : (
        <NumberInput
          id={id}
          ariaLabel={name}
          initialValue={text}
          placeholder={placeholder}
          range={range}
          commitOnUnmount={false}
          onValueChanged={number => setValue(number === undefined ? '' : String(number))}
        />
      )}
    </Line>
  );
}

const Line = styled.div`
  display: grid;
  grid-template-columns: 128px 1fr;
  align-items: center;
  gap: 8px;
  min-height: 26px;
`;

const Name = styled.label`
  overflow: hidden;
  color: ${({ theme }) => theme.textColor(2)};
  text-overflow: ellipsis;
  white-space: nowrap;
`;
