import { localise } from 'libs/localisation/localise';
import { getSelectionPlace } from 'libs/varn-channels/selections/selection-place';
import type { Recording } from 'libs/varn-recordings/recording';
import type { Selection } from 'libs/varn-selection/selection';
import { kSelectionPropertiesId } from 'libs/varn-selection/selection-interfaces';
import { tellThatNothingHappened } from 'libs/varn-state/light-notification-store';
import { kActiveChartViewPropertiesId } from 'libs/varn-state/ui-store';
import { getUIStore } from 'libs/varn-state/ui-store-access';
import type { ChartViewImpl } from './chart-view-impl';
import { kChartViewId } from './models/chart-view-interfaces';

/** Of the sidebar, while nothing but time is selected. */
const kPropertiesOfChart: readonly (string | undefined)[] = [
  undefined,
  kActiveChartViewPropertiesId,
  kSelectionPropertiesId,
];

/**
 * For a key or menu item that names no data: they are those of the chart's selection, if that is what the user has selected last
 * and sees. The chart keeps it while he goes on to an annotation, a region or the table.
 */
export function deleteDataInUse({ recording, main }: Pick<ChartViewImpl, 'recording' | 'main'>): void {
  const { selection } = main;
  if (!recording) return;
  if (isSomethingElseSelected()) {
    tellNothingDeleted(
      localise(
        'chart.delete.something-else',
        'This command deletes data that are selected in the chart. Something else was selected since.',
      ),
    );
  } else if (!selection) tellNothingDeleted(kNothingSelected);
  else if (!getSelectionPlace(main)) {
    tellNothingDeleted(
      localise('chart.delete.out-of-sight', 'The selected data are out of sight. Scroll to them, or select others.'),
    );
  } else deleteSelectedData(recording, selection);
}

/** Asks first. */
export function deleteSelectedData(recording: Pick<Recording, 'uaDeleteSelection'>, selection: Selection): void {
  if (selection.isSinglePoint) tellNothingDeleted(kNothingSelected);
  else void recording.uaDeleteSelection(selection);
}

function isSomethingElseSelected(): boolean {
  const { lastActiveView = kChartViewId, idOfActiveProperties } = getUIStore() ?? {};
  return lastActiveView !== kChartViewId || !kPropertiesOfChart.includes(idOfActiveProperties);
}

const kNothingSelected = localise(
  'chart.delete.nothing-selected',
  'Drag over data in the chart first, to select them.',
);

const tellNothingDeleted = (reason: string): void =>
  tellThatNothingHappened('chart/NOTHING_DELETED', localise('chart.delete.nothing', 'Nothing was deleted'), reason);
