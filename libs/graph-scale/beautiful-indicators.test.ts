import { expect, it } from 'vitest';
import {
  getIndicatorDeltaUnits,
  getMajorIndicatorLabelsAndPositions,
  getMinorIndicatorPositions,
  getScaleExponent,
  type ScaleType,
} from './beautiful-indicators';

/** Of one interval with that many units: a label is so small that the spacing decides alone. */
const spacingFor = (units: number, type: ScaleType) => {
  const { major, minor } = getIndicatorDeltaUnits(10, units / 10, 10, type, false);
  return `${major} / ${minor}`;
};
const marks = (size: number, high: number, low: number, room = 10) =>
  getMajorIndicatorLabelsAndPositions('vertical', size, high, low, Math.abs(high - low) / size, room)
    .map(({ label, position }) => `${label}@${Number(position.toFixed(6))}`)
    .join(' ');

it.each<[type: ScaleType, units: number, deltas: string]>([
  ['number', 0.0009, '0.001 / 0.0002'],
  ['number', 0.001, '0.002 / 0.0005'],
  ['number', 1, '2 / 0.5'],
  ['number', 1.5, '2 / 0.5'],
  ['number', 2, '5 / 1'],
  ['number', 7, '10 / 2'],
  ['number', 12, '20 / 5'],
  ['number', 100, '200 / 50'],
  ['number', 1000, '1000 / 200'],
  ['time', 9.99, '10 / 2'],
  ['time', 10, '15 / 5'],
  ['duration', 30, '60 / 15'],
  ['duration', 100, '300 / 30'],
  ['time', 3600, '18000 / 1800'],
])('%s marks for intervals of %d units: %s', (type, units, deltas) => {
  expect(spacingFor(units, type)).toBe(deltas);
});

it.each<[...Parameters<typeof marks>, expected: string]>([
  [200, 1, -1, 10, '1@0 0.5@50 0@100 -0.5@150 -1@200'],
  [200, 1, -1, 5, '1@0 0.8@20 0.6@40 0.4@60 0.2@80 0@100 -0.2@120 -0.4@140 -0.6@160 -0.8@180 -1@200'],
  [200, 1.23, -0.77, 10, '1@23 0.5@73 0@123 -0.5@173'],
  [30, 5, 0, 10, '0@30'],
  [30, 5, 0, 5, '5@0 0@30'],
  [100, 0.3, 0.1, 10, '0.2@50 0.1@100'],
  [100, 1, 1, 10, ''],
  [100, 0, 1, 10, ''],
  [0, 1, 0, 10, ''],
  [200, 1e-300, -1e-300, 10, '1e-300@0 5e-301@50 0@100 -5e-301@150 -1e-300@200'],
])('a scale of %d pixels from %d to %d with room %d has the marks %j', (size, high, low, room, expected) => {
  expect(marks(size, high, low, room)).toBe(expected);
});

it('a horizontal scale begins with its low end', () => {
  const labels = getMajorIndicatorLabelsAndPositions('horizontal', 200, 1, -1, 0.01);
  expect([labels[0], labels.at(-1)]).toEqual([
    { value: 1, label: '1', position: 200 },
    { value: -1, label: '-1', position: 0 },
  ]);
});

it('minor marks leave out the places of major ones, and give way to them where there is little room', () => {
  const between = [10, 20, 30, 40, 60, 70, 80, 90, 110, 120, 130, 140, 160, 170, 180, 190];
  expect(getMinorIndicatorPositions(200, 1, -1, 0.01, 10, false)).toEqual(between);
  expect(getIndicatorDeltaUnits(200, 0.01, 10, 'number')).toEqual({ major: 0.4, minor: 0 });
  expect(getMinorIndicatorPositions(200, 1, -1, 0.01)).toEqual([]);
});

it('names the power of ten that the numbers leave out', () => {
  expect([getScaleExponent(5e6, 0, 200), getScaleExponent(5, 0, 200)]).toEqual(['x e6', '']);
});

it('numbers of any range are round, evenly spaced and never overlap', () => {
  const faults: string[] = [];
  for (let exponent = -12; exponent <= 12; exponent++) {
    for (const mantissa of [1, 1.37, 2, 3.3, 4.99, 5, 7.1, 9.99]) {
      for (const shift of [-1, -0.5, -0.123, 0, 0.7, 20]) {
        for (const size of [21, 40, 77, 250, 1333]) {
          const range = mantissa * 10 ** exponent;
          const high = range * (1 + shift);
          const low = range * shift;
          const labels = getMajorIndicatorLabelsAndPositions('vertical', size, high, low, range / size);
          const distances = labels.slice(1).map(({ position }, index) => position - (labels[index]?.position ?? 0));
          const areApart = distances.every(distance => distance > 20 && Math.abs(distance - distances[0]!) < 1e-3);
          // Among the significant digits of a label stand no more than those of the range's place and of the step.
          const areRound = labels.every(({ label }) => Number(label).toExponential().split('e')[0]!.length <= 6);
          if (!areApart || !areRound) faults.push(`${size}: ${low} to ${high}: ${labels.map(l => l.label).join(' ')}`);
        }
      }
    }
  }
  expect(faults).toEqual([]);
});
