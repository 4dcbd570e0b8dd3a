import { kKillService, kPing, kStartWorker } from 'engine/protocol/service-messages';
import { type Calculations, registerCalculations } from './calculations/register-calculations';
import { ScratchFile } from './calculations/scratch-file';
import { type Devices, registerDevices } from './devices/register-devices';
import { registerExports } from './exports/register-exports';
import { MemoryBudget } from './memory-budget';
import { Pieces } from './samples/pieces';
import { registerSamples } from './samples/register-samples';
import { Stores } from './samples/stores';
import type { Service } from './service';
import { Files } from './storage/files';
import { registerFiles } from './storage/register-files';

/** For everything that the service keeps although it could read or make it again. */
const kMemory = 256e6;

export interface Parts {
  readonly files: Files;
  readonly stores: Stores;
  readonly devices: Devices;
  readonly calculations: Calculations;
  /** Writes and closes everything, at the end of the run. */
  close(): void;
}

/** Every part of the service registers its messages here. */
export function registerParts(service: Service): Parts {
  service.answer(kPing, () => undefined);
  service.take(kKillService, () => service.die());
  service.answer(kStartWorker, ({ disabledClasses }) => {
    service.disabledClasses = new Set(disabledClasses);
    return undefined;
  });
  const memory = new MemoryBudget(kMemory);
  const scratch = new ScratchFile(memory, () => false);
  const stores = new Stores(service, scratch);
  const files = new Files(service, stores, memory);
  registerFiles(service, files);
  const pieces = new Pieces(stores);
  registerSamples(service, stores, pieces);
  const calculations = registerCalculations(service, stores, pieces, memory);
  registerExports(service, files, calculations);
  const devices = registerDevices(service, stores);

  service.clock.every(1000, () => files.writeSamples());
  service.onPageGone(() => {
    stores.closeAllMemory();
    files.leaveAll();
  });
  const close = () => {
    // What samples writes its last samples first.
    devices.close();
    calculations.close();
    files.closeAll();
    scratch.close();
  };
  return { files, stores, devices, calculations, close };
}
