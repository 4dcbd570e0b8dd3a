/** What one calculation function does, what it takes and what it gives, in words. */
import { localise } from 'libs/localisation/localise';
import { kAutoCalculateParam } from 'libs/signal-calculation/calculation-interfaces';
import type {
  CalculationFunction,
  FunctionInput,
  FunctionOutput,
} from 'libs/signal-calculation-functions/calculation-function-types';
import {
  calcInputParamTypeToString,
  isInputParamANumber,
  isInputParamAString,
  isInputParamAuto,
} from 'libs/signal-calculation-graph/input-param-types';
import { numberToNiceString } from 'libs/utility/format';
import styled from 'libs/varn-styled-components';

export const kLibraryContainerWidthPixels = 400;

/**
 * These texts are looked up once, when the module loads, and not on each render.
 */
const kInputs = localise('calculation-library.inputs', 'Inputs');
const kOutputs = localise('calculation-library.outputs', 'Outputs');
const kAliases = localise('calculation-library.aliases', 'Aliases: ');
const kType = localise('calculation-library.type', 'type:');
/**
 * The comma belongs to the text because this label continues the line that the type began; the
 * same goes for the valid values.
 */
const kDefaultValue = localise('calculation-library.default-value', ', default value:');
const kValidValues = localise('calculation-library.valid-values', ', valid values:');

interface DescriptionProps {
  model: CalculationFunction;
}

/** `id` is that of the heading, by which a popup can be named. */
export const CalculationLibraryFunctionHeader = ({ model, id }: DescriptionProps & { id?: string }) => (
  <div>
    <Title id={id}>{model.name}</Title>
    <FunctionDescription>{model.description}</FunctionDescription>
    {model.aliases && model.aliases.length > 0 && (
      <FunctionDescription>{kAliases + model.aliases.join(', ')}</FunctionDescription>
    )}
  </div>
);

/**
 * Without inputs nothing is rendered, so no heading stands over an empty list. The names serve as
 * React keys and must therefore differ within a function.
 */
export const CalculationLibraryFunctionInputs = ({ model: { inputs } }: DescriptionProps) =>
  inputs.length === 0 ? null : (
    <section>
      <Heading>{kInputs}</Heading>
      <List>
        {inputs.map(input => (
          <Input key={input.name} input={input} />
        ))}
      </List>
    </section>
  );

/**
 * Puts the inputs before the outputs. The heading of the outputs stays even when there are none,
 * unlike that of the inputs. An output is shown by its requested signal name if it has one, else
 * by its own name, which is the key in both cases.
 */
export const CalculationLibraryFunctionParameters = ({ model }: DescriptionProps) => (
  <>
    <CalculationLibraryFunctionInputs model={model} />
    <section>
      <Heading>{kOutputs}</Heading>
      <List>
        {(model.outputs ?? []).map((output: FunctionOutput) => (
          <OutputItem key={output.name}>
            {output.requestedSignalName || output.name}
            <FunctionDescription>{output.description}</FunctionDescription>
          </OutputItem>
        ))}
      </List>
    </section>
  </>
);

/**
 * Shows only what suits the kind of input: a default for numbers and texts, valid values for
 * numbers, options for texts. Any other input gets just its name, type and description, even if it
 * carries a default or a range.
 */
function Input({ input }: { input: FunctionInput }) {
  const { name, attributes, default: value, range, description, options } = input;
  // The kind is read from `attributes`, not from the type of the default, so the attributes must
  // be filled in before an input gets here; for plug-ins, `VarnPluginCalculationFunction` does
  // that.
  const isNumber = isInputParamANumber(attributes);
  const isText = isInputParamAString(attributes);
  // The default is compared with undefined, so 0 is shown as well. For an automatic input,
  // `kAutoCalculateParam` is shown in place of the stored value.
  return (
    <SourceItem>
      {name}
      <Metadata>
        <Label>{kType}</Label> {calcInputParamTypeToString(attributes)}
        {value !== undefined && (isNumber || isText) && (
          <>
            <Label>{kDefaultValue}</Label>
            {isInputParamAuto(attributes) ? kAutoCalculateParam : String(value)}
          </>
        )}
        {range && isNumber && (
          <>
            <Label>{kValidValues}</Label> {rangeText(range)}
          </>
        )}
      </Metadata>
      <FunctionDescription>{description}</FunctionDescription>
      {isText &&
        options?.map(option => (
          <Option key={option.name}>
            <i>{option.name}</i>
            <FunctionDescription>{option.description}</FunctionDescription>
          </Option>
        ))}
    </SourceItem>
  );
}

function rangeText({ rangeMin, rangeMax }: NonNullable<FunctionInput['range']>): string {
  // The number format is applied only if both bounds are present and not 0; otherwise they are
  // written as they are, so 0 and 1 give `0 - 1`. The fallback to 0 merely satisfies the type, as
  // the condition has already ruled out a missing bound.
  const write = (bound: number | undefined) => (rangeMin && rangeMax ? numberToNiceString(bound ?? 0, 5) : bound);
  return `${write(rangeMin)} - ${write(rangeMax)}`;
}

/**
 * Hidden when it has no content, so callers can pass a description that may be undefined without
 * testing it, and no blank line appears.
 */
export const FunctionDescription = styled.div`
  color: ${({ theme }) => theme.textColor(2)};
  line-height: 1.45;
  &:empty {
    display: none;
  }
`;

const Title = styled.div`
  margin-bottom: 4px;
  font-size: 1.4em;
  font-weight: 500;
  line-height: 1.3;
`;

const Heading = styled.h3`
  margin: 16px 0 6px;
  font-size: 1.2em;
  font-weight: 500;
  line-height: 1.3;
`;

/**
 * The browser's own markers are switched off because `Item` draws its bullet itself.
 */
const List = styled.ul`
  margin: 0;
  padding: 0;
  list-style: none;
`;

/**
 * The bullet is a pseudo-element, which lets the variants below colour it without touching the
 * text. It is placed absolutely in the 16px of left padding, and `position: relative` is what ties
 * it to its own item.
 */
const Item = styled.li`
  position: relative;
  margin-bottom: 10px;
  padding-left: 16px;
  line-height: 1.45;
  &::before {
    position: absolute;
    left: 0;
    content: '■';
  }
`;
const SourceItem = styled(Item)`
  &::before {
    color: ${({ theme }) => theme.sourceColor};
  }
`;
const OutputItem = styled(Item)`
  &::before {
    color: ${({ theme }) => theme.outputColor};
  }
`;

/**
 * Sets the colour of the values. A `Label` inside it has its own colour but inherits the italics.
 */
const Metadata = styled.div`
  color: ${({ theme }) => theme.funcMetadataValue};
  font-style: italic;
`;
const Label = styled.span`
  color: ${({ theme }) => theme.funcMetadataLabel};
`;
const Option = styled.div`
  margin-top: 4px;
`;
