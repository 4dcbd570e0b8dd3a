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
    if (!restoring && action.recordingId && project.datasetPaths.getLatestRecordingId(action.recordingId)) {
      // The project in the file may still know another one by this name, for which a crash would take it.
      await getStoredHistory().saveSnapshots?.();
      getStoredHistory().beginsNow?.(action);
    }
    const holder = await action.makeOrRetrieveRecording(restoring);
    if (project.recordings.recordingHolders.includes(holder)) return; // it had stayed when the action was undone
    const recording = requireExists(await holder.readRecording(), addition.cannotAdd);
    if (!restoring) getStoredHistory().noteRecorded?.(action);
    const storage = requireExists(holder.storage, addition.cannotAdd);
    project.takeBackRecording(holder);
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
  const holder = getHolder(action.getProject(), action.recordingId);
  action.recordingHolder = holder;
  holder.enableRetryOpen(); // it may have left the project when its file was lost
  await holder.openRecording();
  return holder;
}

/** One that knows the recording already, since two would each save their own state into its file. Else a new one. */
export function getHolder(project: FullProject, recordingId: string | undefined): RecordingHolder {
  const { recordings } = project;
  if (recordingId === undefined) return recordings.makeRecordingHolder(recordingId);
  const known = recordings.getRecordingHolder(recordingId) ?? project.findDeletedRecording(recordingId);
  if (known) return known;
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
    project.putAsideRecording(holder, { keepsFile });
  });
}
