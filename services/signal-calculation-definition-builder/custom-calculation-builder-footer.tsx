import { ConfirmCancel } from 'libs/components/forms/confirm-cancel';
import { Glyph } from 'libs/components/glyph';
import { ModalFooterBar } from 'libs/components/modal-layout';
import { StandardButton } from 'libs/components/standard-buttons';
import { StyledText } from 'libs/components/text/styled-text';
import { localise } from 'libs/localisation/localise';
import styled from 'libs/varn-styled-components';
import { observer } from 'mobx-react-lite';
import { kBuilderExtension, kDataViewExtension } from './builder-interfaces';
import type { CalculationDefinitionBuilderModel } from './calculation-definition-builder-model';
import type {
  CustomCalculationBuilderViewModel,
  CustomCalculationViewModel,
} from './custom-calculation-builder-view-model';
import { ExportCalcPopup, SaveCalcPopup } from './save-export-popups';

/** What is wrong with the calculation, or what follows from a change of it. */
export function getError(
  hasNoOutputs: boolean,
  numberOfDependentSignals: number,
  hasDisconnectedOutputs: boolean,
): string | undefined {
  if (hasNoOutputs) {
    return localise(
      'custom-calculation-builder.error.no-outputs',
      'The calculation is invalid as it needs at least one output',
    );
  }
  if (hasDisconnectedOutputs) {
    return localise(
      'custom-calculation-builder.error.disconnected-outputs',
      'The calculation is invalid as it has disconnected outputs',
    );
  }
  if (numberOfDependentSignals === 0) return undefined;
  return localise(
    'custom-calculation-builder.warning.has-dependent-signals',
    'This calculation produces ${0} ${1} used by other calculations. Modifying it may have upstream effects.',
    numberOfDependentSignals,
    numberOfDependentSignals > 1 ? 'signals' : 'signal',
  );
}

export const CustomCalculationBuilderFooter = observer(function CustomCalculationBuilderFooter({
  model,
}: {
  model: CustomCalculationBuilderViewModel;
}) {
  const builder = model.accessExtension<CalculationDefinitionBuilderModel>(kBuilderExtension);
  const dataView = model.accessExtension<CustomCalculationViewModel>(kDataViewExtension);
  const { graph } = builder.definition;
  const hasNoOutputs = graph.numConnectedOutputNodes === 0;
  const hasDisconnectedOutputs = graph.numDisconnectedOutputNodes > 0;
  const hasErrors = graph.containsErrors || hasNoOutputs || hasDisconnectedOutputs;
  const message = getError(hasNoOutputs, dataView.numberOfSourceDependentSignals, hasDisconnectedOutputs);
  const blocked = { disabled: hasErrors, disabledReason: 'the calculation has errors' };
  return (
    <ModalFooterBar>
      {message && (
        <Message role="status">
          <Glyph iconId="vki-warning" />
          <StyledText styleName="WarningTitle">{message}</StyledText>
        </Message>
      )}
      <Space />
      <Anchor>
        <StandardButton
          text="Export calculation..."
          title="Export this custom calculation"
          {...blocked}
          onClick={builder.exportCalcPopup.open}
        />
        <ExportCalcPopup model={builder.exportCalcPopup} />
      </Anchor>
      <Anchor>
        <StandardButton
          text="Save a copy to function library..."
          title="save custom function to the function library"
          {...blocked}
          onClick={builder.saveCalcPopup.open}
        />
        <SaveCalcPopup model={builder.saveCalcPopup} />
      </Anchor>
      <ConfirmCancel
        confirmLabel={dataView.customConfirmButtonText || 'Update Calculation'}
        confirm={() => model.apply()}
        cancel={() => model.cancel()}
        disableConfirm={hasErrors}
      />
    </ModalFooterBar>
  );
});

const Message = styled.div`
  display: flex;
  align-items: center;
  gap: 6px;
  min-width: 0;
  color: ${({ theme }) => theme.otherColor('warning')};
`;

const Space = styled.span`
  flex: 1;
`;

/** Popups open at what they stand in. */
const Anchor = styled.span`
  position: relative;
  flex: none;
`;
