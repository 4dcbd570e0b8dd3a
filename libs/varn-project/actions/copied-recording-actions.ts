/** Actions that add a recording which has its settings and its chart view already. */
import { localise } from 'libs/localisation/localise';
import { serializable } from 'libs/serialiser/serializable';
import { ActionType, ProjectUserAction, persistableUserAction, userActionClass } from 'libs/undohistory';
import {
  freeRecordingName,
  fullPathFromRecordingId,
  nameFromRecordingId,
} from 'libs/varn-recordings/recording-name-utils';
import { nameOfRecording } from 'libs/varn-recordings/wished-names';
import { getHost } from 'shell/host/current-host';
import { z } from 'zod';
import { ExportedRecordingSettings } from '../exported-recording-settings';
import type { FullProject } from '../project-interfaces';
import type { RecordingHolder } from '../recording-interfaces';
import {
  type Addition,
  doAddition,
  MakeRecordingAction,
  reopenRecording,
  undoAddition,
  whyAdditionMustStay,
} from './adding-recordings';
import { completeEffectsForRecordingCreation } from './new-recording';

const copied = (type: Addition['type']): Addition => ({
  type,
  add: (project, holder) => project.recordings.addRecordingHolder(holder),
  completeEffects: completeEffectsForRecordingCreation,
  cannotAdd: 'cannot create recording',
  cannotRemove: 'cannot undo creation of recording',
});

/** A new recording with the settings of another one. */
@userActionClass('c22e9448-8f55-4451-b431-f40b70303674', 'Create recording from recording')
export class CreateRecordingAction extends MakeRecordingAction<{ sourceId: string; name?: string }> {
  static schema = z.object({ sourceId: z.string(), name: z.string().optional(), recordingId: z.string().optional() });
  sourceId = '';
  name: string | undefined;
  protected readonly addition = copied('CreateRecordingAction');

  getDescriptions() {
    return { short: 'Create recording', long: `with the settings of ${nameOfRecording(this.sourceId)}` };
  }

  protected async makeRecording(): Promise<RecordingHolder> {
    const project = this.getProject();
    const source = project.recordings.getRecordingHolder(this.sourceId);
    const recording = await source?.readRecording();
    if (!source || !recording) throw new Error(`The recording "${nameOfRecording(this.sourceId)}" cannot be copied`);
    const { name: newName } = this;
    const fileName = freeRecordingName(project, newName);
    const { recordingHolder, zorbelRecording } = source.cloneZorbelRecording(false, fileName, true);
    this.recordingHolder = recordingHolder;
    recordingHolder.setRecording(await recording.clone({ newName, zorbelRecording }), recordingHolder.recordingId);
    return recordingHolder;
  }
}

/** A new recording with the settings that a file holds. */
@userActionClass('34ac4495-e245-438c-8bad-391070e7751e', 'Create recording from settings')
export class ImportRecordingSettingsAction extends MakeRecordingAction<{ filePath: string }> {
  static schema = z.object({ filePath: z.string(), recordingId: z.string().optional() });
  filePath = '';
  protected readonly addition = copied('ImportRecordingSettingsAction');

  getDescriptions() {
    return { short: 'Create recording from settings', long: this.filePath };
  }

  protected async makeRecording(): Promise<RecordingHolder> {
    const { recordings, devices } = this.getProject();
    const text = await getHost().loadText(this.filePath);
    const settings = await ExportedRecordingSettings.read(text).catch(cause => {
      const message = '${0} is damaged, or is no settings file of this program.';
      throw new Error(localise('import-settings.damaged', message, this.filePath), { cause });
    });
    const holder = recordings.makeRecordingHolder(undefined);
    this.recordingHolder = holder;
    const channels = settings.channels ?? settings.recording.channelsFromSettings();
    const zorbelRecording = await holder.createZorbelRecording(channels);
    settings.recording.id = holder.recordingId;
    const recording = await recordings.makeFromSettings(settings.recording, zorbelRecording, devices);
    // Others have their units, also those that are out of sight.
    if (!settings.channels) await settings.applyUnitsTo(recording.dataset);
    holder.setRecording(recording, holder.recordingId);
    return holder;
  }
}

interface FileInProject {
  recordingId: string;
  /** The file was put there for this: it leaves with the recording. Any other one is the user's own, and stays. */
  isCopy?: boolean;
}

const kAddedFile = copied('AddRecordingToProjectAction');

/** Takes in a recording file that lies in the project's folder. */
@persistableUserAction('AddRecordingToProjectAction')
export class AddRecordingToProjectAction extends ProjectUserAction<FullProject, FileInProject> {
  @serializable accessor recordingId = '';
  @serializable accessor isCopy = false;
  @serializable accessor numBlocksBrought: number | undefined;
  recordingHolder: RecordingHolder | undefined;

  override storeInputs({ recordingId, isCopy = false }: FileInProject): void {
    const project = this.getProject();
    fullPathFromRecordingId(project.getProjectFolderPath(), recordingId);
    if (project.recordings.getRecordingHolder(recordingId)) {
      throw new Error(`The recording "${nameFromRecordingId(recordingId)}" is in the project already`);
    }
    this.recordingId = recordingId;
    this.isCopy = isCopy;
  }
  get keepsFile(): boolean {
    return !this.isCopy;
  }
  getActionType() {
    return ActionType.CreateRecording;
  }
  getDescriptions() {
    return { short: 'Add recording to project', long: nameFromRecordingId(this.recordingId) };
  }
  override get blockUndoRedo() {
    return whyAdditionMustStay(this);
  }

  do(restoring?: boolean): Promise<void> {
    return doAddition(this, kAddedFile, restoring);
  }
  undo(): Promise<void> {
    return undoAddition(this, kAddedFile);
  }

  async makeOrRetrieveRecording(): Promise<RecordingHolder> {
    return this.recordingHolder ?? reopenRecording(this);
  }
}
