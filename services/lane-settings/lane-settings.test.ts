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
  expect(type('max', '')).toEqual(['', '-5', 'max']);
  expect(type('max', '-6')).toEqual(['-6', '-5', 'max']);
  expect(type('min', 'x')).toEqual(['-6', 'x', 'min']);
  expect(setRange).not.toHaveBeenCalled();
  expect(type('min', '-7,5')).toEqual(['-6', '-7,5', undefined]);
  expect(setRange.mock.calls).toEqual([[{ max: -6, min: -7.5 }]]);
  model.autoscale();
  expect(model.maxString).toBe('5');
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
  expect([...groupSections(sections)]).toEqual([
    ['signals', [d, a]],
    [undefined, [c]],
    ['channel', [b]],
  ]);
});
