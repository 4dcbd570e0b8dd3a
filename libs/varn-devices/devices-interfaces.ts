/** The classes of devices that are supported, under the engine's names, and the devices for testing. */

export const allOrvelleTestDeviceClassNames = ['TestOrvelle'] as const;

export const allSupportedQelTestDeviceClassNames = [
  'TestOrvelle',
  'TestNIBP',
  'TestDunmere',
  'Orvelle',
  'NIBPSerialDevice',
] as const;

export const allSupportedQelDeviceClassNames = [...allSupportedQelTestDeviceClassNames, 'QuellanClass'] as const;

/** In the order of the simulated ports that they sit on. */
export const allFakeTestDeviceNames = [
  'Test Orvelle',
  'Test NIBP',
  'Test Dunmere',
  'Test Orvelle 2',
  'Test NIBP 2',
] as const;

export interface FakeTestDevice {
  id: string;
  name: string;
}

export const allFakeTestDevices: readonly FakeTestDevice[] = allFakeTestDeviceNames.map((name, index) => ({
  id: index === 0 ? 'TestDeviceName' : `TestDeviceName (${index + 1})`,
  name,
}));
