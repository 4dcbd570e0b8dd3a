/**
 * The ledger of engine objects that this window holds: each is counted when it is handed out and given back when its
 * holder releases it, so that what somebody forgot can be named, with the calls that took it.
 */
import type { DatasetSys, DeviceManagerSys, RootStorageSys, StreamSys } from 'engine/protocol/types';
import { addVarnApi, getVarnApi } from 'libs/varn-api/varn-api';

export interface ZorbelResource {
  readonly id: string;
  readonly type: string;
  /** Held now. */
  numRefs: number;
  /** Held at most at a time since the entry was made. */
  maxRefs: number;
  /** One for each count ever taken, also for those given back. */
  readonly stacks: string[];
}

/** Device proxies keep nothing alive, and their holders just drop them. */
const kUncountedType = 'IDeviceProxySys';

export class ZorbelResourceTracker {
  readonly resources = new Map<string, ZorbelResource>();
  /** An object may be handed out over and over for hours, always from the same few places: each stack is kept once. */
  private readonly knownStacks = new Map<string, string>();

  makeId(id: string, type: string): string {
    return `${type} - ${id}`;
  }

  addRef(id: string, type: string): void {
    if (type === kUncountedType) return;
    const key = this.makeId(id, type);
    const resource = this.resources.get(key) ?? { id, type, numRefs: 0, maxRefs: 0, stacks: [] };
    const stack = this.captureStack();
    if (stack) resource.stacks.push(stack);
    resource.numRefs++;
    resource.maxRefs = Math.max(resource.maxRefs, resource.numRefs);
    this.resources.set(key, resource);
  }

  /** Giving back what was never counted changes nothing. */
  release(id: string, type: string): void {
    const key = this.makeId(id, type);
    const resource = this.resources.get(key);
    if (!resource) return;
    resource.numRefs--;
    if (resource.numRefs <= 0) this.resources.delete(key);
  }

  private captureStack(): string | undefined {
    const holder: { stack?: string } = {};
    Error.captureStackTrace?.(holder, this.addRef);
    const { stack } = holder;
    if (!stack) return undefined;
    const known = this.knownStacks.get(stack);
    if (known === undefined) this.knownStacks.set(stack, stack);
    return known ?? stack;
  }
}

export const gZorbelResourceTracker = new ZorbelResourceTracker();

/** Lists on the console what is still held; nothing when all was given back. */
export function reportZorbelResources(): void {
  const { resources } = gZorbelResourceTracker;
  if (resources.size === 0) return;
  const keys = [...resources.keys()].map(key => `'${key}'`);
  const blocks = [...resources.values()].map(
    ({ id, type, numRefs, maxRefs, stacks }) =>
      `Resource still held: type: ${type}, id: ${id}, numRefs: ${numRefs}, maxRefs: ${maxRefs}\n` +
      `Stacks:\n${stacks.join('\n\n')}`,
  );
  console.warn(`Num resources still held: ${resources.size}, [${keys.join(', ')}]\n`, blocks.join('\n\n'));
}

const kReportName = 'reportZorbelResources';
if (globalThis.window && !getVarnApi(kReportName)) addVarnApi({ name: kReportName, api: reportZorbelResources });

/*
 * The wrappers below change the handles themselves, so that they count for every holder, also for one that reached the
 * handle without a facade. Each call of the engine hands out a new handle: none is wrapped twice.
 */

export function proxyStream(stream: StreamSys, streamRefId: string): void {
  countUntilReleased(stream, streamRefId, 'IQelStream');
}

export function addRefQelStorageSys(storage: RootStorageSys, recordingId: string): void {
  countUntilReleased(storage, recordingId, 'IQelStorage');
  for (const method of ['openStream', 'createStream'] as const) {
    const open = storage[method].bind(storage);
    storage[method] = (name, mode) => {
      const stream = typeof mode === 'number' ? open(name, mode) : open(name);
      proxyStream(stream, `${recordingId} ${name}`);
      return stream;
    };
  }
}

export function proxyDeviceManagerSys(recordingId: string, deviceManager: DeviceManagerSys): void {
  countUntilReleased(deviceManager, recordingId, 'IDeviceManagerSys');
}

export function proxyDatasetSys(id: string, dataset: DatasetSys): void {
  countUntilReleased(dataset, id, 'DatasetSys');

  const createRangeCalculation = dataset.createRangeCalculation.bind(dataset);
  dataset.createRangeCalculation = (...args) => {
    const calculation = createRangeCalculation(...args);
    const [, functionId] = args;
    countUntilReleased(calculation, `${id} ${functionId}`, 'RangeCalcSys');
    return calculation;
  };

  countDeviceManagersOf(dataset, id);
}

/** Every device manager that the object hands out from now on counts under this id. */
export function countDeviceManagersOf(
  owner: { getDeviceManagerSys(): DeviceManagerSys | undefined },
  id: string,
): void {
  const getDeviceManagerSys = owner.getDeviceManagerSys.bind(owner);
  owner.getDeviceManagerSys = () => {
    const deviceManager = getDeviceManagerSys();
    if (deviceManager) proxyDeviceManagerSys(id, deviceManager);
    return deviceManager;
  };
}

/** A handle is one reference, so only its first release gives the count back, by whichever method it comes. */
function countUntilReleased(handle: { release(): void; releaseRef?(): void }, id: string, type: string): void {
  let isHeld = true;
  gZorbelResourceTracker.addRef(id, type);
  for (const method of ['release', 'releaseRef'] as const) {
    const release = handle[method]?.bind(handle);
    if (!release) continue;
    handle[method] = () => {
      release();
      if (isHeld) gZorbelResourceTracker.release(id, type);
      isHeld = false;
    };
  }
}
