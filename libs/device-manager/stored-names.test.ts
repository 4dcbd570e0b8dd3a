/*
 * Pins the ids of the user actions and of the persisted device classes by comparing them with
 * inline snapshots. The first two imports bind no names and are there for what loading them does,
 * since the registries must be filled before the test reads them.
 */
import './device-manager';
import 'libs/varn-devices/devices';
import { theObjectFactory } from 'libs/persistence/object-factory';
import { getUserActionReadWrite } from 'libs/undohistory/user-action-registry';
import { expect, test } from 'vitest';
import * as actions from './device-manager-actions';

// Files hold all of these: a name that changes here makes old recordings unreadable.
test('what stands in stored recordings stays', () => {
  // A class with its own _typeId_ keeps its id when it is renamed. Otherwise the id follows the
  // export name, as AddDevicesAction gives UserAction-AddDevicesAction, and a renaming shows in
  // the snapshot.
  const ids = Object.entries(actions).map(([name, action]) => {
    const id = '_typeId_' in action ? String(action._typeId_) : `UserAction-${name}`;
    return `${name} ${getUserActionReadWrite(id) || theObjectFactory.clazzes.has(id) ? id : 'is not stored'}`;
  });
  expect(ids.sort()).toMatchInlineSnapshot(`
    [
      "AddDevicesAction UserAction-AddDevicesAction",
      "ApplyAllChannelSamplingRateAction af50e8ed-8534-42aa-ab83-5197012cc033",
      "ApplyMultiRateAction UserAction-ApplyMultiRateAction",
      "ClearAllDevicesAction 3595a46d-8256-4228-8576-2bfa13f4f08b",
      "SetDeviceEnabledAction UserAction-SetDeviceEnabledAction",
      "SetPhysicalDeviceAction UserAction-SetPhysicalDeviceAction",
      "SetPrimaryDeviceAction 9f594bee-fd2d-4c78-9665-3d8bb6ae00cf",
    ]
  `);
  // The $ belongs to the s alone: Devices must match whole, while DeviceManager also lets
  // DeviceManagerPersistState through.
  const isOwn = /^(Device(s$|Manager)|Persistable(Device|Physical))/;
  expect([...theObjectFactory.clazzes.keys()].filter(id => isOwn.test(id)).sort()).toMatchInlineSnapshot(`
    [
      "DeviceManager",
      "DeviceManagerPersistState",
      "Devices",
      "PersistableDeviceHolder",
      "PersistablePhysicalDeviceDescriptor",
    ]
  `);
});
