/** The options of one waveform parameter: its step, the variable that it follows, and how a frequency is shown. */
import { InlineICONButton } from 'libs/components/inline-icon-button';
import { Popover } from 'libs/components/popover/popover';
import { PopoverTrigger } from 'libs/components/popover/popover-trigger';
import { PopoverDialog } from 'libs/components/popover-dialog';
import { Option, Select } from 'libs/components/select';
import { UILabel } from 'libs/components/text/label';
import { InputWithErrorTooltip } from 'libs/components/text-input/input-with-error-tool-tip';
import { useTypedText } from 'libs/components/typed-text';
import { UISwitch } from 'libs/components/ui-switch';
import { localise } from 'libs/localisation/localise';
import styled from 'libs/varn-styled-components';
import { observer } from 'mobx-react-lite';
import { useId, useState } from 'react';
import { kDefaultIncrementAmount } from '../parameter-values';
import type { ProtocolVariables } from '../protocol-variables';
import type { WaveformParameter } from '../waveform-parameter';
import { readStimulatorNumber } from './use-waveform-input';

/**
 * Counted in steps, not in the unit of the parameter: the allowed distance of increment /
 * resolution from a whole number.
 */
const kTolerance = 0.00001;

/** Both in the unit that is shown. */
export function getError(increment: number | undefined, resolution: number | undefined): string | undefined {
  // No increment is no error: the parameter then has no step of its own.
  if (increment === undefined) return undefined;
  // Written as a negation so that NaN is refused as well; `increment <= 0` would let it through.
  if (!(increment > 0)) {
    return localise('stimulator-controls-parameter-tile.increment-negative-error', 'Increment must be larger than 0');
  }
  // Without a resolution, or with one of 0, there are no multiples to check, and the division
  // below is avoided.
  if (!resolution) return undefined;
  // Floating-point division rarely gives a whole number, hence the tolerance: 0.3 / 0.1 is
  // 2.9999999999999996, which is close enough to 3 to pass. An increment of 0.25 with a resolution
  // of 0.1 gives about 2.5 steps, half a step from the nearest whole number, and is refused.
  const steps = increment / resolution;
  if (Math.abs(steps - Math.round(steps)) <= kTolerance) return undefined;
  return localise(
    'stimulator-controls-parameter-tile.increment-resolution-error',
    'Increment must be in multiples of ${0}',
    resolution,
  );
}

interface ParameterProps {
  waveformParameter: WaveformParameter;
  protocolVariables: ProtocolVariables;
}

export function ParameterSettingsButton(props: ParameterProps) {
  // The popover is controlled: the button toggles this state, and the popover reports its own
  // changes, such as a dismissal, through the same setter.
  const [open, setOpen] = useState(false);
  const id = `${props.waveformParameter.name}-settings-button`;
  return (
    <Popover placement="right" control={{ controlled: true, open, onOpenChange: setOpen }}>
      <PopoverTrigger asChild>
        <InlineICONButton
          id={id}
          icon="vki-gears"
          size="small"
          title={localise('parameter-tile.edit-button.title', 'Edit parameter')}
          aria-label={id}
          onClick={() => setOpen(!open)}
        />
      </PopoverTrigger>
      <PopoverDialog intent="standard" title={localise('stim-settings-popover-content.title', 'Configure parameter')}>
        <EditParameterSettingsContent {...props} />
      </PopoverDialog>
    </Popover>
  );
}

const EditParameterSettingsContent = observer(function EditParameterSettingsContent(props: ParameterProps) {
  const { waveformParameter: parameter } = props;
  // One generated id with a suffix for each row ties the labels to their fields, and keeps them
  // apart from those of other parameters on the page.
  const id = useId();
  return (
    <Grid>
      <UILabel htmlFor={`${id}-increment`}>{localise('stim-settings-popover-content.increment', 'Increment')}</UILabel>
      <IncrementInput id={`${id}-increment`} parameter={parameter} />
      <UILabel htmlFor={`${id}-variable`}>
        {localise('stim-settings-popover-content.variable', 'Linked variable')}
      </UILabel>
      <LinkedVariableSelect id={`${id}-variable`} {...props} />
      {parameter.canUsePeriod && (
        <>
          <UILabel htmlFor={`${id}-period`}>
            {localise('stim-settings-popover-content.period', 'Show as period')}
          </UILabel>
          <UISwitch
            elementId={`${id}-period`}
            ariaIdentifier={localise('stim-settings-popover-content.period', 'Show as period')}
            isOn={parameter.usePeriod}
            onClick={() => parameter.uaSetUsePeriod(!parameter.usePeriod)}
          />
        </>
      )}
    </Grid>
  );
});

/** Stored on Enter, and when the field is left or goes away, unless by Escape. */
const IncrementInput = observer(function IncrementInput({
  id,
  parameter,
}: {
  id: string;
  parameter: WaveformParameter;
}) {
  // The stored resolution is converted by incrementToDisplay before use, because getError divides
  // the typed number by it and both must be in the same unit. While a period is shown the
  // resolution is undefined, so only the check for a positive number remains.
  const { amountToIncrementBy: amount, resolution, displayPrefixedUnit } = parameter;
  // A period has no step of its own in the hardware.
  const shownResolution = resolution && !parameter.usePeriod ? parameter.incrementToDisplay(resolution) : undefined;
  const typed = useTypedText({
    ownersText: amount === undefined ? '' : String(amount),
    // A text that cannot be read is reported first; the number itself is judged only when reading
    // gave no error.
    refusalOf: text => {
      const { value, error } = readStimulatorNumber(text, displayPrefixedUnit);
      return error ?? getError(value, shownResolution);
    },
    // The hook passes on text, so it is read once more here, with the same unit as in the check,
    // to store the number that was judged.
    handOver: text => parameter.uaSetAmountToIncrementBy(readStimulatorNumber(text, displayPrefixedUnit).value),
  });
  return (
    <InputWithErrorTooltip
      id={id}
      value={typed.text}
      placeholder={String(kDefaultIncrementAmount)}
      errorMessageContent={typed.refusal}
      onChange={({ target }) => typed.type(target.value)}
      onBlur={typed.leave}
      onKeyDown={event => {
        if (event.key === 'Enter') typed.finish(event);
        if (event.key === 'Escape') typed.drop();
      }}
    />
  );
});

/**
 * The parameter is taken apart for its unit and link, and also kept whole, so that uaLinkVariable
 * is called as its method and keeps its `this`. Links go by the name of a variable, not by its id,
 * which serves only as the key of the option.
 */
export const LinkedVariableSelect = observer(function LinkedVariableSelect({
  waveformParameter: { displayUnprefixedUnit: unit, linkedVariableName = '' },
  waveformParameter,
  protocolVariables,
  id,
}: ParameterProps & { id?: string }) {
  return (
    <Select
      id={id}
      value={linkedVariableName}
      onChange={({ target }) => waveformParameter.uaLinkVariable(target.value)}
    >
      <Option value="">{localise('set-variable.options.none', 'None')}</Option>
      {protocolVariables.all.map(({ id: variableId, name, units }) => {
        // The units must be the same string; nothing is converted. For a parameter in V, a
        // variable in mV counts as incompatible.
        if (units === unit) {
          return (
            <Option key={variableId} value={name}>
              {name}
            </Option>
          );
        }
        // Variables with another unit stay in the list but cannot be chosen, and the title names
        // both units. This also keeps an option for a variable that is already linked but whose
        // unit does not match.
        const title = localise(
          'stimulator.protocol-variable-selector.disabled-variable-title',
          'Variable unit ${0} does not match ${1}',
          units,
          unit,
        );
        return (
          <Option key={variableId} value={name} disabled title={title}>
            {localise('stimulator.protocol-variable-selector.disabled-label-text', '${0} (incompatible units)', name)}
          </Option>
        );
      })}
    </Select>
  );
});

const Grid = styled.div`
  display: grid;
  grid-template-columns: auto minmax(120px, 1fr);
  align-items: center;
  gap: 8px;
`;
