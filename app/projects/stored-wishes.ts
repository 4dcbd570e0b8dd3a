import { invokeAsyncUserAction } from 'libs/undohistory';
import { isRenameAction } from 'libs/undohistory/persistent-action-queries';
import { SetRecordingIdAction } from 'libs/varn-project/actions/set-recording-id-action';
import type { ProjectImpl } from 'libs/varn-project/project-impl';
import type { ProjectStorage } from 'libs/varn-project/project-storage';
import { desiredRecordingIdFromName } from 'libs/varn-recordings/recording-name-utils';
import { wishedNames } from 'libs/varn-recordings/wished-names';
import { reaction } from 'mobx';
import type { StoredUndoHistory } from './stored-undo-history';

type StoredWish = ReturnType<ProjectStorage['readWishedNames']>[number];

/**
 * Keeps the names that recordings were given in the project's file until their own files have them. Recordings that lack theirs since
 * the program ended before that get them now. Returns what ends the keeping.
 */
export function keepWishedNames(project: ProjectImpl, storage: ProjectStorage, history: StoredUndoHistory): () => void {
  const stored = storage.readWishedNames();
  for (const wish of stored) void invokeAsyncUserAction(() => fulfil(project, history, wish));

  let written = JSON.stringify(stored);
  let known: typeof wishedNames.latest = [];
  const keep = (latest: typeof known) => {
    const hasNew = latest.some(wish => !known.includes(wish));
    known = latest;
    const wishes = latest.map(({ recording: { recordingId }, name, date }) => ({ recordingId, name, date }));
    if (JSON.stringify(wishes) === written) return;
    written = JSON.stringify(wishes);
    storage.writeWishedNames(wishes).catch(error => history.commits.failed(error));
    if (hasNew) history.commits.commit(); // one that has come true leaves the file with the line that says so
  };
  return reaction(() => wishedNames.latest, keep, { fireImmediately: true });
}

function fulfil(project: ProjectImpl, history: StoredUndoHistory, { recordingId, name, date }: StoredWish): unknown {
  if (history.actions.some(action => isRenameAction(action) && action.date === date)) return undefined; // just before the end
  const originalId = project.getCurrentRecordingId(recordingId);
  if (!project.recordings.getRecordingHolder(originalId)?.isOpen) return undefined;
  const inputs = { originalId, recordingId: desiredRecordingIdFromName(name, originalId) };
  return history.execute(Object.assign(new SetRecordingIdAction({ project, inputs }), { date }));
}
