import { getProjectUndoHistory } from 'libs/undohistory/undo-history-access';

/** What only the history of an open project has; others run no rename. */
interface StoredHistory {
  restoring?: boolean;
  writeActionToStorage?(action: object): void;
  saveSnapshots?(): Promise<void>;
  /** Resolves when the saved project knows the recordings by their present names. */
  saveRenames?(): Promise<void>;
}

/** That of the project, whatever dialog is open. */
export const getStoredHistory = (): StoredHistory => (getProjectUndoHistory() ?? {}) as StoredHistory;
