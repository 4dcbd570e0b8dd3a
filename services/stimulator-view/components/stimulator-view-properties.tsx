import { StyledText } from 'libs/components/text/styled-text';
import { kStimulatorViewTitle } from 'libs/localisation/common-text-constants';
import { localise } from 'libs/localisation/localise';
import styled from 'libs/varn-styled-components';
import type { StimulatorProjectModel } from '../stimulator-project-model';

/** Ends with its panel, unlike the stimulators of the project. */
export class StimulatorViewPropertiesModel {
  constructor(readonly stimulator: StimulatorProjectModel) {}
}

/** All settings are in the view itself. */
export const StimulatorViewProperties = () => (
  <Place data-testid="stimulator-view-properties">
    <StyledText styleName="Paragraph" data-testid="stimulator-view-properties-text">
      {localise(
        'stimulator-view-properties.message',
        'Use the ${0} to configure the output of the Stimulator',
        kStimulatorViewTitle,
      )}
    </StyledText>
  </Place>
);

const Place = styled.div`
  padding: 8px 12px;
`;
