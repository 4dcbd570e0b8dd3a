/** Which variables and parameters of a protocol its tile shows. */
import { UILabel } from 'libs/components/text/label';
import { Text } from 'libs/components/text/text';
import { UISwitch } from 'libs/components/ui-switch';
import { localise } from 'libs/localisation/localise';
import styled from 'libs/varn-styled-components';
import { observer } from 'mobx-react-lite';
import type { ReactNode } from 'react';
import type { ProtocolVariable } from '../../protocol-variables';
import type { StimulatorProtocol } from '../../stimulator-protocol';
import type { WaveformParameter } from '../../waveform-parameter';
import { Line } from '../layout';
import { ParameterSettingsButton } from '../parameter-settings';

/**
 * Common root of the localisation keys for the titles and the heading of this editor. The stage
 * label below uses a key of its own.
 */
const kKey = 'stimulator.sampling-control.protocol-tile.edit';

/**
 * Only the two fields that the title needs, so a plain object will do as well as a full parameter.
 */
type Parameter = Pick<WaveformParameter, 'description' | 'hiddenOnStimControlPanel'>;
type Variable = Pick<ProtocolVariable, 'name' | 'hiddenOnStimControlPanel'>;

/**
 * The title tells what the next click does, not the present state: a hidden parameter gets 'Show
 * parameter', a shown one 'Hide parameter'. SwitchRow uses it as tooltip and as accessible name.
 */
export const getParameterTitleText = ({ description = '', hiddenOnStimControlPanel: isHidden }: Parameter): string =>
  isHidden
    ? localise(`${kKey}.parameter-switch.show-title`, 'Show parameter "${0}"', description)
    : localise(`${kKey}.parameter-switch.hidden-title`, 'Hide parameter "${0}"', description);

/**
 * Same rule as for parameters: the flag is true while the variable is hidden, so true leads to the
 * 'Show' text.
 */
export const getVariableTitleText = ({ name, hiddenOnStimControlPanel: isHidden }: Variable): string =>
  isHidden
    ? localise(`${kKey}.variable-switch.show-title`, 'Show variable "${0}"', name)
    : localise(`${kKey}.variable-switch.hidden-title`, 'Hide variable "${0}"', name);

/**
 * Each switch is on while its item is shown, the opposite of the stored flag. A variable is given
 * the negated flag, while a parameter flips its own. Parameters controlled by code get no row, as
 * in getHiddenAndVisibleParameters, and a stage without a settings array gives a section without
 * rows.
 */
export const ProtocolTileConfiguration = observer(function ProtocolTileConfiguration({
  protocol,
}: {
  protocol: StimulatorProtocol;
}) {
  const { activeStage, stages, variables, name } = protocol;
  // The active stage comes first and the others keep their order: with stages A, B, C and B active
  // the result is B, A, C. Stages are compared by name, so the filter keeps the active one from
  // appearing twice.
  const ordered = [activeStage, ...stages.filter(stage => stage.name !== activeStage.name)];
  // Decides two headings: the one above the variables, and the stage name when there is just one
  // stage. A single stage without variables needs no heading to set it apart.
  const hasVariables = variables.all.length > 0;
  return (
    <>
      {hasVariables && <Text weight="semibold">{localise(`${kKey}.variable-title.title`, 'Protocol Variables')}</Text>}
      {variables.all.map(variable => (
        <SwitchRow
          key={variable.id}
          id={`SC-window-switch-${name}-${variable.name}`}
          title={getVariableTitleText(variable)}
          text={variable.name}
          isOn={!variable.hiddenOnStimControlPanel}
          onClick={() => variable.setHiddenOnStimControlPanel(!variable.hiddenOnStimControlPanel)}
        />
      ))}
      {ordered.map(stage => (
        <Section key={stage.id} aria-label={localise('stage-tile.list.label', 'Stage: ${0}', stage.name)}>
          {(ordered.length > 1 || hasVariables) && (
            <Text weight="semibold" spaceBefore={10}>
              {stage.name}
            </Text>
          )}
          {[...(stage.activeWaveformSettingsArrayForDisplay ?? [])]
            .filter(({ controlledByCode }) => !controlledByCode)
            .map(parameter => (
              <SwitchRow
                key={parameter.name}
                id={`SC-window-switch-${name}-${stage.id}-${parameter.name}`}
                title={getParameterTitleText(parameter)}
                text={parameter.description ?? parameter.name}
                isOn={!parameter.hiddenOnStimControlPanel}
                onClick={() => parameter.toggleParameterHidden()}
              >
                <ParameterSettingsButton waveformParameter={parameter} protocolVariables={variables} />
              </SwitchRow>
            ))}
        </Section>
      ))}
    </>
  );
});

interface SwitchRowProps {
  /**
   * Ties the label to the switch, so it has to be unique in the window. Callers build it from the
   * protocol name and, for parameters, the stage id too, as two stages can have parameters of the
   * same name.
   */
  id: string;
  title: string;
  text: string;
  isOn: boolean;
  onClick(): void;
  /**
   * Stands after the label. Parameters put their settings button here; variables pass nothing.
   */
  children?: ReactNode;
}

const SwitchRow = ({ id, title, text, isOn, onClick, children }: SwitchRowProps) => (
  <Line>
    <UISwitch elementId={id} size="small" ariaIdentifier={title} title={title} isOn={isOn} onClick={onClick} />
    <UILabel htmlFor={id} title={title} flex={1}>
      {text}
    </UILabel>
    {children}
  </Line>
);

const Section = styled.section`
  display: flex;
  flex-direction: column;
  gap: 6px;
`;
