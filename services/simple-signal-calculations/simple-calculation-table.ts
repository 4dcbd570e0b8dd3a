/** The functions that are offered for a signal without any diagram. */

export interface SimpleCalculation {
  label: string;
  /** The name of the function. An entry without one is shown and cannot be chosen. */
  value: string;
}

export interface SimpleCalculationCategory {
  name: string;
  /** A category without any is a function itself. */
  calcs?: readonly (string | SimpleCalculation)[];
}

export const kSimpleCalculationCategories: readonly SimpleCalculationCategory[] = [
  {
    name: 'Smoothing',
    calcs: [
      { label: 'Smooth', value: 'SmoothSeconds' },
      { label: 'Smooth by method', value: 'Smoothing' },
    ],
  },
  {
    name: 'Filters',
    calcs: [
      { label: 'Low-pass filter', value: 'LowPass' },
      { label: 'High-pass filter', value: 'HighPass' },
      { label: 'Band-pass filter', value: 'BandPass' },
      { label: 'Notch filter', value: 'Notch' },
    ],
  },
  {
    name: 'Arithmetic',
    calcs: [
      { label: 'Scale', value: 'Scale' },
      { label: 'Rectify', value: 'Rectify' },
      { label: 'Clip', value: 'Clip' },
      { label: 'Math function', value: 'MathFunction' },
    ],
  },
  {
    name: 'Change over time',
    calcs: [
      { label: 'Derivative', value: 'Derivative' },
      { label: 'Integral', value: 'Integral' },
    ],
  },
  { name: 'Moving statistics', calcs: [{ label: 'Moving statistic', value: 'MovingStatistic' }] },
  {
    name: 'Cycles and events',
    calcs: [
      { label: 'Heart rate and other cycles', value: 'CyclicMeasurement' },
      { label: 'Event rate', value: 'EventRate' },
    ],
  },
  { name: 'Timing', calcs: [{ label: 'Shift in time', value: 'Shift' }] },
];

export const normalizeCalculation = (calc: string | SimpleCalculation): SimpleCalculation =>
  typeof calc === 'string' ? { label: calc, value: calc } : calc;

/** As the menu calls it; other functions have only their name. */
export const labelOfFunction = (name: string): string =>
  kSimpleCalculationCategories
    .flatMap(({ calcs = [] }) => calcs)
    .map(normalizeCalculation)
    .find(({ value }) => value === name)?.label ?? name;
