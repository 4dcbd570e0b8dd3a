/**
 * Saved calculations and calculation plug-ins, as the engine needs to know them. They run in the page, where they describe
 * what is to be computed; the service gets that description and never a program. So both are only checked here.
 */
import { runCalculationText } from 'engine/functions/scripts/run-text';
import { ZorbelError } from 'engine/protocol/error';
import { getHost } from 'shell/host/current-host';

/** Fails for a text that no calculation could use. */
export async function updateWorkerCalculationLibraryAsync(scriptText: string, _name: string): Promise<void> {
  runCalculationText(scriptText);
}

/** Fails for a file that is not there. */
export async function addWorkerCalculationJSFileAsync(path: string): Promise<void> {
  if (getHost().status(path)?.kind !== 'file') {
    throw new ZorbelError(`The calculation plug-in ${path} cannot be read.`, 'PLUGIN');
  }
}
