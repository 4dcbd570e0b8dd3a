import type { Dataset } from 'libs/chart-dataset/dataset';
import { SavedCalcConflictModal } from 'libs/signal-calculation/components/saved-calc-conflict-modal';
import { getSignalCalculations } from 'libs/signal-calculation/signal-calculations-access';
import { getChartView } from 'libs/varn-channels/chart-view-access';
import { getAppModalAccess } from 'libs/varn-state/app-modal-access';

/**
 * For a recording that came into the project: signals made by saved calculations that the project has in another version leave
 * the chart, and the user is told, after the outcome of what added the recording. They stay in it.
 */
export function manageSavedCalculationConflicts(recording: { readonly dataset: Dataset }): void {
  const { conflictingSignals, conflictingSavedCalcs } = getSignalCalculations(
    recording.dataset,
  ).getSavedCalcConflicts();
  if (conflictingSignals.length === 0) return;
  const channels = getChartView(recording)?.channelDescriptors;
  for (const { id } of conflictingSignals) channels?.removeAllOccurencesOfSignal(id);
  const model = { create: () => {}, conflictingSignals, savedCalcs: conflictingSavedCalcs.map(({ name }) => name) };
  getAppModalAccess().setNextModal(model, SavedCalcConflictModal, { blockMouseEvents: true, isModal: true });
}
