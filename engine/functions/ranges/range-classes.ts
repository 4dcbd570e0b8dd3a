import { perTime, timesTime } from '../units';
import { meanOf, periodChange, periodDeviation, type RangeCycles } from './cycle-statistics';
import { median } from './median';
import { type RangePart, type RangeSamples, secondsOf } from './range-samples';
import {
  change,
  deviation,
  firstValue,
  integral,
  largest,
  lastValue,
  mean,
  peakToPeak,
  placeOfExtreme,
  rootMeanSquare,
  slope,
  smallest,
} from './statistics';

/** Everything a range calculation may look at. */
export interface RangeView {
  /** Of each block that the range touches, in order. */
  parts: readonly RangePart[];
  samples: RangeSamples;
  cycles(): RangeCycles;
  /** Texts of the comments in the range, in order. */
  comments: readonly string[];
}

/** One thing that can be worked out for a range. Projects hold the names: never change one. */
export interface RangeClass {
  className: string;
  /** The heading under which lists have it. */
  groupName: string;
  description: string;
  /** What it is worked out from. Cycles are looked for in whole blocks, and found as the signal's settings say. */
  source: 'samples' | 'cycles' | 'comments';
  /** From that of the signal, unprefixed. */
  unit: (signalUnit: string) => string;
  /** What the unit text needs from the signal: without it, blocks in different units make no difference. */
  isInSignalUnit: boolean;
  /** The value at the delta reference is subtracted. */
  isRelative: boolean;
  /** Makes no sense over several blocks. */
  needsOneBlock: boolean;
  /** Needs few samples of a long range, if any: the rest follows from what is kept beside them. */
  isQuick: boolean;
  /** undefined: there is nothing to work it out from. */
  calculate: (view: RangeView) => number | string | undefined;
}

type Marks = Partial<Pick<RangeClass, 'isRelative' | 'needsOneBlock' | 'isQuick' | 'source'>>;
const relative: Marks = { isRelative: true };
const oneBlock: Marks = { needsOneBlock: true };
const quick: Marks = { isQuick: true };
const ofComments: Marks = { ...quick, source: 'comments' };

/** In the order of lists. */
export const kRangeClasses: readonly RangeClass[] = [
  ofValues('Mean', 'Average value.', mean, { ...relative, ...quick }),
  ofValues('Median', 'Middle value.', median, relative),
  ofValues('Maximum', 'Highest value.', largest, { ...relative, ...quick }),
  ofValues('Minimum', 'Lowest value.', smallest, { ...relative, ...quick }),
  ofValues('Peak to Peak', 'Highest minus lowest value.', peakToPeak, quick),
  ofValues('Standard Deviation', 'Spread of the values around their average.', deviation, quick),
  ofValues('RMS', 'Root mean square: strength of the signal.', rootMeanSquare, quick),
  { ...ofValues('Slope', 'Average rate of change.', slope, oneBlock), unit: perTime },
  {
    ...ofValues(
      'Integral',
      'Area between the signal and zero.',
      samples => {
        const area = integral(samples);
        return area === undefined ? undefined : area * timesTime(samples.parts[0].signal.unit).factor;
      },
      oneBlock,
    ),
    unit: signalUnit => timesTime(signalUnit).unit,
  },
  ofValues('Start Value', 'First value.', firstValue, relative),
  ofValues('End Value', 'Last value.', lastValue, relative),
  ofValues('Change', 'Last minus first value.', change),

  ofTimes(
    'Region Duration',
    'Length of the range.',
    ({ parts }) => (parts.length === 0 ? undefined : parts.reduce((sum, { left, right }) => sum + right - left, 0)),
    quick,
  ),
  ofTimes('Start Time', 'Time from the start of the block.', ({ parts }) => parts[0]?.left, quick),
  ofTimes('Time of Maximum', 'When the highest value occurs.', view => timeOfExtreme(view, 1), oneBlock),
  ofTimes('Time of Minimum', 'When the lowest value occurs.', view => timeOfExtreme(view, -1), oneBlock),

  ofCycles('Cycle Rate', 'BPM', 'Average number of cycles per minute.', cycles => 60 / period(cycles)),
  ofCycles('Cycle Frequency', 'Hz', 'Average number of cycles per second.', cycles => 1 / period(cycles)),
  ofCycles('Cycle Period', 's', 'Average length of a cycle.', period),
  ofCycleValues('Cycle Maximum', 'Average highest value, such as systolic pressure.', ({ max }) => max, relative),
  ofCycleValues('Cycle Minimum', 'Average lowest value, such as diastolic pressure.', ({ min }) => min, relative),
  ofCycleValues('Cycle Mean', "Average of the cycles' averages.", cycle => cycle.mean, relative),
  ofCycleValues('Cycle Height', 'Average height of a cycle.', ({ min, max }) => max - min),
  ofCycles('Cycle Count', '', 'Number of peaks or threshold crossings.', ({ events }) => events),
  ofCycles(
    'Cycle Period SD',
    's',
    'Variation of the cycle length. Divided by the number of cycles, not by one less.',
    periodDeviation,
  ),
  ofCycles('Cycle Period RMSSD', 's', 'Beat-to-beat variation of the cycle length.', periodChange),

  other(
    'Comments',
    'Full Comment Text',
    '',
    'Comments in the range.',
    ({ comments }) => comments.filter(text => text !== '').join('; '),
    ofComments,
  ),
  other('Comments', 'Comment Count', '', 'Number of comments in the range.', view => view.comments.length, ofComments),
];

function ofValues(
  className: string,
  description: string,
  calculate: (samples: RangeSamples) => number | undefined,
  marks: Marks = {},
): RangeClass {
  return {
    className,
    groupName: 'Statistics',
    description,
    source: 'samples',
    unit: signalUnit => signalUnit,
    isInSignalUnit: true,
    isRelative: false,
    needsOneBlock: false,
    isQuick: false,
    ...marks,
    calculate: ({ samples }) => calculate(samples),
  };
}

function other(
  groupName: string,
  className: string,
  unit: string,
  description: string,
  calculate: RangeClass['calculate'],
  marks: Marks = {},
): RangeClass {
  return {
    className,
    groupName,
    description,
    source: 'samples',
    unit: () => unit,
    isInSignalUnit: false,
    isRelative: false,
    needsOneBlock: false,
    isQuick: false,
    ...marks,
    calculate,
  };
}

/** In whole nanoseconds: what lies behind them has come of subtracting, and files show all digits. */
function ofTimes(
  className: string,
  description: string,
  calculate: (view: RangeView) => number | undefined,
  marks: Marks,
): RangeClass {
  const calculateOf = (view: RangeView) => {
    const seconds = calculate(view);
    return seconds === undefined ? undefined : Math.round(seconds * 1e9) / 1e9;
  };
  return other('Time', className, 's', description, calculateOf, marks);
}

function ofCycles(
  className: string,
  unit: string,
  description: string,
  calculate: (cycles: RangeCycles) => number | undefined,
): RangeClass {
  const calculateOf = (view: RangeView) => {
    const value = calculate(view.cycles());
    return Number.isNaN(value) ? undefined : value;
  };
  return other('Cyclic Measurements', className, unit, description, calculateOf, { source: 'cycles' });
}

function ofCycleValues(
  className: string,
  description: string,
  value: (cycle: RangeCycles['cycles'][number]) => number,
  marks: Marks = {},
): RangeClass {
  return {
    ...ofValues(className, description, () => undefined, marks),
    groupName: 'Cyclic Measurements',
    source: 'cycles',
    calculate: view => meanOf(view.cycles().cycles, value),
  };
}

function period({ cycles }: RangeCycles): number {
  return meanOf(cycles, cycle => cycle.seconds) ?? Number.NaN;
}

/** The sample before a range has a value for it, but no time in it. */
function timeOfExtreme({ samples }: RangeView, sign: 1 | -1): number | undefined {
  if (samples.isBetween) return undefined;
  const place = placeOfExtreme(samples, sign);
  const [part] = samples.parts;
  return place === undefined ? undefined : secondsOf(part.signal, place) - part.left;
}
