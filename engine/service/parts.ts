import { kKillService, kPing, kStartWorker } from 'engine/protocol/service-messages';
import { type Devices, registerDevices } from './devices/register-devices';
import { FilesHalf } from './files-thread/files-half';
import type { HandOver } from './samples/live-store';
import { LiveStores } from './samples/live-stores';
import type { Service } from './service';

/** The half of the service that waits for nobody: devices, stimuli and what follows them. */
export interface LiveParts {
  /** Where devices sample into. */
  readonly stores: LiveStores;
  readonly devices: Devices;
}

export interface Parts extends LiveParts, Pick<FilesHalf, 'files' | 'calculations'> {
  /** The same stores as in `stores`, with all samples. */
  readonly recorded: FilesHalf['stores'];
  /** Writes and closes everything, at the end of the run. */
  close(): void;
}

/** `files` answers who takes now what the half with the files has to know. */
export function registerLiveParts(service: Service, files: () => HandOver): LiveParts {
  service.answer(kPing, () => undefined);
  service.take(kKillService, () => service.die());
  service.answer(kStartWorker, ({ disabledClasses }) => {
    service.disabledClasses = new Set(disabledClasses);
    return undefined;
  });
  const stores = new LiveStores(service, files);
  return { stores, devices: registerDevices(service, stores) };
}

/** Both halves in one thread, where each message is carried out as soon as it is handed over. */
export function registerParts(service: Service): Parts {
  const { stores, devices } = registerLiveParts(service, () => message => filesHalf.take(message));
  const filesHalf: FilesHalf = new FilesHalf(service, message => stores.take(message));
  const close = () => {
    // What samples hands over its last samples first.
    devices.close();
    filesHalf.close();
  };
  const { files, stores: recorded, calculations } = filesHalf;
  return { stores, devices, files, recorded, calculations, close };
}
