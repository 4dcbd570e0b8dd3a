import { UnitSysImpl } from 'engine/objects/units/unit';
import { UnitPrefix } from 'engine/protocol/enums';
import type { ChannelSetup } from 'engine/protocol/records';
import { expect, test } from 'vitest';
import { Channels } from './channels';

test('an input that former versions numbered gets its signal back with its conversion, though it has a name now', () => {
  const input = (deviceInput: string, defaultName: string): ChannelSetup => ({
    id: '0',
    defaultName,
    samplesPerTick: 1,
    fullScale: 50,
    baseUnit: '°C',
    basePrefix: UnitPrefix.kNoPrefix,
    settings: { samplesPerSec: 100, deviceSerial: 'TH-1', deviceInput },
  });
  const recorded = [input('Input 1', 'Rectal')];
  const data = { slotsWithData: 1, recordedAs: () => recorded, shownAs: () => recorded, isSource: () => false };
  const there = { willSample: true, isHardwareMissing: false };
  const channels = new Channels(1, data as never);
  channels.setInputs([{ ...input('Input 1', 'Rectal'), ...there }]);
  channels.setConversion(channels.slot(0) as never, UnitSysImpl.ofBase('°C', UnitPrefix.kMilli));
  channels.setInputs([]);

  const named = [input('Left', 'Left'), input('Rectal', 'Rectal')];
  expect(channels.placeInputs(named.map(setup => ({ setup, formerSlot: undefined })))).toEqual([1, 0]);
  channels.setInputs([{ ...input('Rectal', 'Rectal'), ...there }]);
  expect(channels.conversionsToCome().size).toBe(1);
});
