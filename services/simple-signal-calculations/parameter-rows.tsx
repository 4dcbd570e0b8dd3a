import { kAutoCalculateParam } from 'libs/signal-calculation/calculation-interfaces';
import type { FunctionInput } from 'libs/signal-calculation-functions/calculation-function-types';
import { Parameter } from 'libs/signal-calculation-graph/components/graph-node-parameter-inputs';
import { isInputParamASource, isInputParamAuto } from 'libs/signal-calculation-graph/input-param-types';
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
  const { name, description, attributes } = input;
  const id = useId();
  return (
    <Line role="group" aria-label={name} title={description}>
      <Name htmlFor={id}>{name}</Name>
      <Parameter
        id={id}
        attributes={attributes}
        paramInfo={input}
        value={value}
        setValue={setValue}
        commitOnUnmount={false}
      />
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
