/** Puts the rates that a device offers into columns, the fastest rate of each first. */
import type { MultiColumnListModel } from './list/components/list-models';
import { floatEqual, samplesPerSecDisplayValue } from './sampling-rate';

/**
 * Each bound belongs to the faster column that it opens: 1 is medium and 10,000 is fast.
 */
const kSlowestMediumRate = 1;
const kSlowestFastRate = 10_000;

/** Columns without rates are left out. */
export function makeRatesModel(
  rateOptions: readonly number[],
  currentRate: number | undefined,
  itemSelectedCallback: (rate: number) => void,
): MultiColumnListModel {
  // The filter yields a new array, so the sort leaves the caller's rateOptions in their order.
  // With 0.5, 1, 400 and 10,000, the medium column lists 400 and then 1.
  const column = (title: string, from: number, below: number) => ({
    title,
    list: {
      options: { type: 'basic-with-select' } as const,
      items: rateOptions
        .filter(rate => rate >= from && rate < below)
        .sort((a, b) => b - a)
        .map(rate => ({
          id: String(rate),
          name: samplesPerSecDisplayValue(rate),
          selected: currentRate !== undefined && floatEqual(rate, currentRate),
        })),
      // The id is the rate written by String, which Number turns back into exactly the same value.
      onItemClicked: ({ id }: { id: string }) => itemSelectedCallback(Number(id)),
    },
  });
  return {
    columns: [
      column('Slow:', 0, kSlowestMediumRate),
      column('Medium:', kSlowestMediumRate, kSlowestFastRate),
      column('Fast:', kSlowestFastRate, Number.POSITIVE_INFINITY),
    ].filter(({ list }) => list.items.length > 0),
  };
}
