import { ActionType, ProjectUserActionV2, userActionClass } from 'libs/undohistory';
import { runInAction } from 'mobx';
import { z } from 'zod';
import type { FullProject } from '../project-interfaces';
import type { ProjectRecording, RecordingHolder } from '../recording-interfaces';
import { type Addition, doAddition, reopenRecording, undoAddition } from './adding-recordings';
import { whyRecordingMustStay } from './recording-blocks';

/** A recording made from a data file of the older desktop program. */
@userActionClass('d705ada5-f4c5-46cf-a7ee-69d057855bc3', 'Import file')
export class ImportFileAction extends ProjectUserActionV2<FullProject, { filePath: string }> {
  static schema = z.object({ filePath: z.string(), recordingId: z.string().optional() });
  filePath = '';
  recordingId: string | undefined;
  recordingHolder: RecordingHolder | undefined;

  getActionType() {
    return ActionType.CreateRecording;
  }
  getDescriptions() {
    return { short: 'Import Varnel data', long: this.filePath };
  }
  override get blockUndoRedo() {
    return whyRecordingMustStay(this.recordingHolder, this.recordingId);
  }

  do(restoring?: boolean): Promise<void> {
    return doAddition(this, kAddition, restoring);
  }
  undo(): Promise<void> {
    return undoAddition(this, kAddition);
  }

  async makeOrRetrieveRecording(): Promise<RecordingHolder> {
    if (this.recordingHolder) return this.recordingHolder;
    if (this.recordingId !== undefined) return reopenRecording(this);
    const holder = this.getProject().recordings.makeRecordingHolder(undefined);
    this.recordingHolder = holder;
    const { recording } = await holder.importRecording(this.filePath);
    this.recordingId = recording.id;
    return holder;
  }

  completeEffects(recording: ProjectRecording): Promise<void> {
    return completeEffects(recording);
  }
}

async function completeEffects(recording: ProjectRecording): Promise<void> {
  await recording.completeEffects();
  runInAction(() => recording.dataset.sendDelayedEvents({ discardSignalsChangedEvents: true }));
  await recording.completeEffects();
  await recording.reconnectToDeviceAsync(false);
  await recording.completeEffects(); // the settings of the devices are fetched after that
}

const kAddition: Addition = {
  type: 'ImportFileAction',
  add: (project, holder) => project.recordings.addRecordingHolder(holder),
  completeEffects,
  cannotRemove: 'cannot find recording to delete',
};
