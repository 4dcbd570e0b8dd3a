/** Recordings are added to the project by a service, which gives its way of doing so here when it loads. */
import type { Path } from 'shell/host/host';

export interface RecordingImportOptions {
  /** Asks before adding even when nothing else calls for it. */
  requireConfirmation: boolean;
  /** The file was opened from outside the program. */
  triggeredInIsolation: boolean;
  /** The program starts because that file was opened. */
  isTarvixStartingUp: boolean;
}

type AddRecordings = (sourceFiles: readonly Path[], options: RecordingImportOptions) => Promise<unknown>;

let addRecordings: AddRecordings | undefined;

export function supplyRecordingImport(add: AddRecordings): void {
  addRecordings = add;
}

export async function importRecordings(sourceFiles: readonly Path[], options: RecordingImportOptions): Promise<void> {
  if (!addRecordings) throw new Error('This program has no part that imports recordings.');
  await addRecordings(sourceFiles, options);
}
