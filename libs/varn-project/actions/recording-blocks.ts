/** What keeps a recording in the project for now, and what the schedule of recordings must know. */
import { localise } from 'libs/localisation/localise';
import { kScheduledRecordingsModelId } from '../known-models';
import { getProject } from '../project-access';
import type { FullProject } from '../project-interfaces';
import type { RecordingHolder } from '../recording-interfaces';

export const blockUndoRedoText = localise('undo-history.disabled-while-sampling', 'Action is disabled while sampling');

/** The reason why the recording can neither leave nor come back. One that is about to sample would go on unseen. */
export const whyRecordingMustStay = (
  holder: RecordingHolder | undefined,
  recordingId: string | undefined,
): string | undefined =>
  holder?.recording?.idle === false ? blockUndoRedoText : isScheduleSourceRecording(recordingId);

/** A running schedule makes its recordings with the settings of this one. */
export function isScheduleSourceRecording(recordingId: string | undefined): string | undefined {
  const schedule = getProject()?.getProjectModelById(kScheduledRecordingsModelId);
  if (!schedule?.sampler.state.enabled || schedule.state.sourceRecordingId !== recordingId) return undefined;
  return localise('project-actions.schedule.template.warning', 'Cannot delete the source recording');
}

export function renameSchedulerSourceRecording(project: FullProject, oldId: string, newId: string): void {
  const schedule = project.getProjectModelById(kScheduledRecordingsModelId);
  if (schedule?.state.sourceRecordingId === oldId) schedule.setSourceRecordingId(newId);
}
