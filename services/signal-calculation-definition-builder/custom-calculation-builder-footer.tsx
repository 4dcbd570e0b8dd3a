import { ConfirmCancel } from 'libs/components/forms/confirm-cancel';
import { Glyph } from 'libs/components/glyph';
import { ModalFooterBar } from 'libs/components/modal-layout';
import { StandardButton } from 'libs/components/standard-buttons';
import { StyledText } from 'libs/components/text/styled-text';
import { localise } from 'libs/localisation/localise';
import styled from 'libs/varn-styled-components';
import { observer } from 'mobx-react-lite';
import { kBuilderExtension, kDataViewExtension } from './builder-interfaces';
import type { CustomCalculationBuilderViewModel } from './custom-calculation-builder-view-model';
import { ExportCalcPopup, SaveCalcPopup } from './save-export-popups';

const describeDependents = (count: number): string | undefined =>
  count === 0
    ? undefined
    : localise(
        'custom-calculation-builder.warning.has-dependent-signals',
        'This calculation produces ${0} ${1} used by other calculations. Modifying it may have upstream effects.',
        count,
        count > 1 ? 'signals' : 'signal',
      );

export const CustomCalculationBuilderFooter = observer(function CustomCalculationBuilderFooter({
  model,
}: {
  model: CustomCalculationBuilderViewModel;
}) {
  const builder = model.accessExtension(kBuilderExtension);
  const dataView = model.accessExtension(kDataViewExtension);
  const { graph, refusal } = builder.definition;
  const { problem } = dataView;
  const message = refusal ?? problem ?? describeDependents(dataView.numberOfSourceDependentSignals);
  const blocked = { disabled: graph.problem !== undefined, disabledReason: 'the calculation has errors' };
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
        disableConfirm={problem !== undefined}
        confirmDescription={problem}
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
