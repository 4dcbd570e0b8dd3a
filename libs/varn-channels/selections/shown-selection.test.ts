/*
 * Checks which channels shownPartOf leaves of a selection when only some lanes are shown, down to
 * undefined when none of the selected channels has a lane.
 */
import { makeTickPosition } from 'libs/chart-dataset/types';
import { Selection } from 'libs/varn-selection/selection';
import { expect, it } from 'vitest';
import { shownPartOf } from './shown-selection';

const lane = (id: string) => ({ id, signalIds: [] });
const [ecg, pulse, flow] = [lane('ecg'), lane('pulse'), lane('flow')];
const all = [ecg, pulse, flow];
const channels = { all, get: (id: string) => all.find(one => one.id === id) };

it.each([
  ['all channels', 'ALL', all, 'ecg pulse flow'],
  ['all channels while a part is shown', 'ALL', [ecg, pulse], 'ecg pulse'],
  ['channels of which one is hidden', [pulse, flow], [ecg, pulse], 'pulse'],
  ['a hidden channel', [flow], [ecg, pulse], undefined],
] as const)('of %s those count that are shown', (_, selected, shown, expected) => {
  const selection = new Selection(undefined, channels, makeTickPosition(0, 5), makeTickPosition(0, 9), selected);
  const found = shownPartOf(
    selection,
    shown.map(descriptor => ({ descriptor })),
  );
  expect(found?.channelsInSelection.map(({ id }) => id).join(' ')).toBe(expected);
  // The first row alone shows all three lanes. 'ALL' over two lanes must come back as a list of
  // two and no longer count as all channels; no selection counts as false too.
  expect(found?.isAllChannels ?? false).toBe(shown.length === all.length);
});
