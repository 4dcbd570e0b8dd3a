/** The panels in which a signal gets a calculation, and in which that is changed or deleted. */
import type { Signal } from 'libs/chart-dataset/signal';
import { ConfirmCancel } from 'libs/components/forms/confirm-cancel';
import type { WarningMessage } from 'libs/components/indicators/warning-popup';
import { WarningPopupButton } from 'libs/components/warning-popup-button';
import { kCommonTxtCancel, kCommonTxtOK } from 'libs/localisation/common-text-constants';
import { localise } from 'libs/localisation/localise';
import styled from 'libs/varn-styled-components';
import { observer } from 'mobx-react-lite';
import type { ReactNode } from 'react';
import type { DeleteCalculationModel } from './delete-calculation-model';
import type { CalculationPanelViewModel } from './panel-view-models';
import { SimpleCalculationView, type SimpleCalculationViewOptions } from './simple-calculation-view';
import {
  kAddCalculation,
  kDataViewExtension,
  kDeleteCalculationExtension,
  kUpdateCalculation,
} from './simple-signal-calculations-interfaces';

/**
 * Shared by both panels, so that adding and editing offer the same editor. As a constant of the
 * module it is the same object on every render.
 */
const kViewOptions: SimpleCalculationViewOptions = {
  includeSelectCalcType: true,
  includeCustomizeButton: true,
  includeParameterDocumentation: true,
  graphDisplay: true,
  includePreview: true,
};

interface PanelProps {
  model: CalculationPanelViewModel;
}

/**
 * The frame of both panels: the editor above, a row of buttons below. It is an observer, so a
 * change of the editor's error can disable the confirm button and show the reason beside it.
 */
const CalculationPanel = observer(function CalculationPanel({
  model,
  confirmLabel,
  children,
}: PanelProps & { confirmLabel: string; children?: ReactNode }) {
  // The editor hangs on the model as an extension and must be there before the first render;
  // buildPanel() adds it. Confirm and cancel go to the model itself, since that owns the preview.
  const editor = model.accessExtension(kDataViewExtension);
  return (
    <Column>
      <SimpleCalculationView model={editor} options={kViewOptions} />
      <Buttons>
        {children}
        <Space />
        <ConfirmCancel
          confirmLabel={confirmLabel}
          confirm={() => model.apply()}
          cancel={() => model.cancel()}
          disableConfirm={editor.error !== undefined}
          confirmDescription={editor.error}
        />
      </Buttons>
    </Column>
  );
});

export const AddCalculationView = ({ model }: PanelProps) => (
  <CalculationPanel model={model} confirmLabel={kAddCalculation} />
);

/**
 * Needs a model with the delete extension, which makeEditCalculationViewModel() adds and its
 * counterpart for adding does not. A model made for adding therefore cannot be shown here.
 */
export const EditCalculationView = ({ model }: PanelProps) => (
  <CalculationPanel model={model} confirmLabel={kUpdateCalculation}>
    <DeleteCalculation model={model.accessExtension(kDeleteCalculationExtension)} cancelPanel={() => model.cancel()} />
  </CalculationPanel>
);

const kDelete = localise('simple-calculation.delete', 'Delete calculation');

/**
 * One popup with two uses. If other signals depend on this one it only informs: there is no delete
 * button, and OK closes it. Otherwise it asks, with Delete and Cancel.
 */
function DeleteCalculation({ model, cancelPanel }: { model: DeleteCalculationModel; cancelPanel: () => void }) {
  // describeDeletion() asks the same question in the same render, so buttons and text agree.
  const isNeeded = model.getDependentSignals().length > 0;
  return (
    <WarningPopupButton
      icon="vki-trash"
      buttonText={kDelete}
      title={kDelete}
      appearFrom="bottom"
      showArrow={false}
      messages={describeDeletion(model)}
      dismissText={isNeeded ? kCommonTxtOK : kCommonTxtCancel}
      confirmOptions={
        isNeeded
          ? undefined
          : [
              {
                text: kDelete,
                onConfirm: () => {
                  // The panel is given up first: its preview and unsaved edits belong to the
                  // calculation that is about to go. The delete model holds its own references, so
                  // it still works after that.
                  cancelPanel();
                  model.deleteCalculation();
                },
              },
            ]
      }
    />
  );
}

/**
 * Signals named ECG and Rate after the message 'Needed by:' give 'Needed by: ECG, Rate'.
 */
const listSignals = (message: string, signals: readonly Signal[]): string =>
  `${message} ${signals.map(({ displayName }) => displayName).join(', ')}`;

/**
 * Gives the text for either use of the popup. Dependent signals end it early, with their names and
 * what to do first; the outputs are then not looked at, because nothing can be deleted yet.
 */
export function describeDeletion(model: DeleteCalculationModel): WarningMessage[] {
  const dependent = model.getDependentSignals();
  const details = (text: string): WarningMessage => ({ message: { details: text } });
  if (dependent.length > 0) {
    return [
      details(
        listSignals(
          localise('simple-calculation.delete.needed', 'Other signals are calculated from this one:'),
          dependent,
        ),
      ),
      details(localise('simple-calculation.delete.needed.tip', 'Delete their calculations first.')),
    ];
  }
  // The outputs are listed only when there are at least two. For a single one the general warning
  // already says all, so one output gives one message and three outputs give two.
  const outputs = model.getOutputSignals();
  return [
    details(
      localise(
        'simple-calculation.delete.warning',
        'The calculated signal is removed from the recording. This can be undone.',
      ),
    ),
    ...(outputs.length > 1
      ? [
          details(
            listSignals(
              localise('simple-calculation.delete.outputs', 'The calculation gives several signals, which all go:'),
              outputs,
            ),
          ),
        ]
      : []),
  ];
}

const Column = styled.div`
  display: flex;
  flex: 1;
  flex-direction: column;
  gap: 12px;
  padding: 8px;
`;

const Buttons = styled.div`
  display: flex;
  flex: none;
  align-items: center;
`;

/**
 * Takes up the free width of the row, which keeps the delete button at the left edge and confirm
 * and cancel at the right. Without a delete button it still pushes those two to the right.
 */
const Space = styled.span`
  flex: 1;
`;
