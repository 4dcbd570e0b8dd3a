import { UnitSysImpl } from 'engine/objects/units/unit';
import { UnitPrefix } from 'engine/protocol/enums';
import type { ChannelSetup } from 'engine/protocol/records';
import { expect, test } from 'vitest';
import { Channels } from './channels';

const input = (slot: number, defaultName: string, deviceInput: string, isInputNamed?: true): ChannelSetup => ({
  id: String(slot),
  defaultName,
  samplesPerTick: 1,
  fullScale: 50,
  baseUnit: 'V',
  basePrefix: UnitPrefix.kNoPrefix,
  settings: { samplesPerSec: 100, deviceSerial: 'TH-1', deviceInput, ...(isInputNamed && { isInputNamed }) },
});

test.each([
  ['names', ['Rectal', 'Skin'], ['Left', 'Skin', 'Rectal'], [2, 1, 0]],
  ['names that look like numbers', ['Input 0', 'Input 1', 'Input 2'], ['Input 0', 'Input 1', 'Input 2'], [0, 1, 2]],
  ['one name for both', ['Skin', 'Skin'], ['Skin', 'Skin'], [0, 1]],
])('inputs that former versions numbered get their signals and conversions back: %s', (_what, before, now, slots) => {
  const numbered = before.map((name, place) => input(place, name, `Input ${place + 1}`));
  const recordedAs = (id: string) => numbered.filter(one => one.id === id);
  const data = { slotsWithData: before.length, recordedAs, shownAs: recordedAs, isSource: () => false };
  const there = { willSample: true, isHardwareMissing: false };
  const channels = new Channels(before.length, data as never);
  channels.setInputs(numbered.map(setup => ({ ...setup, ...there })));
  for (const slot of before.keys()) {
    channels.setConversion(channels.slot(slot) as never, UnitSysImpl.ofBase('V', UnitPrefix.kMilli));
  }
  channels.setInputs([]);

  const named = now.map((name, place) => {
    const isSecond = now.indexOf(name) < place;
    return input(slots[place] ?? -1, name, isSecond ? `${name} (2)` : name, true);
  });
  expect(channels.placeInputs(named.map(setup => ({ setup, formerSlot: undefined })))).toEqual(slots);
  channels.setInputs(named.toSorted((a, b) => Number(a.id) - Number(b.id)).map(setup => ({ ...setup, ...there })));
  expect(channels.conversionsToCome().size).toBe(before.length);
});

test.each([
  ['whose serial number begins that of another one', [['Bench 2'], ['Bench']]],
  ['after which another one recorded there', [['Third'], ['Bench', 'Second']]],
])('a unit that former versions numbered gets its own signal back: one %s', (_what, serials) => {
  const of = (deviceSerial: string, setup: ChannelSetup) => ({
    ...setup,
    settings: { ...setup.settings, deviceSerial },
  });
  const numbered = serials.map((ofSlot, slot) => ofSlot.map(serial => of(serial, input(slot, 'Angle', 'Input 1'))));
  const recordedAs = (id: string) => numbered[Number(id)] ?? [];
  const data = { slotsWithData: 2, recordedAs, shownAs: recordedAs, isSource: () => false };
  const channels = new Channels(2, data as never);
  const last = numbered.map(ofSlot => ofSlot.at(-1) as ChannelSetup);
  channels.setInputs(last.map(setup => ({ ...setup, willSample: true, isHardwareMissing: false })));
  channels.setInputs([]);

  const setup = of('Bench', input(-1, 'Angle', 'Angle', true));
  expect(channels.placeInputs([{ setup, formerSlot: undefined }])).toEqual([1]);
});
