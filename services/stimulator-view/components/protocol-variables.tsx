/** The variables of a protocol, as a list in which they are made, edited and deleted. */
import { UnitPrefix } from 'engine/protocol/enums';
import { PrimaryActionButton, SecondaryActionButton } from 'libs/components/action-buttons';
import { onEnter } from 'libs/components/on-enter';
import { PopoverTrigger } from 'libs/components/popover/popover-trigger';
import { StandardButton } from 'libs/components/standard-buttons';
import { UILabel } from 'libs/components/text/label';
import { Text } from 'libs/components/text/text';
import { InputWithErrorTooltip } from 'libs/components/text-input/input-with-error-tool-tip';
import {
  WarningPopover,
  WarningPopoverBody,
  WarningPopoverButton,
  WarningPopoverButtons,
  WarningPopoverContent,
  WarningPopoverDescription,
} from 'libs/components/warning-popover';
import { kCommonTxtCancel, kCommonTxtDelete, kCommonTxtName } from 'libs/localisation/common-text-constants';
import { localise } from 'libs/localisation/localise';
import styled from 'libs/varn-styled-components';
import { observer } from 'mobx-react-lite';
import { useId, useState } from 'react';
import { convertFromOnePrefixToAnother, getUnitsString, kDefaultIncrementAmount } from '../parameter-values';
import type { VariableState } from '../protocol-variable-records';
import type { ProtocolVariable, ProtocolVariables } from '../protocol-variables';
import type { StimulatorProtocol } from '../stimulator-protocol';
import { localisedVariableNameErrorMessages, namesAreEqual } from '../util/stimulator-types-and-utilities';
import { asEditedNumber } from './edited-number';
import { ButtonWithPopover, kNamePlaceholder, PopoverFooter, PopoverGrid } from './name-popover';
import { getError } from './parameter-settings';
import { InputCell, ToggleHiddenButton } from './stimulator-waveform-parameters';
import { readStimulatorNumber } from './use-waveform-input';
import { kNoUnitLabel, kStoredNoUnit, type UnitOption, VariableUnitsDropdownMenu } from './variable-units';
import { StimulatorWaveformInput } from './waveform-input';

export const ProtocolVariableList = observer(function ProtocolVariableList({
  protocol,
}: {
  protocol: StimulatorProtocol;
}) {
  const { variables } = protocol;
  return (
    <List>
      {variables.all.length === 0 && (
        <Row>
          <Text intent="muted" relativeSize={-1} weight="light" alignment="center" elementWidth="100%">
            {localise(
              'stimulator-view.protocol-variables.no-variables-placeholder',
              'Click on + to add a protocol variable that can be used in all stages.',
            )}
          </Text>
        </Row>
      )}
      {variables.all.map(variable => (
        <ProtocolVariableRow key={variable.id} variable={variable} protocol={protocol} />
      ))}
    </List>
  );
});

const ProtocolVariableRow = observer(function ProtocolVariableRow({
  variable,
  protocol,
}: {
  variable: ProtocolVariable;
  protocol: StimulatorProtocol;
}) {
  const { name, units, unitString, hiddenOnStimControlPanel: isHidden } = variable;
  const { variables } = protocol;
  const id = `protocol-${protocol.name}-variable-${name}`;
  return (
    <Row title={name}>
      <UILabel htmlFor={id} relativeSize={-1} width="110px">
        {name}
      </UILabel>
      <NumberCell>
        <StimulatorWaveformInput id={id} waveformParameter={asEditedNumber(variable)} />
      </NumberCell>
      <Unit relativeSize={-1} intent="muted">
        {units === kStoredNoUnit ? '' : unitString}
      </Unit>
      <ToggleHiddenButton
        name={name}
        isHidden={isHidden}
        onClick={() => variable.setHiddenOnStimControlPanel(!isHidden)}
      />
      <EditProtocolVariableButton
        variable={variable}
        validatePotentialVariableName={variables.validatePotentialVariableName}
      />
      <DeleteVariableButton variable={variable} protocol={protocol} />
    </Row>
  );
});

type CheckName = Pick<ProtocolVariables, 'validatePotentialVariableName'>;

export function EditProtocolVariableButton(props: CheckName & { variable: ProtocolVariable }) {
  const title = localise('stimulator-view.edit-variable', 'Edit variable');
  return (
    <ButtonWithPopover
      size="small"
      icon="vki-edit"
      title={title}
      header={title}
      content={close => <EditProtocolVariablePopoverBody {...props} closePopover={close} />}
    />
  );
}

export const EditProtocolVariablePopoverBody = ({
  variable,
  ...props
}: CheckName & { variable: ProtocolVariable; closePopover(): void }) => (
  <VariablePopoverBody
    {...props}
    variable={variable}
    commitText={localise('stimulator-view.edit-variable.apply', 'Apply')}
    commit={state => variable.uaSetState(state)}
  />
);

export function CreateProtocolVariableButton({ protocol: { variables } }: { protocol: StimulatorProtocol }) {
  const title = localise('stimulator-view.new-variable', 'New protocol variable');
  return (
    <ButtonWithPopover
      icon="vki-add"
      text={localise('stimulator-contents.new-variable-button.button-text', 'Add variable')}
      title={title}
      header={title}
      content={close => <NewProtocolVariablePopoverBody variables={variables} closePopover={close} />}
    />
  );
}

export const NewProtocolVariablePopoverBody = ({
  variables,
  closePopover,
}: {
  variables: ProtocolVariables;
  closePopover(): void;
}) => (
  <VariablePopoverBody
    validatePotentialVariableName={variables.validatePotentialVariableName}
    commitText={localise('stimulator-view.new-variable.create', 'Create')}
    commit={state => variables.uaCreateVariable(state)}
    closePopover={closePopover}
  />
);

interface VariablePopoverBodyProps extends CheckName {
  /** A new one when absent. */
  variable?: ProtocolVariable;
  commitText: string;
  commit(state: VariableState): void;
  closePopover(): void;
}

const optionOf = ({ units }: ProtocolVariable): UnitOption => ({
  unitLabel: units || kNoUnitLabel,
  unitValue: units,
  availablePrefixes: [],
});

/** As it was typed, for the unit that was chosen then. */
interface Step {
  text: string;
  units?: string | undefined;
  unitPrefix?: UnitPrefix;
}

/** A press of "+" does the same after another prefix was chosen. For another kind of unit there is no such step. */
function stepTextIn({ text, units, unitPrefix = UnitPrefix.kNoPrefix }: Step, newUnits: string, newPrefix: UnitPrefix) {
  if (units === undefined || (units === newUnits && unitPrefix === newPrefix)) return text;
  if (units !== newUnits) return '';
  const { value = kDefaultIncrementAmount, error } = readStimulatorNumber(text, getUnitsString(units, unitPrefix));
  if (error) return text;
  return String(Number(convertFromOnePrefixToAnother(value, unitPrefix, newPrefix).toPrecision(12)));
}

function VariablePopoverBody({
  validatePotentialVariableName,
  variable,
  commitText,
  commit,
  closePopover,
}: VariablePopoverBodyProps) {
  const id = useId();
  const [name, setName] = useState(variable?.name ?? '');
  const [unit, setUnit] = useState(variable && optionOf(variable));
  const [unitPrefix, setUnitPrefix] = useState(variable?.unitPrefix ?? UnitPrefix.kNoPrefix);
  const [step, setStep] = useState<Step>({ ...variable?.state, text: String(variable?.increment ?? '') });
  const incrementText = unit ? stepTextIn(step, unit.unitValue, unitPrefix) : step.text;

  const check = validatePotentialVariableName(name);
  const keepsName = variable !== undefined && namesAreEqual(name.trim(), variable.name);
  const nameError = check.success || keepsName ? undefined : check.error;
  const readIncrement = readStimulatorNumber(incrementText, getUnitsString(unit?.unitValue ?? '', unitPrefix));
  const increment = readIncrement.value;
  const incrementError = readIncrement.error ?? getError(increment, undefined);
  const unitError = unit ? undefined : localise('stimulator-view.new-variable.no-unit', 'Choose a unit.');
  const nameMessage = nameError && localisedVariableNameErrorMessages[nameError];
  const reason =
    nameMessage && unitError
      ? localise(
          'stimulator-view.new-variable-button.variable-units-and-name-error',
          '${0} and ${1}',
          nameMessage,
          unitError,
        )
      : (nameMessage ?? unitError ?? incrementError);

  const tryCommit = () => {
    if (reason || !unit) return;
    commit({ name, units: unit.unitValue, unitPrefix, increment });
    closePopover();
  };
  const onKeyDown = onEnter(tryCommit);
  return (
    <>
      <PopoverGrid>
        <UILabel htmlFor={`${id}-name`}>{kCommonTxtName}</UILabel>
        <InputWithErrorTooltip
          id={`${id}-name`}
          autoFocus
          value={name}
          placeholder={kNamePlaceholder}
          errorMessageContent={nameError === 'variableAlreadyExists' ? nameMessage : undefined}
          onChange={({ target }) => setName(target.value)}
          onKeyDown={onKeyDown}
        />
        <UILabel htmlFor={`${id}-unit`}>{localise('stimulator-view.new-variable.units', 'Units')}</UILabel>
        <VariableUnitsDropdownMenu
          id={`${id}-unit`}
          cachedUnit={unit}
          setCachedUnit={setUnit}
          cachedPrefix={unitPrefix}
          setCachedPrefix={setUnitPrefix}
        />
        <UILabel htmlFor={`${id}-increment`}>
          {localise('stim-settings-popover-content.increment', 'Increment')}
        </UILabel>
        <InputWithErrorTooltip
          id={`${id}-increment`}
          value={incrementText}
          placeholder={String(kDefaultIncrementAmount)}
          errorMessageContent={incrementError}
          onChange={({ target }) => setStep({ text: target.value, units: unit?.unitValue, unitPrefix })}
          onKeyDown={onKeyDown}
        />
      </PopoverGrid>
      <PopoverFooter>
        <SecondaryActionButton text={kCommonTxtCancel} title={kCommonTxtCancel} onClick={closePopover} />
        <PrimaryActionButton
          text={commitText}
          title={commitText}
          disabled={reason !== undefined}
          disabledReason={reason}
          onClick={tryCommit}
        />
      </PopoverFooter>
    </>
  );
}

const DeleteVariableButton = observer(function DeleteVariableButton({
  variable,
  protocol,
}: {
  variable: ProtocolVariable;
  protocol: StimulatorProtocol;
}) {
  const [open, setOpen] = useState(false);
  const title = localise('delete-variable.title', 'Delete variable');
  return (
    <WarningPopover placement="top" control={{ controlled: true, open, onOpenChange: setOpen }}>
      <PopoverTrigger asChild>
        <StandardButton size="small" icon="vki-trash" title={title} aria-label={title} onClick={() => setOpen(!open)} />
      </PopoverTrigger>
      <WarningPopoverContent initialFocus={1}>
        <DeleteVariablePopoverBody
          variable={variable}
          numberOfStages={protocol.stages.length}
          onConfirm={() => {
            setOpen(false);
            protocol.variables.uaDeleteVariable(variable);
          }}
          onDismiss={() => setOpen(false)}
        />
      </WarningPopoverContent>
    </WarningPopover>
  );
});

export const DeleteVariablePopoverBody = observer(function DeleteVariablePopoverBody({
  variable: { consumers },
  numberOfStages,
  onConfirm,
  onDismiss,
}: {
  variable: ProtocolVariable;
  numberOfStages: number;
  onConfirm(): void;
  onDismiss(): void;
}) {
  const header =
    consumers.length === 1
      ? localise('delete-variable.warning.linked-parameter', 'This parameter follows the variable:')
      : localise('delete-variable.warning.linked-parameters', 'These parameters follow the variable:');
  return (
    <WarningPopoverBody>
      <WarningPopoverDescription>
        {consumers.length > 0 && (
          <>
            {header}
            <ul>
              {consumers.map(({ description, context: { stageName, waveformDisplayName, parameterName } }) => {
                const path = [waveformDisplayName, description ?? parameterName];
                const text = (numberOfStages === 1 ? path : [stageName, ...path]).join(' / ');
                return <li key={`${stageName} ${text}`}>{text}</li>;
              })}
            </ul>
          </>
        )}
        {localise('delete-variable.warning.message', 'Are you sure you want to delete this variable?')}
      </WarningPopoverDescription>
      <WarningPopoverButtons>
        <WarningPopoverButton onClick={onConfirm}>{kCommonTxtDelete}</WarningPopoverButton>
        <WarningPopoverButton onClick={onDismiss}>
          {localise('delete-variable.warning.cancel.text', 'Cancel')}
        </WarningPopoverButton>
      </WarningPopoverButtons>
    </WarningPopoverBody>
  );
});

const List = styled.div.attrs({ role: 'list' })`
  border: 1px solid ${({ theme }) => theme.panelBorder};
  border-radius: 4px;
  background: ${({ theme }) => theme.listItemBackgroundColor};
`;

const Row = styled.div.attrs({ role: 'listitem' })`
  display: flex;
  align-items: center;
  gap: 6px;
  min-height: 30px;
  padding: 0 8px;

  &:not(:first-child) {
    border-top: 1px solid ${({ theme }) => theme.panelBorder};
  }
`;

const NumberCell = styled(InputCell)`
  width: 84px;
`;

const Unit = styled(Text)`
  flex: 1;
`;
