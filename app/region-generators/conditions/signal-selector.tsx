import { StyledRadioButton } from 'libs/components/forms/styled-radio-button';
import { Text } from 'libs/components/text/text';
import { localise } from 'libs/localisation/localise';
import styled from 'libs/varn-styled-components';

/** Stored texts: never change one. */
export const kSignalSelections = ['annotation signals', 'generator signals'] as const;
export type SignalSelection = (typeof kSignalSelections)[number];

const kLabels: Record<SignalSelection, string> = {
  'annotation signals': localise('region-generator.signals.annotation', 'Signals of the annotation'),
  'generator signals': localise('region-generator.signals.generator', 'Signals of the generator'),
};
const kTitles: Record<SignalSelection, string> = {
  'annotation signals': localise(
    'region-generator.signals.annotation.title',
    'Each region covers the signals that its annotation is on',
  ),
  'generator signals': localise(
    'region-generator.signals.generator.title',
    'Each region covers the signals that are selected above',
  ),
};

interface SignalSelectorProps {
  selection: SignalSelection;
  update: (selection: SignalSelection) => void;
}

/** Which signals the regions around annotations cover. */
export const SignalSelector = ({ selection, update }: SignalSelectorProps) => (
  <Choices role="radiogroup" aria-label={localise('region-generator.signals.heading', 'Regions cover')}>
    <Text intent="muted">{localise('region-generator.signals.heading', 'Regions cover')}</Text>
    {kSignalSelections.toReversed().map(option => (
      <Choice key={option} title={kTitles[option]}>
        <StyledRadioButton
          radioGroup="SignalSelector"
          id={`signal-selector-${option.replaceAll(/\s/g, '-')}`}
          checked={option === selection}
          onChange={() => update(option)}
        />
        {kLabels[option]}
      </Choice>
    ))}
  </Choices>
);

const Choices = styled.div`
  display: flex;
  flex-direction: column;
  gap: 8px;
`;

const Choice = styled.label`
  display: flex;
  align-items: center;
  gap: 8px;
  cursor: pointer;
`;
