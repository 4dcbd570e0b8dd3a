/** The numbers of the waveform that a stage plays. */
import { InlineICONButton } from 'libs/components/inline-icon-button';
import { UILabel } from 'libs/components/text/label';
import { Text } from 'libs/components/text/text';
import { localise } from 'libs/localisation/localise';
import styled from 'libs/varn-styled-components';
import { observer } from 'mobx-react-lite';
import { Fragment } from 'react';
import type { ProtocolVariables } from '../protocol-variables';
import type { WaveformParameter } from '../waveform-parameter';
import { ParameterSettingsButton } from './parameter-settings';
import { StimulatorWaveformInput } from './waveform-input';

export const kWaveformParameterLabelWidth = 100;
export const kWaveformParameterInputWidth = 60;
/** Its number may be endless. */
export const kRepeatParam = 'commonRepeats';

interface StimulatorWaveformParametersProps {
  waveformParameters: readonly WaveformParameter[] | undefined;
  waveformName: string;
  protocolVariables: ProtocolVariables;
  className?: string;
}

/** Rows are built anew for another waveform: what was typed for one must not stay for the other. */
export const StimulatorWaveformParameters = observer(function StimulatorWaveformParameters({
  waveformParameters = [],
  waveformName,
  protocolVariables,
  className,
}: StimulatorWaveformParametersProps) {
  return (
    <Grid className={className}>
      {waveformParameters
        .filter(({ controlledByCode }) => !controlledByCode)
        .map(parameter => (
          <Fragment key={`waveform-${waveformName}- input-${parameter.name}`}>
            <ParameterCells parameter={parameter} protocolVariables={protocolVariables} />
          </Fragment>
        ))}
    </Grid>
  );
});

const ParameterCells = observer(function ParameterCells({
  parameter,
  protocolVariables,
}: {
  parameter: WaveformParameter;
  protocolVariables: ProtocolVariables;
}) {
  const { name, description = name, displayPrefixedUnit, linkedVariableName } = parameter;
  const id = `StimulatorWaveformParameters-ParameterInput-${name}`;
  // The variable's value is the one that counts: what is typed here would have no effect.
  const linked =
    linkedVariableName === undefined
      ? undefined
      : localise('waveform-parameters.linked', 'Follows the variable ${0}', linkedVariableName);
  return (
    <>
      <UILabel htmlFor={id} intent="dim" relativeSize={-1} title={description} rightIndent={1}>
        {description}
      </UILabel>
      <InputCell title={linked}>
        <StimulatorWaveformInput
          id={id}
          waveformParameter={parameter}
          infinityButton={name === kRepeatParam}
          disabled={linked !== undefined}
        />
      </InputCell>
      <Text intent="muted" relativeSize={-1} title={displayPrefixedUnit}>
        {displayPrefixedUnit}
      </Text>
      <ParameterSettingsButton waveformParameter={parameter} protocolVariables={protocolVariables} />
      <ToggleHiddenButton
        id={`${name}-toggle-hidden-button`}
        name={description}
        isHidden={parameter.hiddenOnStimControlPanel}
        onClick={() => parameter.toggleParameterHidden()}
      />
    </>
  );
});

interface ToggleHiddenButtonProps {
  id?: string;
  name: string;
  isHidden: boolean;
  onClick(): void;
}

/** Whether the sampling control window shows a parameter or variable. */
export function ToggleHiddenButton({ id, name, isHidden, onClick }: ToggleHiddenButtonProps) {
  const title = isHidden
    ? localise('toggle-hidden-button.show', 'Show "${0}" in the sampling control window', name)
    : localise('toggle-hidden-button.hide', 'Hide "${0}" in the sampling control window', name);
  return (
    <InlineICONButton
      id={id}
      icon="vki-sampling-control"
      size="small"
      title={title}
      aria-label={title}
      isToggledOn={!isHidden}
      onClick={onClick}
    />
  );
}

const Grid = styled.div`
  display: grid;
  grid-template-columns: minmax(${kWaveformParameterLabelWidth}px, auto) ${kWaveformParameterInputWidth + 24}px 31px auto auto;
  align-content: start;
  justify-content: start;
  align-items: center;
  row-gap: 10px;
  column-gap: 4px;
  min-height: 0;
  overflow: hidden auto;
  ${({ theme }) => theme.getNarrowThemedScrollbarCss()}

  @container (max-width: 340px) {
    grid-template-columns: auto ${kWaveformParameterInputWidth + 24}px 25px auto auto;
    column-gap: 2px;
  }
`;

export const InputCell = styled.div`
  border: 1px solid ${({ theme }) => theme.uiColor(2)};
  border-radius: 3px;
  background: ${({ theme }) => theme.inputBackgroundColor};
`;
