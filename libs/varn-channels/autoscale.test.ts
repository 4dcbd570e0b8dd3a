/*
 * Checks the way from fetched data ranges to the scale of a lane, with no engine behind it.
 * Signals are built from units and default sizes, grouped and autoscaled, and both outcomes go
 * into the lane transforms. The result is then turned back into the range that is visible, so that
 * a case can state plain minimum and maximum values. Further tests cover lanes with nothing to
 * scale by, padding and the request for the ranges.
 */
import { BlockHeaderType } from 'libs/chart-dataset/block-header-type';
import { LinearScaling, type ValueRange } from 'libs/chart-dataset/linear-scaling';
import { SignalId } from 'libs/chart-dataset/signal-id';
import { makeTickPosition } from 'libs/chart-dataset/types';
import { maybe } from 'libs/utility/maybe';
import { partialImpl } from 'libs/varn-testing/partial-impl';
import { expect, it } from 'vitest';
import {
  autoscaleChannel,
  fetchAutoscaleRanges,
  kAutoscalePadFactor,
  padYRange,
  partitionSignalsIntoSubsetsSharingSameUnprefixedUnits,
  type ScaledSignal,
  toLaneTransforms,
} from './autoscale';

const kPrefixes: Record<string, number> = { V: 1, mV: 1e-3, mmHg: 1 };

/** Its unit and the size of its default range, which is symmetric, in each block; none where it has no data. */
const signal = (...blocks: ([unit: string, size: number] | undefined)[]): ScaledSignal =>
  partialImpl<ScaledSignal>({
    id: new SignalId('0'),
    // Millivolts report the unprefixed name V, which is what puts them into one group with volts.
    getUnit: (block: number) => {
      const unprefixedUnitName = blocks[block]?.[0].replace('mV', 'V');
      return maybe(unprefixedUnitName && { unprefixedUnitName, unprefixedBaseUnitName: unprefixedUnitName });
    },
    // In the signal's own unit: 5000 with mV gives -5000 to 5000 at a scale of 0.001, the same
    // span as 5 with V.
    getDefaultRange: (block: number) => {
      const [unit = '', size = 0] = blocks[block] ?? [];
      return maybe(size ? { min: -size, max: size, scaleToUnits: kPrefixes[unit] } : undefined);
    },
  });
const around = (size: number): ValueRange => ({ min: -size, max: size });

function autoscale(signals: ScaledSignal[], fetched: ValueRange[][], reference = signals[0]) {
  // There is one block for each list in fetched, and each is marked as a change of scale, so that
  // list i belongs to block i.
  const types = fetched.map(() => BlockHeaderType.ScaleChanged);
  const range = { left: makeTickPosition(0, 0), right: makeTickPosition(fetched.length - 1, 100) };
  const groups = partitionSignalsIntoSubsetsSharingSameUnprefixedUnits(signals, [...fetched.keys()]);
  const results = autoscaleChannel(signals, types, range, fetched).flatMap((result, index) => {
    const one = signals[index]!;
    const yRangeRel = result.unwrapOrUndefined();
    // A signal without a result is dropped here, so the lane transforms may get fewer entries than
    // there are signals, or none.
    return yRangeRel ? [{ signal: one, yRangeRel, siblings: groups.find(group => group.includes(one))! }] : [];
  });
  return toLaneTransforms(results, reference, 0);
}

/** What the lane shows of the signal's default range, without the margin. */
const shown = ({ transform: { factor, offset } }: { transform: LinearScaling }, of: ScaledSignal): ValueRange => {
  // The lane's factor carries the margin twice, once for the top and once for the bottom, so it is
  // divided by 1.05 squared. Rounding to nine digits removes floating-point noise before the exact
  // comparison.
  const { min, max } = new LinearScaling(factor / kAutoscalePadFactor ** 2, offset).scaleDefaultRange(
    of.getDefaultRange(0).unwrap(),
  );
  return { min: Number(min.toPrecision(9)), max: Number(max.toPrecision(9)) };
};

const volts = signal(['V', 10]);
const smallVolts = signal(['V', 5]);
const millivolts = signal(['mV', 5000]);
const pressure = signal(['mmHg', 200]);

// Results are in the unit of the reference: 2 V and 3000 mV together show 3000 mV. Across blocks
// it is the share of the default range that counts: 2 of 10 and 50 of 100 give one half, which is
// 5 in block 0. In the last case the second signal has no unit in block 1, so its 9 shrinks to
// nothing there and only its 2 to 3 in block 0 widens the lane.
it.each<[what: string, signals: ScaledSignal[], fetched: ValueRange[][], reference: ScaledSignal, shows: ValueRange]>([
  ['one signal', [volts], [[{ min: 1, max: 4 }]], volts, { min: 1, max: 4 }],
  ['all data, whichever signal gives the scale', [volts, smallVolts], [[around(8), around(4)]], smallVolts, around(8)],
  ['units with other prefixes', [volts, millivolts], [[around(2), around(3000)]], millivolts, around(3000)],
  ['only signals with data', [volts, smallVolts], [[around(Number.NaN), around(1)]], volts, around(1)],
  ['blocks with other scales', [signal(['V', 10], ['V', 100])], [[around(2)], [around(50)]], volts, around(5)],
  [
    'signals that lack a block',
    [signal(['V', 10], ['V', 10]), signal(['V', 10])],
    [
      [around(1), around(1)],
      [{ min: 2, max: 3 }, around(9)],
    ],
    volts,
    { min: -1, max: 3 },
  ],
])('fits a lane to %s', (_what, signals, fetched, reference, shows) => {
  // Cases that build their signals inline name volts only as a placeholder; the first signal of
  // the lane then gives the scale.
  const own = signals.includes(reference) ? reference : signals[0]!;
  expect(shown(autoscale(signals, fetched, own), own)).toEqual(shows);
});

it('fits each signal of a lane with mixed units by itself', () => {
  const { transform, signalTransforms } = autoscale([volts, pressure], [[around(5), { min: 0, max: 100 }]]);
  // The signals were fitted to the lane before its margin was added, so the margin has to come off
  // here too.
  const lane = new LinearScaling(transform.factor / kAutoscalePadFactor ** 2, transform.offset);
  // The signal's own transform comes first and the lane's second; together they must lead from the
  // default range to that signal's data.
  const ranges = signalTransforms.map(({ signal: one, transform: own }) =>
    lane.scaleDefaultRange(own.scaleDefaultRange(one.getDefaultRange(0).unwrap())),
  );
  expect(ranges.map(({ min, max }) => [Math.round(min), Math.round(max)])).toEqual([
    [-5, 5],
    [0, 100],
  ]);
});

it('never leaves a lane without a usable scale', () => {
  // Data of a single value has no span, which would make the factor 0; 0.0001 takes its place
  // before the margin is applied.
  expect(autoscale([volts], [[{ min: 1, max: 1 }]]).transform.factor).toBeCloseTo(1e-4 * kAutoscalePadFactor ** 2);
  expect(autoscale([signal(undefined)], [[around(1)]]).transform).toEqual(new LinearScaling(1, 0));
  expect(padYRange({ min: 2, max: 2, scaleToUnits: 1 })).toEqual({ min: 1.9999, max: 2.0001, scaleToUnits: 1 });
  // A span of 10 times 1.5 is 15, and the extra 5 is added at both ends.
  expect(padYRange({ min: 0, max: 10 }, 1.5)).toEqual({ min: -5, max: 15 });
});

it('asks for all signals at once, but for those that the engine does not know', async () => {
  const asked: unknown[][] = [];
  const getAutoscaledRangeImpl = async (id: SignalId, ...range: number[]) => {
    asked.push([id.zorbelId, ...range]);
    return around(1);
  };
  const tickRange = { left: makeTickPosition(1, 5), right: makeTickPosition(2) };
  // The second id has no engine id, so it must yield NaN without a call, and at its own place in
  // the list.
  const signalIds = [new SignalId('7'), new SignalId()];
  expect(await fetchAutoscaleRanges({ getAutoscaledRangeImpl }, { signalIds, tickRange })).toEqual([
    around(1),
    around(Number.NaN),
  ]);
  expect(asked).toEqual([['7', 1, 5, 2, Number.MAX_SAFE_INTEGER]]);
});
