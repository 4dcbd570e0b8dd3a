/** What all actions have in common that bring a recording into the project. */
import { ActionType, ProjectUserActionV2 } from 'libs/undohistory';
import { requireExists } from 'libs/utility/assert';
import { withLivingEngine } from 'libs/zorbel/settle';
import { runInAction } from 'mobx';
import type { RecordingAction } from '../project-events';
import type { FullProject, ShownRecording } from '../project-interfaces';
import type { ProjectRecording, RecordingHolder } from '../recording-interfaces';
import { whyRecordingMustStay } from './recording-blocks';
import { getStoredHistory } from './stored-history';

export interface AddsRecording {
  /** Absent until the recording is made. */
  recordingId: string | undefined;
  recordingHolder: RecordingHolder | undefined;
  /** The blocks that the recording came with. Only in older records, which have no `recordedThen`. */
  readonly numBlocksBrought?: number | undefined;
  /** What the chart goes back to when the recording leaves again. */
  shownBefore?: ShownRecording;
  /** The file was there before the action: it is left as it is, also when the action is undone. */
  readonly keepsFile?: boolean;
  readonly leavesUndone?: boolean;
  getProject(): FullProject;
  makeOrRetrieveRecording(restoring: boolean): Promise<RecordingHolder>;
}

export interface Addition {
  /** By which the project models know the action. */
  type: RecordingAction['type'];
  add(project: FullProject, holder: RecordingHolder): void;
  completeEffects(recording: ProjectRecording): Promise<void>;
  cannotAdd?: string;
  cannotRemove: string;
}

/** An action that makes a recording. Each class says how, and which addition that is. */
export abstract class MakeRecordingAction<Inputs extends object>
  extends ProjectUserActionV2<FullProject, Inputs>
  implements AddsRecording
{
  recordingId: string | undefined;
  recordingHolder: RecordingHolder | undefined;
  protected abstract readonly addition: Addition;

  /** Sets `recordingHolder` as soon as there is one: a file that is left by a failure goes with it. */
  protected abstract makeRecording(): Promise<RecordingHolder>;

  getActionType() {
    return ActionType.CreateRecording;
  }
  override get blockUndoRedo() {
    return whyAdditionMustStay(this);
  }

  do(restoring?: boolean): Promise<void> {
    return doAddition(this, this.addition, restoring);
  }
  undo(): Promise<void> {
    return undoAddition(this, this.addition);
  }

  async makeOrRetrieveRecording(): Promise<RecordingHolder> {
    if (this.recordingHolder) return this.recordingHolder;
    if (this.recordingId !== undefined) return reopenRecording(this);
    const holder = await this.makeRecording();
    this.recordingId = holder.recordingId;
    return holder;
  }
}

/**
 * A schedule makes one recording after the other, and needs the last one. Whoever undoes his own earlier steps meanwhile comes past these,
 * which stay.
 */
export const whyAdditionMustStay = ({ leavesUndone, recordingHolder, recordingId }: AddsRecording) =>
  leavesUndone ? undefined : whyRecordingMustStay(recordingHolder, recordingId);

/** The recording is in the project when it is ready for use, or not at all. */
export async function doAddition(action: AddsRecording, addition: Addition, restoring = false): Promise<void> {
  const project = action.getProject();
  const makesRecording = action.recordingId === undefined;
  const isFirst = makesRecording || (addition.type === 'AddRecordingToProjectAction' && !action.recordingHolder);
  try {
    // It may have the old name of another one, and after a crash would be taken for it. New ones get a name that none has had.
    if (!restoring && !makesRecording) await getStoredHistory().saveRenames?.(action, action.recordingId);
    const holder = await action.makeOrRetrieveRecording(restoring);
    if (project.recordings.recordingHolders.includes(holder)) return; // it had stayed when the action was undone
    const recording = requireExists(await holder.readRecording(), addition.cannotAdd);
    if (!restoring) getStoredHistory().noteRecorded?.(action);
    const storage = requireExists(holder.storage, addition.cannotAdd);
    await project.takeBackRecording(holder);
    action.shownBefore = project.shownRecording;
    runInAction(() => {
      addition.add(project, holder);
      const isUnasked = action.leavesUndone;
      project.onAction({ type: addition.type, recording, isUnasked }, { type: isFirst ? 'do' : 'redo' });
    });
    await addition.completeEffects(recording);
    // Last, just before the history knows of it: a file without a snapshot is one that nobody needs after a crash.
    if (makesRecording) await withLivingEngine(() => storage.writeFirstSnapshot(recording));
    project.searches.onCreateRecordingSession(); // which might not find it
  } catch (error) {
    const { recordingHolder } = action;
    if (recordingHolder?.recording) removeRecording(action, recordingHolder, recordingHolder.recording, addition);
    else if (makesRecording && recordingHolder?.recordingId) project.putAsideRecording(recordingHolder); // a file is there
    throw error;
  }
}

/** What was recorded since stays, and the recording with it; so does one that is to get data. */
export async function undoAddition(action: AddsRecording, addition: Addition): Promise<void> {
  action.recordingHolder ??= action.getProject().recordings.getRecordingHolder(action.recordingId ?? '');
  const recording = await action.recordingHolder?.readRecording();
  if (!action.recordingHolder || !recording) throw new Error(addition.cannotRemove);
  const getsData = whyRecordingMustStay(action.recordingHolder, action.recordingId) !== undefined;
  if (getStoredHistory().mustLeaveData?.(action, getsData)) return;
  removeRecording(action, action.recordingHolder, recording, addition);
  await addition.completeEffects(recording);
}

/** Opens the recording that the action made in an earlier session, or before it was undone. */
export async function reopenRecording(action: AddsRecording): Promise<RecordingHolder> {
  const holder = await getHolder(action.getProject(), action.recordingId);
  action.recordingHolder = holder;
  await holder.openRecording();
  return holder;
}

/** One that knows the recording already, since two would each save their own state into its file. Else a new one. */
export async function getHolder(project: FullProject, recordingId: string | undefined): Promise<RecordingHolder> {
  const { recordings } = project;
  const known = recordings.recordingHolders.find(holder => holder.recordingId === recordingId);
  if (known || recordingId === undefined) return known ?? recordings.makeRecordingHolder(recordingId);
  const departed =
    project.findDeletedRecording(recordingId, 'undone') ??
    [...project.recordingsToDelete].find(holder => holder.recordingId === recordingId);
  if (departed) {
    await project.giveBackName(departed);
    return departed;
  }
  await project.giveBackFile(recordingId, 'undone');
  // Another recording may have had the name before it was renamed.
  project.datasetPaths.takeId(recordingId);
  return recordings.makeRecordingHolder(recordingId);
}

function removeRecording(
  action: AddsRecording,
  holder: RecordingHolder,
  recording: ProjectRecording,
  { type }: Addition,
): void {
  const { keepsFile } = action;
  const project = action.getProject();
  runInAction(() => {
    if (project.recordings.getRecordingHolder(recording.id)) {
      const index = project.recordings.getIndexOfRecording(recording.id);
      project.recordings.remove(recording.id);
      // First, so that the chart keeps its place among the views.
      if (project.activeSubjectSet?.recordingId === recording.id) project.showInstead(index, action.shownBefore);
      project.onAction({ type, recording }, { type: 'undo' });
    }
    project.putAsideRecording(holder, { keepsFile, isUndone: true });
  });
}
