/*
 * Checks what PhysicalDeviceInfoModel concludes from partly known hardware, when two descriptors
 * count as the same unit, and how families are recognised by serial number or name. Facts that a
 * test leaves out come from the model's defaults, so each case names just what matters to it.
 */
import type { PhysicalDeviceInfo } from 'engine/protocol/types';
import { isLegacyQuellan, isQuellan, isQuellanR, isTestDevice } from 'libs/device-manager/identify-device';
import { expect, test } from 'vitest';
import { descriptorsMatch, PersistablePhysicalDeviceDescriptor, PhysicalDeviceInfoModel } from './physical-device-info';

// The defaults describe a supported, primary device with 4 analog inputs, so the empty row is
// ready to sample. Each later row changes that, and the third shows that a matching serial number
// makes up for having no inputs.
test.each<[Partial<PhysicalDeviceInfo>, isActual: boolean, isReady: boolean]>([
  [{}, true, true],
  [{ numAnalogInputs: 0 }, false, false],
  [{ numAnalogInputs: 0, serial: 'RSER-RKV-1' }, true, true],
  [{ isSampling: true }, true, false],
  [{ deviceError: 'Overheated' }, true, false],
  [{ needsRestart: true }, true, false],
])('%j', (known, isActual, isReady) => {
  const model = new PhysicalDeviceInfoModel(known);
  expect([model.isActualDevice(), model.readyForSampling()]).toEqual([isActual, isReady]);
});

test('devices are told apart by what they are, never by what they lack', () => {
  const { info } = new PhysicalDeviceInfoModel({ id: '1', serial: '1', modelName: 'Quellan Q4' });
  const descriptor = PersistablePhysicalDeviceDescriptor.fromInfo(info);
  expect(String(descriptor)).toBe('Quellan Q4');
  expect(descriptorsMatch(descriptor.toDescriptor(), info)).toBe(true);
  // The same model name is not enough when id and serial number differ.
  expect(descriptorsMatch(info, { ...info, id: '2', serial: '2' })).toBe(false);
  // With id and serial number both empty a device does not even match itself.
  const { info: unknown } = new PhysicalDeviceInfoModel({});
  expect(descriptorsMatch(unknown, unknown)).toBe(false);
});

test('families are known by serial number or name', () => {
  // One of the two marks alone is not enough; with both present their order does not matter, as
  // the serial number in the table above shows.
  expect(['RKV-1', 'RSER-1', '1-RKV-RSER'].map(isQuellanR)).toEqual([false, false, true]);
  expect([isQuellan('', 'RSER-1'), isQuellan('Quellan Q4'), isLegacyQuellan('Old Quellan')]).toEqual([
    true,
    true,
    false,
  ]);
  expect([isTestDevice('Test NIBP'), isTestDevice('My Test')]).toEqual([true, false]);
});
