/*
 * Turns the signals of a dataset into the model of a list with two columns, recorded and
 * calculated. The list works with local ids, and a click is turned back into a signal before the
 * caller hears of it.
 */
import type { Dataset } from 'libs/chart-dataset/dataset';
import type { Signal } from 'libs/chart-dataset/signal';
import type { FlatListModel, MultiColumnListModel } from 'libs/components/list/components/list-models';
import { localise } from 'libs/localisation/localise';

const kRecordedColumn = localise('signal-picker.recorded', 'Recorded:');
const kCalculatedColumn = localise('signal-picker.calculated', 'Calculated:');

/** The signals of a dataset but for those excluded, in a column for each kind, also while there are none. */
export function availableSignalsList(
  { signals }: Dataset,
  excluded: readonly Signal[],
  onSelected: (signal: Signal) => void,
): MultiColumnListModel {
  const { recorded, calculated } = signals;
  // Both kinds together, the excluded ones too, so that a name is unique across the columns
  // whatever is left out.
  const named = [...recorded, ...calculated];
  const makeList = (ofColumn: readonly Signal[]): FlatListModel => ({
    items: ofColumn
      .filter(signal => !excluded.includes(signal))
      .map(signal => ({
        id: signal.id.localId,
        name: signal.getUniqueDisplayName(named),
        selected: false,
        swatchColor: signal.color,
      })),
    options: { type: 'basic-with-select', showTooltip: true },
    onItemClicked({ id }) {
      // Looked up at the click: a signal that is no longer found selects nothing.
      const signal = signals.findByLocalId(id);
      if (signal) onSelected(signal);
    },
  });
  return {
    columns: [
      { title: kRecordedColumn, list: makeList(recorded) },
      { title: kCalculatedColumn, list: makeList(calculated) },
    ],
  };
}
