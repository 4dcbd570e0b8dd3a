import { getProjectUndoHistory } from 'libs/undohistory/undo-history-access';
import type { RecordingHolder } from '../recording-interfaces';

/** What only the history of an open project has; others run no rename. */
interface StoredHistory {
  /** The action is being done or undone from its line, which is the only one it gets. */
  isRestoring?(action: object): boolean;
  /** Resolves when the project's file has all that was done so far. Fails when that cannot be. */
  whenWritten?(): Promise<void>;
  /** The line is in the project's file when this returns. Fails when that cannot be. */
  writeActionToStorage?(action: object): void;
  /** While the recording is still being made, resolves when that is done. */
  whenMade?(holder: RecordingHolder): Promise<void> | undefined;
  saveSnapshots?(): Promise<void>;
  /** Called when the devices are prepared, and again when a block begins in the recording. */
  onDataBegin?(recordingId: string): void;
  /** Called when data of the recording are gone, since a service has died before it had written them. */
  onDataLost?(recordingId: string): void;
  /**
   * Whether its recording has data that were recorded since the action was done, also while the block goes on in which that was. An
   * undo neither takes these away nor spoils them: an action whose undo would do so asks, and leaves them as they are.
   */
  hasDataSince?(action: object): boolean;
  /** What the recording has by now was there before, or came with the action. Else this is called when the action ends. */
  noteRecorded?(action: object): void;
  /** For a rename that cannot have the name that it had, before it is undone or done again. */
  useOtherName?(rename: object, takenId: string, otherId: string): void;
  /** Resolves when the saved project knows the recordings by their present names. Only then does the action really begin. */
  saveRenames?(action: object): Promise<void>;
}

/** That of the project, whatever dialog is open. */
export const getStoredHistory = (): StoredHistory => (getProjectUndoHistory() ?? {}) as StoredHistory;
