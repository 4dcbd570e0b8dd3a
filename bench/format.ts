/*
 * Times three kinds of label formatting on inputs made up beforehand, so that only the formatting
 * is on the clock. A dataset of three functions is enough for the time labels.
 */
import { SysTimeMode } from 'engine/protocol/enums/time';
import { formatNumbersForLabel, numberToNiceString, scaleNumbers } from 'libs/utility/format';
import { formatTimeForTickPos, type TimedDataset } from 'libs/utility/time';
import { type Figure, median } from './figure';

const kLabels = 1000;

const dataset: TimedDataset = {
  datasetSys: {
    secsPerTick: () => 0.001,
    QelPositionToSeconds: (_block, offset) => offset * 0.001,
    QelPositionToDate: () => '',
  },
};

/** A thousand labels of each kind: numbers of graph scales (ten to a scale), single values, and times of positions. */
export default async function measure(): Promise<Figure[]> {
  // A hundred scales of ten numbers, with powers of ten from -6 to 5. Scale 0 runs from
  // -0.00000125 to 0.000001, so very small and large steps are both formatted.
  const scales = Array.from({ length: kLabels / 10 }, (_, scale) =>
    Array.from({ length: 10 }, (_, tick) => (tick - 5) * 0.25 * 10 ** ((scale % 12) - 6)),
  );
  const values = Array.from({ length: kLabels }, (_, i) => Math.sin(i) * 10 ** ((i % 9) - 4));
  const positions = values.map((_, i) => ({ blockIndex: 0, offsetInBlock: i * 7919.3 }));

  const kinds = {
    'scale-labels': () => scales.map(numbers => formatNumbersForLabel(scaleNumbers(numbers).scaledNums)),
    'number-labels': () => values.map(value => numberToNiceString(value)),
    'time-labels': () => positions.map(at => formatTimeForTickPos(dataset, at, SysTimeMode.kTimeOfDay)),
  };
  return Object.entries(kinds).map(([name, work]) => {
    const times = Array.from({ length: 60 }, () => {
      const start = performance.now();
      work();
      return performance.now() - start;
    });
    // Sixty runs are timed, and the first ten are left out because the code is still being
    // compiled then.
    return { name, value: median(times.slice(10)), unit: 'ms', budget: 5 };
  });
}
