import { invokeAsyncUserAction } from 'libs/undohistory';
import { isRenameAction } from 'libs/undohistory/persistent-action-queries';
import { SetRecordingIdAction } from 'libs/varn-project/actions/set-recording-id-action';
import type { ProjectImpl } from 'libs/varn-project/project-impl';
import type { ProjectStorage } from 'libs/varn-project/project-storage';
import type { RecordingHolder } from 'libs/varn-project/recording-interfaces';
import { desiredRecordingIdFromName } from 'libs/varn-recordings/recording-name-utils';
import { wishedNames } from 'libs/varn-recordings/wished-names';
import { reaction, when } from 'mobx';
import type { StoredUndoHistory } from './stored-undo-history';

type StoredWish = ReturnType<ProjectStorage['readWishedNames']>[number];

/**
 * Keeps the names that recordings were given in the project's file until their own files have them. Recordings that lack theirs since
 * the program ended before that get them now; one that does not open keeps its for the next time. Returns what ends the keeping.
 */
export function keepWishedNames(project: ProjectImpl, storage: ProjectStorage, history: StoredUndoHistory): () => void {
  const stored = storage.readWishedNames();
  const unfulfilled = stored.flatMap(wish => findUnfulfilled(wish, project, history) ?? []);
  const whileAway = unfulfilled.filter(({ recording }) => !recording.isOpen);
  for (const wish of unfulfilled) {
    if (!whileAway.includes(wish)) void invokeAsyncUserAction(() => fulfil(wish, project, history));
  }

  // Unless it has got another name since, or left the project.
  const isStillAway = ({ recording, recordingId }: Unfulfilled) =>
    project.recordings.getRecordingHolder(recordingId) === recording;
  /** With the present ids, since another recording may have a former one by now. */
  const list = (): StoredWish[] =>
    [...whileAway.filter(isStillAway), ...wishedNames.all].map(({ recording: { recordingId }, name, date }) => ({
      recordingId,
      name,
      date,
    }));
  let written = stored;
  const { commits } = history;
  let nextTurn: ReturnType<typeof setTimeout> | undefined;
  let stopWaiting = () => {};
  const keep = (text: string) => {
    if (text === JSON.stringify(written)) return;
    const wishes = list();
    const hasNew = wishes.some(({ date }) => !written.some(other => other.date === date));
    written = wishes;
    storage.writeWishedNames(wishes).catch(error => commits.failed(error));
    if (hasNew) {
      // A rename that begins at once is announced by then, in the same commit.
      clearTimeout(nextTurn);
      nextTurn = setTimeout(() => commits.commit());
      return;
    }
    // A save follows each rename and takes its name out of the file, but nothing follows one that has failed.
    stopWaiting();
    stopWaiting = when(
      () => !history.actionInProgress,
      () => commits.commit(),
    );
  };
  const stopKeeping = reaction(() => JSON.stringify(list()), keep, { fireImmediately: true });
  return () => {
    stopKeeping();
    clearTimeout(nextTurn);
    stopWaiting();
  };
}

interface Unfulfilled extends StoredWish {
  readonly recording: RecordingHolder;
}

function findUnfulfilled(wish: StoredWish, project: ProjectImpl, history: StoredUndoHistory): Unfulfilled | undefined {
  const isDone = history.actions.some(action => isRenameAction(action) && action.date === wish.date);
  if (isDone) return undefined; // just before the end
  const recordingId = project.getCurrentRecordingId(wish.recordingId);
  const recording = project.recordings.getRecordingHolder(recordingId);
  return recording && { ...wish, recordingId, recording };
}

function fulfil(
  { recordingId: originalId, name, date }: Unfulfilled,
  project: ProjectImpl,
  history: StoredUndoHistory,
) {
  const inputs = { originalId, recordingId: desiredRecordingIdFromName(name, originalId) };
  return history.execute(Object.assign(new SetRecordingIdAction({ project, inputs }), { date }));
}
