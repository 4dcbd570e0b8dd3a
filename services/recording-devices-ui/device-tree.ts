/** Which free devices can be added, under the hubs that they are plugged into. */
import type { HubEntry } from 'engine/protocol/types';
import { isQuellanR } from 'libs/device-manager/identify-device';
import type { PhysicalDevice } from 'libs/device-manager/physical-device';

/**
 * A container holds only the serial number of its hub, while a device item carries the device
 * itself. Containers can be nested to any depth.
 */
export type DeviceTreeItem =
  | { kind: 'device'; device: PhysicalDevice }
  | { kind: 'container'; containerDeviceSerial: string; children: readonly DeviceTreeItem[] };

/**
 * A flat list: the nesting lies in the serial numbers, upwards in parentSerial and downwards in
 * childrenSerials.
 */
type HubTree = readonly HubEntry[];

/** The hubs that lead to these devices. */
export function usedQuellanRDevices(tree: HubTree, serials: readonly string[]): Set<string> {
  const used = new Set<string>();
  for (const serial of serials) {
    // The first step goes from the device to the hub that lists it; from there the way up follows
    // parentSerial. A device that no hub lists adds nothing.
    let hub = tree.find(({ childrenSerials }) => childrenSerials.includes(serial));
    // A tree that leads back into itself ends as well.
    for (let steps = 0; hub && steps <= tree.length; steps++) {
      used.add(hub.serial);
      const { parentSerial } = hub;
      hub = parentSerial ? tree.find(other => other.serial === parentSerial) : undefined;
    }
  }
  return used;
}

/** Only with children that are shown, in the order of the devices. */
export function usedQuellanRDeviceTree(tree: HubTree, serials: readonly string[]): HubEntry[] {
  const used = usedQuellanRDevices(tree, serials);
  // Hubs are not among the serials, so indexOf gives -1 and they sort first. With serials x, y and
  // children y, H, x the keys are 1, -1, 0, and the order becomes H, x, y. The filter has made a
  // new array, so sorting leaves the given tree unchanged.
  return tree
    .filter(({ serial }) => used.has(serial))
    .map(hub => ({
      ...hub,
      childrenSerials: hub.childrenSerials
        .filter(serial => used.has(serial) || serials.includes(serial))
        .sort((a, b) => serials.indexOf(a) - serials.indexOf(b)),
    }));
}

export function makeListItems(tree: HubTree, devices: readonly PhysicalDevice[]): DeviceTreeItem[] {
  // A copy that take() empties, so that what is left at the end are the devices under no
  // container.
  const remaining = [...devices];
  const take = (serial: string): DeviceTreeItem => {
    const index = remaining.findIndex(({ info }) => info.serial === serial);
    // The check for a negative index matters, because splice(-1, 1) would remove the last device
    // instead of none.
    const [device] = index < 0 ? [] : remaining.splice(index, 1);
    // Also reached when two hubs list the same serial, as the first has already taken the device.
    if (!device) throw new Error(`Cannot find device with serial ${serial}`);
    return { kind: 'device', device };
  };
  const makeContainer = ({ serial, childrenSerials }: HubEntry): DeviceTreeItem => {
    const hubs = tree.filter(({ parentSerial }) => parentSerial === serial);
    const isHub = (child: string) => hubs.some(hub => hub.serial === child);
    // Nested hubs come first, then the devices plugged in directly. A child hub must not reach
    // take(), which knows only devices.
    const children = [...hubs.map(makeContainer), ...childrenSerials.filter(child => !isHub(child)).map(take)];
    return { kind: 'container', containerDeviceSerial: serial, children };
  };
  const containers = tree.filter(({ parentSerial }) => parentSerial === '').map(makeContainer);
  return [...containers, ...remaining.map((device): DeviceTreeItem => ({ kind: 'device', device }))];
}

/** Hubs have no inputs, and are not added themselves. */
export function getDeviceTree(tree: HubTree | null, devices: readonly PhysicalDevice[]): DeviceTreeItem[] {
  // Without a tree there is nothing to nest, and the devices keep their given order.
  if (!tree) return devices.map(device => ({ kind: 'device', device }));
  const addable = devices.filter(({ info }) => !isQuellanR(info.serial));
  const serials = addable.map(({ info }) => info.serial);
  return makeListItems(usedQuellanRDeviceTree(tree, serials), addable);
}
