import { localise } from 'libs/localisation/localise';
import { RedoMetaAction, UndoMetaAction } from 'libs/undohistory/meta-actions';
import { isUndoMetaAction } from 'libs/undohistory/meta-actions-queries';
import { isRecordingUserAction, isRenameAction } from 'libs/undohistory/persistent-action-queries';
import type { RenameRecord } from 'libs/undohistory/renames-map';
import { resolveActionStack } from 'libs/undohistory/resolve-action-stack';
import type { StoredAction } from 'libs/undohistory/stored-actions';
import type { AnyUserAction } from 'libs/undohistory/user-action';
import { handleErrorAsync, kProjectErrorNotificationId } from 'libs/varn-errors/handle-error';
import { logToFileAndConsole } from 'libs/varn-log/log';
import type { ProjectSessionUndoHistory } from 'libs/varn-project/project-state';
import { fullPathFromRecordingId } from 'libs/varn-recordings/recording-name-utils';
import type { ZorbelProject } from 'libs/zorbel';
import { getHost } from 'shell/host/current-host';
import type { Path } from 'shell/host/host';
import { RecordingStorage } from './recording-storage';
import { changedAction } from './same-record';

interface Move {
  readonly from: string;
  readonly to: string;
}

/**
 * The lines of a project's stream, and the recordings that were renamed while they were written. The files have their new
 * names, the saved project knows the old ones.
 */
export class RecordedRenames {
  /** The lines that are to be done again. */
  readonly records: readonly StoredAction[];
  private readonly moves: Move[] = [];
  private readonly savedIds = new Map<StoredAction, string>();

  constructor(
    lines: readonly StoredAction[],
    saved: ProjectSessionUndoHistory,
    private readonly projectFolder: Path,
  ) {
    const records = lines.filter(line => !isAnnouncement(line));
    const announced = lines.filter(isAnnouncement);
    const isWritten = (rename: Rename) =>
      lines.slice(lines.indexOf(rename) + 1).some(line => !isAnnouncement(line) && isOf(rename, changedAction(line)));
    // Renames are announced one after another, and written when they are done: the next one may be announced just before that.
    for (const rename of announced.slice(-2)) {
      if (isWritten(rename) || !this.wasDone(rename, announced.at(-1))) continue;
      records.push(asStep(rename, records, saved)); // what was done meanwhile knows the recording by its former name
    }
    this.records = records;
    this.followRecordings();
  }

  /** Under which the project was saved with the recording that the line is about. */
  savedIdOf(record: StoredAction): string | undefined {
    return this.savedIds.get(record);
  }

  /** The files get back the names that the saved project knows. The renames are among the lines to be done again. */
  async takeBackOnDisk(zorbelProject: ZorbelProject): Promise<void> {
    for (const { from, to } of this.moves.toReversed()) {
      if (this.hasFile(from)) continue; // the program ended during an earlier recovery
      await handleErrorAsync(
        async () => {
          if (!this.hasFile(to)) throw new Error(describeMissing(to, fullPathFromRecordingId(this.projectFolder, to)));
          // Open, since the file may have an unfinished commit, which does not find it under another name.
          const storage = RecordingStorage.makeFromPath(to, zorbelProject);
          try {
            await zorbelProject.renameRecording(to, from);
          } finally {
            storage.release();
          }
        },
        {
          type: 'notify and log',
          id: kProjectErrorNotificationId,
          title: localise('project-recovery.recording-not-found.title', 'Recording not found during recovery'),
        },
      );
    }
  }

  /** Else it had failed, or the program ended before it. */
  private wasDone(rename: Rename, next: Rename | undefined): boolean {
    if (next !== rename && next?.originalId === rename.recordingId) return true;
    if (!this.hasFile(rename.originalId)) return this.hasFile(rename.recordingId);
    const [from, to] = [rename.originalId, rename.recordingId].map(id =>
      fullPathFromRecordingId(this.projectFolder, id),
    );
    logToFileAndConsole(`Attempting to open renamed recording ${to} using its previous path: ${from}`);
    return false;
  }

  private followRecordings(): void {
    const savedIds = new Map<string, string>();
    const savedIdOf = (id: string) => savedIds.get(id) ?? id;
    for (const record of this.records) {
      const action = changedAction(record);
      if (isRecordingUserAction(action)) this.savedIds.set(record, savedIdOf(action.recordingId));
      if (!isRenameAction(action)) continue;
      const { originalId, recordingId } = action as RenameRecord;
      const move = isUndoMetaAction(record)
        ? { from: recordingId, to: originalId }
        : { from: originalId, to: recordingId };
      this.moves.push(move);
      const savedId = savedIdOf(move.from);
      savedIds.delete(move.from);
      savedIds.set(move.to, savedId); // of one that got the name that it had, too
    }
  }

  private hasFile(recordingId: string): boolean {
    return getHost().exists(fullPathFromRecordingId(this.projectFolder, recordingId));
  }
}

type Rename = AnyUserAction & RenameRecord;

const isAnnouncement = (line: StoredAction): line is Rename => isRenameAction(line) && line.prospective;

/** A rename, and its undo or redo, has the date of its announcement. */
const isOf = ({ date }: AnyUserAction, action: AnyUserAction): boolean =>
  isRenameAction(action) && action.date === date;

/** An undo or redo of a rename is announced like a rename of its own. */
function asStep(
  rename: Rename,
  records: readonly StoredAction[],
  { actions, indexToDoTo }: ProjectSessionUndoHistory,
): StoredAction {
  const saved = { actions: actions as AnyUserAction[], lastDoneIndex: indexToDoTo };
  const { history } = resolveActionStack(records, saved);
  const isAnnounced = (action: AnyUserAction) => isOf(rename, action);
  const done = history.actions.slice(0, history.indexToDoTo + 1).findLast(isAnnounced);
  if (done) return new UndoMetaAction(done);
  const undone = history.actions.slice(history.indexToDoTo + 1).find(isAnnounced);
  if (undone) return new RedoMetaAction(undone);
  (rename as { prospective?: boolean }).prospective = false;
  return rename;
}

const describeMissing = (recordingId: string, file: Path): string =>
  localise(
    'project-recovery.recording-not-found.message',
    "The recording: '${0}' was unable to be loaded. Error was: Failed to locate recording.\n The recording was expected to be at location: ${1}.\n",
    recordingId,
    file,
  );
