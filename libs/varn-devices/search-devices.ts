import type { HubEntry } from 'engine/protocol/types';
import { searchForDevices as searchSys } from 'libs/zorbel/index';
import { settleWithLivingEngine } from 'libs/zorbel/settle';

/** The engine's record, handed on as it is. */
export interface DeviceSearchResult {
  /** Without a hub there is no tree. */
  quellanRDeviceTree: readonly HubEntry[] | null;
}

/** Without names, devices of every class are looked for. */
export async function searchForDevices(whitelist: readonly string[] = []): Promise<DeviceSearchResult> {
  try {
    return await settleWithLivingEngine<DeviceSearchResult>(done => searchSys(done, [...whitelist]));
  } catch (error) {
    console.trace(error);
    throw error;
  }
}
