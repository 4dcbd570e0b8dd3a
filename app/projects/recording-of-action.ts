/** Which recording an action of the history works on. Actions keep the id that the recording had when they were made. */
import {
  type ActionOnRecording,
  isAboutRecording,
  isCreateRecordingAction,
  isDeleteRecordingAction,
  isRecordingUserAction,
  isRenameAction,
} from 'libs/undohistory/persistent-action-queries';
import type { AnyUserAction } from 'libs/undohistory/user-action';
import type { AddsRecording } from 'libs/varn-project/actions/adding-recordings';
import type { FullProject } from 'libs/varn-project/project-interfaces';
import type { ProjectRecording, RecordingHolder } from 'libs/varn-project/recording-interfaces';

interface History {
  readonly actions: readonly AnyUserAction[];
  readonly currentPositionIndex: number;
}

/** A promise when another undone action has to make the recording first. */
export function getRecordingForAction(
  action: AnyUserAction & ActionOnRecording,
  history: History,
  project: FullProject,
): ProjectRecording | Promise<ProjectRecording | undefined> | undefined {
  const found = findRecordingOrMaker(action, history, project);
  return isMaker(found) ? found.makeOrRetrieveRecording(true).then(made => made.recording) : found;
}

/** Nothing when it is still to be made. */
export function findRecordingForAction(
  action: AnyUserAction & ActionOnRecording,
  history: History,
  project: FullProject,
): ProjectRecording | undefined {
  const found = findRecordingOrMaker(action, history, project);
  return isMaker(found) ? undefined : found;
}

const isMaker = (found: object | undefined): found is AddsRecording => !!found && isCreateRecordingAction(found);

function findRecordingOrMaker(
  action: AnyUserAction & ActionOnRecording,
  { actions, currentPositionIndex: position }: History,
  project: FullProject,
): ProjectRecording | AddsRecording | undefined {
  const { recording, storage, recordingId } = action;
  if (recording) return recording;
  const owner = storage && findHolderByStorage(project, storage);
  if (owner) return owner.recording;

  let id = recordingId;
  const place = actions.indexOf(action);
  const index = place < 0 ? position + 1 : place;
  for (let i = index - 1; i > position; i--) {
    const between = actions[i];
    if (!between || !isAboutRecording(between) || between.recordingId !== id) continue;
    if (isRenameAction(between)) id = between.originalId;
    else if (isCreateRecordingAction(between)) return between;
  }
  for (let i = index + 1; i <= position; i++) {
    const between = actions[i];
    if (!between) continue;
    if (isRenameAction(between)) {
      if (between.originalId === id) id = between.recordingId;
    } else if (isDeleteRecordingAction(between) && between.recordingId === id) {
      return project.findDeletedRecording(id)?.recording;
    }
  }
  return project.recordings.getRecordingHolder(id)?.recording;
}

export const findHolderByStorage = (project: FullProject, storage: object): RecordingHolder | undefined =>
  [...project.recordings.recordingHolders, ...project.recordingsToDelete].find(
    holder => holder.isOpen && holder.storage === storage,
  );

/** The last action on the recording that is done, going back from the current position. */
export function findLastDoneAction(
  { actions, currentPositionIndex }: History,
  currentRecordingId: string,
): AnyUserAction | undefined {
  let id = currentRecordingId;
  for (let i = currentPositionIndex; i >= 0; i--) {
    const action = actions[i];
    if (!action || action.isPassing || !isAboutRecording(action) || action.recordingId !== id) continue;
    if (isRecordingUserAction(action)) return action;
    if (isRenameAction(action)) id = action.originalId;
    else if (isCreateRecordingAction(action)) return undefined;
  }
  return undefined;
}
