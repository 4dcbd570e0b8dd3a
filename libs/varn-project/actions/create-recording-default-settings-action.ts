import type { Deserialize } from 'libs/persistence/load';
import type { Serialize } from 'libs/persistence/save';
import type { JsonObject } from 'libs/serialiser/model-schema';
import { ActionType, ProjectUserActionV2, userActionClass } from 'libs/undohistory';
import { z } from 'zod';
import type { FullProject } from '../project-interfaces';
import type { RecordingHolder } from '../recording-interfaces';
import { type Addition, doAddition, getHolder, undoAddition, whyAdditionMustStay } from './adding-recordings';
import { addDefaultDevices, addRecording, completeEffectsForRecordingCreation } from './new-recording';

const RecordSchema = z.object({
  originalActiveSubjectSet: z.unknown().optional(),
  addedDeviceHolders: z.unknown().optional(),
  recordingId: z.string().optional(),
});

/** An empty recording with the best device that is free. */
@userActionClass('5f850388-77cc-4496-a59a-6da82f9d20ac', 'Create recording with default settings')
export class CreateRecordingDefaultSettingsAction extends ProjectUserActionV2<FullProject> {
  recordingId: string | undefined;
  recordingHolder: RecordingHolder | undefined;
  addedDeviceHolders: object[] = [];

  override storeInputs(): void {}
  getActionType() {
    return ActionType.CreateRecording;
  }
  getDescriptions() {
    return { short: 'Create recording with default settings', long: '' };
  }
  override get blockUndoRedo() {
    return whyAdditionMustStay(this);
  }

  do(restoring = false): Promise<void> {
    return doAddition(this, this.addition(restoring), restoring);
  }
  undo(): Promise<void> {
    return undoAddition(this, this.addition(false));
  }

  async makeOrRetrieveRecording(restoring: boolean): Promise<RecordingHolder> {
    if (this.recordingHolder) return this.recordingHolder;
    const holder = getHolder(this.getProject(), this.recordingId);
    this.recordingHolder = holder;
    const { recording } = await (this.recordingId === undefined ? holder.createRecording() : holder.openRecording());
    await recording.deviceManager?.completeEffects(); // by then the id is the engine's
    if (restoring && this.recordingId !== undefined) recording.id = this.recordingId;
    else this.recordingId = recording.id;
    if (this.addedDeviceHolders.length === 0) this.addedDeviceHolders = await addDefaultDevices(recording);
    return holder;
  }

  override write(serialize: Serialize): JsonObject {
    const { addedDeviceHolders, recordingId } = this;
    return { addedDeviceHolders: serialize(addedDeviceHolders), recordingId };
  }
  override read(data: JsonObject, deserialize: Deserialize): void {
    super.read(data, deserialize);
    const { originalActiveSubjectSet, addedDeviceHolders, recordingId } = RecordSchema.parse(data);
    deserialize(originalActiveSubjectSet); // not used, but later actions of an old stream may refer to it
    this.addedDeviceHolders = deserialize<object[]>(addedDeviceHolders ?? []);
    this.recordingId = recordingId;
  }

  private addition(restoring: boolean): Addition {
    return {
      type: 'CreateRecordingDefaultSettingsAction',
      add: (project, holder) => addRecording(project, holder, restoring ? this.addedDeviceHolders : []),
      completeEffects: completeEffectsForRecordingCreation,
      cannotAdd: 'cannot create recording',
      cannotRemove: 'cannot undo creation of recording',
    };
  }
}
