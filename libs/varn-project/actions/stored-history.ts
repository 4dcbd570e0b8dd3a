import { getProjectUndoHistory } from 'libs/undohistory/undo-history-access';
import type { RecordingHolder } from '../recording-interfaces';

/** What only the history of an open project has; others run no rename. */
interface StoredHistory {
  /** The action is being done or undone from its line, which is the only one it gets. */
  isRestoring?(action: object): boolean;
  /** Resolves when the line is in the project's file. Fails when that cannot be. */
  writeActionToStorage?(action: object): Promise<void>;
  /** While the recording is still being made, resolves when that is done. */
  whenMade?(holder: RecordingHolder): Promise<void> | undefined;
  saveSnapshots?(): Promise<void>;
  /** For a recording that opens only now: does what its file still has to say, as after a crash. */
  bringUpToDate?(holder: RecordingHolder): Promise<unknown>;
  /** Called when the devices are prepared, and again when a block begins in the recording. */
  onDataBegin?(recordingId: string): void;
  /** Called when data of the recording are gone, since a service has died before it had written them. */
  onDataLost?(recordingId: string): void;
  /** Whether its recording has data that were recorded since the action was done, also while the block goes on in which that was. */
  hasDataSince?(action: object): boolean;
  /**
   * The same, asked by an undo that would take these data away or spoil them: it leaves what they need as it is. After a crash it gets the
   * answer that it got then. With `getsData` the data are only about to come.
   */
  mustLeaveData?(action: object, getsData?: boolean): boolean;
  /** What the recording has by now was there before, or came with the action. Else this is called when the action ends. */
  noteRecorded?(action: object): void;
  /** For a rename that cannot have the name that it had, before it is undone or done again. */
  useOtherName?(rename: object, takenId: string, otherId: string): void;
  /** The action stands behind all that was done while it waited. */
  beginsNow?(action: object): void;
  /** By which its steps know recordings, and can bring them back. */
  readonly recordingIds?: readonly string[];
}

/** That of the project, whatever dialog is open. */
export const getStoredHistory = (): StoredHistory => (getProjectUndoHistory() ?? {}) as StoredHistory;
