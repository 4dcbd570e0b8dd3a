/** Undoable changes of a recording's subject, and of whether its signals have subjects of their own. */
import { ActionType, RecordingUserActionV2, userActionClass } from 'libs/undohistory/index';
import { z } from 'zod';
import type { RecordingOfDataset } from './dataset-types';
import { NamesAroundAction, NamesAroundActionSchema } from './signal-names';

@userActionClass('0f0f9c1e-6d5c-4a0b-9b0e-3f1b7f2f6a51', 'Set recording subject')
export class SetDatasetSubjectAction extends RecordingUserActionV2<RecordingOfDataset, { subjectName: string }> {
  static schema = z.object({
    subjectName: z.string(),
    originalSubjectName: z.string(),
    originalSignalSubjects: z.record(z.string(), z.string()).optional(),
    names: NamesAroundActionSchema.default({}),
  });
  /** As typed. */
  subjectName = '';
  originalSubjectName = '';
  /** By engine id, when each signal had a subject of its own: the action takes these away. */
  originalSignalSubjects: Record<string, string> | undefined;
  names: z.infer<typeof NamesAroundActionSchema> = {};

  override storeInputs(inputs: { subjectName: string }): void {
    super.storeInputs(inputs);
    const { subjects } = this.getRecording().dataset;
    this.originalSubjectName = subjects.allChannelsSubject.name;
    if (subjects.multiSubject) this.originalSignalSubjects = subjects.namesBySignal();
  }

  getActionType(): ActionType {
    return ActionType.Metadata;
  }
  override getDescriptions() {
    return { short: 'Set recording subject', long: `To '${this.subjectName}'` };
  }

  do(): Promise<void> {
    const { dataset } = this.getRecording();
    const change = () => dataset.subjects.setAllChannelsSubject(this.subjectName);
    return new NamesAroundAction(this.names).do(dataset, change);
  }
  undo(): Promise<void> {
    const { originalSubjectName, originalSignalSubjects } = this;
    const { dataset } = this.getRecording();
    return new NamesAroundAction(this.names).undo(dataset, () => {
      const { subjects } = dataset;
      if (originalSignalSubjects) subjects.setSubjectsBySignal(originalSubjectName, originalSignalSubjects);
      else subjects.setAllChannelsSubject(originalSubjectName);
    });
  }

  override get collapseRepeatedActions() {
    return {
      actionCanBeCollapsed: () => true,
      updateToLatestState: ({ subjectName }: SetDatasetSubjectAction) => {
        this.subjectName = subjectName;
        this.names = { before: this.names.before };
      },
    };
  }
}

@userActionClass('7a4d2b53-8c39-4a53-a6a2-52f2b1a5e0d7', 'Set multiple subjects')
export class SetMultiSubjectAction extends RecordingUserActionV2<RecordingOfDataset, { multipleSubjects: boolean }> {
  static schema = z.object({
    multipleSubjects: z.boolean(),
    originalMultipleSubjects: z.boolean(),
    names: NamesAroundActionSchema.default({}),
  });
  multipleSubjects = false;
  originalMultipleSubjects = false;
  names: z.infer<typeof NamesAroundActionSchema> = {};

  override storeInputs(inputs: { multipleSubjects: boolean }): void {
    super.storeInputs(inputs);
    this.originalMultipleSubjects = this.getRecording().dataset.subjects.multiSubject;
  }

  getActionType(): ActionType {
    return ActionType.Metadata;
  }
  override getDescriptions() {
    return { short: this.multipleSubjects ? 'Using multiple subjects' : 'Using single subject', long: '' };
  }

  do(): Promise<void> {
    const { dataset } = this.getRecording();
    const change = () => dataset.subjects.setMultiSubject(this.multipleSubjects);
    return new NamesAroundAction(this.names).do(dataset, change);
  }
  undo(): Promise<void> {
    const { dataset } = this.getRecording();
    const change = () => dataset.subjects.setMultiSubject(this.originalMultipleSubjects);
    return new NamesAroundAction(this.names).undo(dataset, change);
  }
}
