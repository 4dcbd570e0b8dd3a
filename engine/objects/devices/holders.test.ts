/*
 * Checks that `replace` pairs stored inputs with the present ones by signal name when only one
 * side carries `isNamed`, so that two inputs stay two.
 */
import { newDeviceRecord } from 'engine/devices/build-settings';
import type { DeviceModel } from 'engine/devices/device-model';
import { expect, test } from 'vitest';
import { Holders } from './holders';

test('an undo to settings that number the inputs of an absent unit adds none', () => {
  const model: DeviceModel = {
    className: 'Probes',
    classGuid: '',
    modelName: 'Thermometer',
    serial: 'TH-1',
    inputs: [0, 1].map(number => ({ kind: 'temperature', name: `Input ${number}` })),
    outputs: [],
    numDigitalInputs: 0,
    namesInputs: true,
  };
  const features = { hasQuellanR: false, isDigital: false };
  const holders = new Holders(devices => devices.flatMap(({ streams }) => streams.map((_, place) => 8 + place)));
  const holder = holders.add({ model, features });
  const { streams, ...record } = newDeviceRecord(model, features, 0, [0, 1]);
  // The stored names now count from 1, so "Input 0" becomes "Input 1" and pairing by `streamName`
  // would join the wrong inputs.
  const numbered = streams.map(({ isNamed: _, ...one }, place) => ({ ...one, streamName: `Input ${place + 1}` }));
  holders.replace(holder, { ...record, streams: numbered }, undefined);
  const signals = holder.record.streams.map(({ signalName, recordedSignal }) => [signalName, recordedSignal]);
  // 8 and 9 were given in `add`; they replace the channels 0 and 1 of the settings.
  expect(signals).toEqual([
    ['Input 0', 8],
    ['Input 1', 9],
  ]);
});
