/*
 * Checks how typed scale ends reach the scale and how contributed sections are grouped. The scale
 * tests drive a real model over a partial scale whose transform is the identity, so the typed
 * numbers and the range can be compared directly. One scale merely records calls; the other keeps
 * its range, which makes going back visible.
 */
import { LinearScaling } from 'libs/chart-dataset/linear-scaling';
import { Some } from 'libs/utility/maybe';
import type { ChannelScale } from 'libs/varn-channels/channel-scale';
import { partialImpl } from 'libs/varn-testing/partial-impl';
import { expect, test, vi } from 'vitest';
import { ScalePropertiesModel } from './scale-settings';
import { groupSections } from './sections-from-services';

test('the scale follows what is typed as soon as its ends make sense', () => {
  const setRange = vi.fn();
  const scale = partialImpl<ChannelScale>({
    transform: new LinearScaling(1, 0),
    getUnitName: () => 'mV',
    getDefaultRange: () => Some({ max: 5, min: -5, scaleToUnits: 1 }),
    setRange,
    autoscale: vi.fn(),
  });
  const model = new ScalePropertiesModel(scale);
  expect([model.maxString, model.minString, model.invalidInputType]).toEqual(['5', '-5', undefined]);
  const type = (end: 'max' | 'min', text: string) => {
    model.setRange(end, text);
    return [model.maxString, model.minString, model.invalidInputType];
  };
  // An empty text counts as typed, so the old 5 does not come back into the field.
  expect(type('max', '')).toEqual(['', '-5', 'max']);
  expect(type('max', '-6')).toEqual(['-6', '-5', 'max']);
  expect(type('min', 'x')).toEqual(['-6', 'x', 'min']);
  expect(type('min', '-9 V')).toEqual(['-6', '-9 V', 'min']);
  // This number lies below -6 and would pass the order check, so it is the reading of it that
  // refuses it.
  expect(type('min', '-1e30')).toEqual(['-6', '-1e30', 'min']);
  expect(setRange).not.toHaveBeenCalled();
  // A comma is read as the decimal sign, and -6 lies above -7.5, so the scale is set for the first
  // time.
  expect(type('min', '-7,5')).toEqual(['-6', '-7,5', undefined]);
  expect(setRange.mock.calls).toEqual([[{ max: -6, min: -7.5 }]]);
  model.autoscale();
  expect(model.maxString).toBe('5');
});

test('an entry that ends refused leaves the scale as it was before it', () => {
  let range = { max: 5, min: -5 };
  const scale = partialImpl<ChannelScale>({
    transform: new LinearScaling(1, 0),
    getUnitName: () => 'mV',
    getDefaultRange: () => Some({ ...range, scaleToUnits: 1 }),
    setRange: next => {
      range = next;
    },
  });
  const model = new ScalePropertiesModel(scale);
  // Each text is the whole content of the field after a keystroke; endEntry() then stands for
  // leaving the field.
  const type = (end: 'max' | 'min', ...texts: string[]) => {
    for (const text of texts) model.setRange(end, text);
    model.endEntry();
    return [range, model.invalidInputType];
  };
  // -2 lies above -5 and moves the scale; -20 does not, so the range returns to 5 and -5.
  expect(type('max', '-', '-2', '-20')).toEqual([{ max: 5, min: -5 }, 'max']);
  // The refused -20 is still in the other field, and becomes valid once the lower end reads -30.
  expect(type('min', '-3', '-30')).toEqual([{ max: -20, min: -30 }, undefined]);
  expect(type('max', '-2', '-25', '-250')).toEqual([{ max: -20, min: -30 }, expect.anything()]);
  range = { max: 8, min: -8 }; // as an undo
  expect([model.maxString, model.minString, model.invalidInputType]).toEqual(['8', '-8', undefined]);
});

test('sections stand in their categories, the highest priority first', () => {
  const component = () => null;
  const sections = [
    { component, category: 'signals', priority: 9 },
    { component, category: 'channel' },
    { component, priority: 5 },
    { component, category: 'signals', priority: 30 },
  ];
  const [a, b, c, d] = sections;
  // Sorted, the priorities are 30, 9, 5 and a missing one taken as 0; a category stands where its
  // first section falls.
  expect([...groupSections(sections)]).toEqual([
    ['signals', [d, a]],
    [undefined, [c]],
    ['channel', [b]],
  ]);
});
