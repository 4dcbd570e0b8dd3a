import { userActionClass } from 'libs/undohistory';
import { runInAction } from 'mobx';
import { z } from 'zod';
import type { ProjectRecording, RecordingHolder } from '../recording-interfaces';
import { type Addition, MakeRecordingAction } from './adding-recordings';

/** A recording made from a file that this program has exported. */
@userActionClass('d705ada5-f4c5-46cf-a7ee-69d057855bc3', 'Import file')
export class ImportFileAction extends MakeRecordingAction<{ filePath: string }> {
  static schema = z.object({
    filePath: z.string(),
    recordingId: z.string().optional(),
    numBlocksBrought: z.number().optional(),
  });
  filePath = '';
  numBlocksBrought: number | undefined;
  protected readonly addition = kAddition;

  getDescriptions() {
    return { short: 'Import Varnel data', long: this.filePath };
  }

  protected async makeRecording(): Promise<RecordingHolder> {
    const holder = this.getProject().recordings.makeRecordingHolder(undefined);
    this.recordingHolder = holder;
    await holder.importRecording(this.filePath);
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
