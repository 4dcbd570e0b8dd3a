/** The settings of sources, parameters and outputs. What is typed takes effect at once, without a button for it. */
import { FocusInput } from 'libs/components/focus-input';
import { Row, RowInlineValues, RowLabel, Rows, RowValue } from 'libs/components/forms/form-rows';
import { withPopup } from 'libs/components/hoc/with-popup';
import { NumberInput } from 'libs/components/number-input';
import { StyledPopupContent } from 'libs/components/popup-content';
import { SelectDropdown } from 'libs/components/select-dropdown';
import { TextAreaWithTimedCommit } from 'libs/components/text-area';
import { localise } from 'libs/localisation/localise';
import {
  hasCalculationInputs,
  hasCalculationOutputs,
  type NumberType,
} from 'libs/signal-calculation-definition/calculation-definition-interfaces';
import styled from 'libs/varn-styled-components';
import { observer } from 'mobx-react-lite';
import type { ComponentType, ReactNode } from 'react';
import type { InputNodeStateBase } from '../node-types/input-node-state';
import type { OutputOptionsModel } from './output-options-model';
import type { ParameterOptionsModel } from './parameter-options-model';
import type { SourceOptionsModel } from './source-options-model';

const kName = localise('calculation-node.name', 'Name');
const kDescription = localise('calculation-node.description', 'Description');

/** No signal's name may have them. */
const kQuotes = /['"`]/;

/**
 * The label is a span and so is tied to no field, which is why the fields placed in a line carry
 * an aria label of their own.
 */
const Line = ({ label, topAlign, children }: { label: string; topAlign?: boolean; children: ReactNode }) => (
  <Row topAlign={topAlign}>
    <RowLabel as="span">{label}</RowLabel>
    <RowValue>{children}</RowValue>
  </Row>
);

interface NameOfInputProps {
  state: InputNodeStateBase;
  testId: string;
  ariaLabel?: string;
}

/**
 * Shared by sources and parameters. The host renames by the old name, so that name is read from
 * the state at the moment of committing and not at rendering; a second rename in the same popup
 * then starts from the name that holds by then.
 */
function NameOfInput({ state, testId, ariaLabel = kName }: NameOfInputProps) {
  return (
    <Line label={kName}>
      <span data-testid={testId}>
        <FocusInput
          ariaLabel={ariaLabel}
          initialValue={state.displayName}
          autoFocus
          onValueCommitted={name => {
            // A host that takes no inputs gets no call, and the typed name is dropped without a
            // message.
            if (hasCalculationInputs(state.host)) state.host.setInputName(state.displayName, name);
          }}
        />
      </span>
    </Line>
  );
}

interface DescriptionProps {
  text: string | undefined;
  update: (text: string) => void;
  testId?: string;
}

/**
 * Since the text area hands over its text after a delay and not at the end of editing, the update
 * function has to accept a text that is only half written.
 */
const Description = ({ text, update, testId }: DescriptionProps) => (
  <Line label={kDescription} topAlign>
    <TextAreaWithTimedCommit
      data-testid={testId}
      aria-label={kDescription}
      initialValue={text}
      onValueChangedAfterDelay={update}
    />
  </Line>
);

const SourceOptions = observer(function SourceOptions({ model: { source } }: { model: SourceOptionsModel }) {
  return (
    <Options>
      <NameOfInput state={source} testId="source-name" />
      <Description text={source.description} update={text => source.updateDescription(text)} />
    </Options>
  );
});

/**
 * The dropdown shows texts such as "Whole number" while the parameter stores ids such as
 * "integer", so the change handler takes the id of the selected option and not its value. Each
 * limit field is given the other limit as its own range: with a range of 2 to 10, the lower field
 * gets 10 as its maximum and the upper field gets 2 as its minimum.
 */
const ParameterOptions = observer(function ParameterOptions({ model }: { model: ParameterOptionsModel }) {
  const { param, rangeMinDisplay: rangeMin, rangeMaxDisplay: rangeMax } = model;
  return (
    <Options>
      <NameOfInput state={param} testId="parameter-name-input" ariaLabel="parameter name input" />
      <Description
        testId="parameter-options-description"
        text={param.description}
        update={text => param.updateDescription(text)}
      />
      <Line label={localise('calculation-node.parameter-type', 'Parameter type')}>
        <SelectDropdown
          ariaLabel="Parameter type"
          options={model.numberTypeOptions}
          value={model.numberTypeDisplay}
          onChange={({ target }) => param.updateNumberType(target.selectedOptions[0]?.id as NumberType)}
        />
      </Line>
      <Line label={localise('calculation-node.range', 'Range')}>
        <RowInlineValues>
          <NumberInput
            ariaLabel="Lower limit"
            data-testid="parameter-number-input"
            placeholder="Any"
            initialValue={rangeMin}
            range={{ rangeMax }}
            onValueChanged={limit => param.updateRangeMin(limit)}
          />
          to
          <NumberInput
            ariaLabel="Upper limit"
            data-testid="parameter-number-input"
            placeholder="Any"
            initialValue={rangeMax}
            range={{ rangeMin }}
            onValueChanged={limit => param.updateRangeMax(limit)}
          />
        </RowInlineValues>
      </Line>
    </Options>
  );
});

/**
 * The requested name and the signal's actual name are kept apart: the field holds only what was
 * asked for, and the name of the present signal appears as a placeholder while nothing was.
 */
const OutputOptions = observer(function OutputOptions({ model: { output } }: { model: OutputOptionsModel }) {
  // This display name is the key by which the host finds the output. It is not the signal name
  // being edited.
  const { host, displayName } = output;
  return (
    <Options>
      <Line label={localise('calculation-node.signal-name', 'Signal name')}>
        <span data-testid="output-name-input">
          <FocusInput
            ariaLabel={localise('calculation-node.signal-name', 'Signal name')}
            initialValue={output.requestedSignalName ?? ''}
            placeholder={output.signal?.displayName}
            blacklistRegex={kQuotes}
            onValueCommitted={name => {
              // Outer spaces are cut before the host sees the name, so " HR " is passed as "HR"
              // and a name of spaces alone as an empty text.
              if (hasCalculationOutputs(host)) host.setRequestedSignalName(displayName, name.trim());
            }}
          />
        </span>
      </Line>
      <Description
        text={output.description}
        update={text => {
          if (hasCalculationOutputs(host)) host.setOutputDescription(displayName, text);
        }}
      />
    </Options>
  );
});

/**
 * Call this once per kind of popup, at module level. A call during rendering would make a new
 * component type each time, and React would then mount the popup afresh and lose what was being
 * typed. Inside this function Content is the parameter, which hides the styled Content at the end
 * of the module.
 */
function withOptionsPopup<Model extends { showing: boolean; close(): void }>(
  popupId: string,
  heading: string,
  Content: ComponentType<{ model: Model }>,
) {
  // An HTML id may not contain spaces, so "source options popup" becomes "source-options-popup".
  // The heading and the popup must be given the same id.
  const headingId = popupId.replaceAll(' ', '-');
  // The cast drops the popup's own prop types, so the compiler does not notice a misspelt or
  // missing prop in the object spread below.
  const Popup = withPopup()(({ model }: { model: Model }) => (
    <>
      <Heading id={headingId}>{heading}</Heading>
      <Content model={model} />
    </>
  )) as ComponentType<object>;
  // Reading model.showing inside the observer is what lets the popup follow its model. The close
  // method is passed on detached from the model, so it has to work without being called on it.
  return observer(({ model }: { model: Model }) => (
    <Popup
      {...{
        popupId,
        headingId,
        model,
        show: model.showing,
        close: { onClose: model.close, button: true },
        appearFrom: 'bottom left',
        hasArrow: true,
        offsetX: -50,
        expectedWidth: 320,
        expectedHeight: 180,
      }}
    />
  ));
}

/**
 * These calls run while the module loads, before Heading, Options and Content below have values.
 * That works because those are read only when a popup renders; reading them while the components
 * are being made would throw.
 */
export const SourceOptionsPopup = withOptionsPopup('source options popup', 'Source Options', SourceOptions);
export const ParameterOptionsPopup = withOptionsPopup('parameter options popup', 'Parameter Options', ParameterOptions);
export const OutputOptionsPopup = withOptionsPopup('output options popup', 'Output Options', OutputOptions);

const Heading = styled.div`
  padding: 12px 12px 0;
  color: ${({ theme }) => theme.textColor(2)};
  font-size: 14px;
  font-weight: 500;
`;

const Options = ({ children }: { children: ReactNode }) => (
  <Content>
    <Rows>{children}</Rows>
  </Content>
);

/**
 * The same width is given to the popup as expectedWidth, so change both together.
 */
const Content = styled(StyledPopupContent)`
  width: 320px;
`;
