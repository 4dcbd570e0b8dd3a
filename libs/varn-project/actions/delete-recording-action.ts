import { localise } from 'libs/localisation/localise';
import { ActionType, ProjectUserActionV2, userActionClass } from 'libs/undohistory';
import { requireExists } from 'libs/utility/assert';
import { nameOfRecording } from 'libs/varn-recordings/wished-names';
import { runInAction } from 'mobx';
import { z } from 'zod';
import type { FullProject } from '../project-interfaces';
import type { RecordingHolder } from '../recording-interfaces';
import { inTurn } from './in-turn';
import { whyRecordingMustStay } from './recording-blocks';
import { getStoredHistory } from './stored-history';

/**
 * Takes a recording out of the project. Its file stays until the project is saved and closed. Of one that cannot be opened, since its file
 * is lost or damaged, only the project's entry goes: whatever lies there, or comes back, is left alone.
 */
@userActionClass('412872e1-7884-4673-98d7-3f1878f2f126', 'Remove recording')
export class DeleteRecordingAction extends ProjectUserActionV2<FullProject, { recordingId: string }> {
  static schema = z.object({
    originalRecordingIndex: z.number(),
    recordingId: z.string(),
    keepsFile: z.boolean().optional(),
  });
  originalRecordingIndex = -1;
  recordingId = '';
  keepsFile: boolean | undefined;
  recordingHolder: RecordingHolder | undefined;

  override storeInputs({ recordingId }: { recordingId: string }): void {
    this.recordingId = recordingId;
    this.originalRecordingIndex = this.getProject().recordings.getIndexOfRecording(recordingId);
  }
  getActionType() {
    return ActionType.DeleteRecording;
  }
  getDescriptions() {
    return { short: `Remove recording '${nameOfRecording(this.recordingId)}'`, long: '' };
  }
  override get blockUndoRedo() {
    return whyRecordingMustStay(this.recordingHolder, this.recordingId) ?? this.whyNewDataMustStay;
  }
  /** Once it was undone, the recording may have got others. */
  private get whyNewDataMustStay(): string | undefined {
    const { project, recordingHolder, recordingId } = this;
    const isUndone = recordingHolder
      ? project?.recordings.recordingHolders.includes(recordingHolder)
      : project?.recordings.getRecordingHolder(recordingId) && !project.findDeletedRecording(recordingId);
    if (!isUndone || !getStoredHistory().hasDataSince?.(this)) return undefined;
    const text = '"${0}" has new data. Remove it in the list of recordings if you want to';
    return localise('project-actions.remove-again.new-data', text, nameOfRecording(recordingId));
  }

  async do(restoring = false): Promise<void> {
    const project = this.getProject();
    const holder = this.recordingHolder ?? project.recordings.getRecordingHolder(this.recordingId);
    const recording = await holder?.readRecording();
    if (!holder) throw new Error('cannot delete recording');
    this.recordingHolder = holder;
    if (!recording) this.keepsFile = true;
    await inTurn(holder, async () => {
      if (!project.recordings.recordingHolders.includes(holder)) throw new Error('cannot delete removed recording');
      this.recordingId = holder.recordingId;
      // What was done before may be done again, whatever is the case by now.
      const reasonToStay = restoring ? undefined : whyRecordingMustStay(holder, this.recordingId);
      if (reasonToStay) throw new Error(reasonToStay);
      getStoredHistory().beginsNow?.(this);
      runInAction(() => {
        if (recording) {
          project.deleteSessionForDataset(recording.id);
          project.onAction({ type: 'DeleteRecordingAction', recording }, { type: 'do' });
        } else project.recordings.remove(holder.recordingId);
        project.putAsideRecording(holder, { keepsFile: this.keepsFile });
      });
    });
    await recording?.completeEffects();
  }

  async undo(): Promise<void> {
    const project = this.getProject();
    this.recordingHolder ??= project.findDeletedRecording(this.recordingId);
    const holder = requireExists(this.recordingHolder);
    const recording = this.keepsFile ? holder.recording : requireExists(await holder.readRecording());
    project.takeBackRecording(holder);
    getStoredHistory().noteRecorded?.(this);
    runInAction(() => {
      project.recordings.addRecordingHolder(
        holder,
        this.originalRecordingIndex < 0 ? undefined : this.originalRecordingIndex,
      );
      if (recording) project.onAction({ type: 'DeleteRecordingAction', recording }, { type: 'undo' });
    });
    await recording?.completeEffects();
    if (recording) return;
    holder.enableRetryOpen(); // the file may have come back
    await holder.readRecording();
  }
}
