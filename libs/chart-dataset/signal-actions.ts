/** Everything that a user can change of a signal. */
import type { Deserialize } from 'libs/persistence/load';
import type { Serialize } from 'libs/persistence/save';
import type { JsonObject } from 'libs/serialiser/model-schema';
import { ActionType, RecordingUserActionV2, userActionClass } from 'libs/undohistory/index';
import { requireExists } from 'libs/utility/assert';
import { getStoredHistory } from 'libs/varn-project/actions/stored-history';
import { z } from 'zod';
import type { RecordingOfDataset } from './dataset-types';
import { OutputSubjectSchema, type StoredOutputSubject } from './output-subject';
import type { Signal } from './signal';
import { SignalId, SignalIdSchema } from './signal-id';
import { NamesAroundAction, NamesAroundActionSchema } from './signal-names';
import { SubjectDescriptor, SubjectDescriptorSchema } from './subject-descriptor';

abstract class SignalAction<Inputs extends { signalId: SignalId }> extends RecordingUserActionV2<
  RecordingOfDataset,
  Inputs
> {
  /**
   * Only the id is kept. The getters below look up the dataset and the signal again at each
   * access, so the action works on the objects that the recording has at that moment. storeInputs
   * or read must set the id before the signal is used.
   */
  signalId = new SignalId();

  protected get dataset() {
    return this.getRecording().dataset;
  }
  protected get signal(): Signal {
    return requireExists(this.dataset.signals.get(this.signalId));
  }
}

interface SubjectInputs {
  signalId: SignalId;
  subject: SubjectDescriptor;
  originalSubject: SubjectDescriptor;
  isRename: boolean;
}

@userActionClass('4c1d7f0a-93c5-4c0c-8f59-0b6f1f4a7d21', 'Set signal subject')
export class SetSignalSubjectAction extends SignalAction<SubjectInputs> {
  subject = new SubjectDescriptor();
  originalSubject = new SubjectDescriptor();
  /** The outputs of the subject follow with its last signal. When a signal only gets another subject, they do not. */
  private isRename = false;
  /** The action may take subjects away from outputs. */
  originalOutputSubjects: readonly StoredOutputSubject[] = [];
  private names = new NamesAroundAction();

  private static readonly stored = z.object({
    signalId: SignalIdSchema,
    subject: SubjectDescriptorSchema,
    originalSubject: SubjectDescriptorSchema,
    originalOutputSubjects: z.array(OutputSubjectSchema),
    names: NamesAroundActionSchema.optional(),
    isRename: z.boolean().optional(),
  });

  /**
   * Must run before do: the outputs are taken from the dataset as they are now, and undo puts this
   * list back. The id is cloned because the signal's own instance goes on changing when the engine
   * sends ids or names.
   */
  override storeInputs({ signalId, subject, originalSubject, isRename }: SubjectInputs): void {
    this.signalId = signalId.clone();
    this.subject = SubjectDescriptor.from(subject);
    this.originalSubject = SubjectDescriptor.from(originalSubject);
    this.isRename = isRename;
    this.originalOutputSubjects = this.dataset.subjects.outputSubjects.map(output => output.write());
  }

  /**
   * A false isRename leaves no key in the record, and read turns the missing key into false again.
   */
  override write(): JsonObject {
    return {
      signalId: this.signalId.write(),
      subject: this.subject.write(),
      originalSubject: this.originalSubject.write(),
      originalOutputSubjects: this.originalOutputSubjects,
      names: this.names.write(),
      ...(this.isRename && { isRename: true }),
    };
  }
  /**
   * The whole record is parsed before the first field of this class is set, so one that does not
   * fit throws and leaves them as they were. The outputs stay plain records until undo makes
   * objects of them.
   */
  override read(data: JsonObject, deserialize: Deserialize): void {
    super.read(data, deserialize);
    const stored = SetSignalSubjectAction.stored.parse(data);
    this.signalId = SignalId.read(stored.signalId);
    this.subject = SubjectDescriptor.read(stored.subject);
    this.originalSubject = SubjectDescriptor.read(stored.originalSubject);
    this.originalOutputSubjects = stored.originalOutputSubjects;
    this.names = new NamesAroundAction(stored.names);
    this.isRename = stored.isRename ?? false;
  }

  getActionType(): ActionType {
    return ActionType.Metadata;
  }
  override getDescriptions() {
    const { displayName } = this.signal;
    return this.subject.hasSubject
      ? { short: 'Set subject', long: `${this.subject.displayName} on ${displayName}` }
      : { short: 'Remove subject', long: `${this.originalSubject.displayName} from ${displayName}` };
  }

  /**
   * The order matters: syncOutputSubjects comes last, so that it meets the signal's new subject
   * and, in a rename, outputs that already have the new name. Called earlier, it would find
   * outputs of a subject that may have no signal left.
   */
  do(): Promise<void> {
    return this.names.do(this.dataset, () => {
      const { subjects } = this.dataset;
      this.signal.setSubject(this.subject);
      if (this.isRename) subjects.renameOutputSubject(this.originalSubject, this.subject);
      subjects.syncOutputSubjects();
    });
  }
  /**
   * Restores the outputs from the list taken in storeInputs instead of turning the rename back.
   * This one way serves a rename, a change to another subject and a removal alike.
   */
  undo(): Promise<void> {
    return this.names.undo(this.dataset, () => {
      this.signal.setSubject(this.originalSubject);
      const { subjects } = this.dataset;
      subjects.setOutputSubjects(this.originalOutputSubjects.map(record => subjects.readOutput(record)));
    });
  }

  /**
   * Marks go along when a subject gets another name. Done again after a crash, the step would take those along that were made
   * since, when somebody else had the name.
   */
  override async postExecuteComplete(restoring = false): Promise<void> {
    const { dataset } = this;
    // Example: 'A' becomes 'B' on the last signal that had 'A'. Now 'A' is gone and the snapshots
    // are saved. If a second signal still has 'A', both subjects are there and nothing is saved.
    const isGone = (subject: SubjectDescriptor) =>
      !dataset.signals.items.some(signal => signal.subject.equals(subject));
    // Both subjects are tested because do can leave the original one without signals, and undo the
    // new one. A recording without blocks needs no snapshots.
    if (restoring || dataset.getNumberOfBlocks() === 0 || ![this.subject, this.originalSubject].some(isGone)) return;
    await getStoredHistory().saveSnapshots?.();
  }
}

/**
 * For actions that change one number of a signal. The schemas of the subclasses list only their
 * numbers, so the id is converted to and from its stored form here.
 */
abstract class SignalSettingAction<Inputs extends { signalId: SignalId }> extends SignalAction<Inputs> {
  override read(data: JsonObject, deserialize: Deserialize): void {
    super.read(data, deserialize);
    // The schema drops all keys that it does not name, so the full record can be parsed once more
    // for its id alone.
    this.signalId = SignalId.read(z.object({ signalId: SignalIdSchema }).parse(data).signalId);
  }
  override write(serialize: Serialize): JsonObject {
    return { ...super.write(serialize), signalId: this.signalId.write() };
  }
  getActionType(): ActionType {
    return ActionType.Setting;
  }
}

interface ColorInputs {
  signalId: SignalId;
  colorIndex: number;
  originalColorIndex: number;
}

@userActionClass('a8b2f5c6-1d64-4f0e-b0b7-5f3c2d9e8a10', 'Change signal color')
export class SetSignalColorAction extends SignalSettingAction<ColorInputs> {
  static schema = z.object({ colorIndex: z.number(), originalColorIndex: z.number() });
  colorIndex = 0;
  originalColorIndex = 0;

  override getDescriptions() {
    const { displayName, subject } = this.signal;
    const ofSubject = this.dataset.subjects.multiSubject ? ` in subject '${subject.displayName}'` : '';
    return { short: 'Change signal color', long: `For signal '${displayName}'${ofSubject}` };
  }
  /**
   * Sets a stored index that does not depend on the present one, so doing it twice ends with the
   * same color.
   */
  do(): void {
    this.signal.setColorIndex(this.colorIndex);
  }
  undo(): void {
    this.signal.setColorIndex(this.originalColorIndex);
  }
}

/**
 * Both modes combine SignalEventDisplayModeFlags: 1 is the trace, 2 the event markers, 3 both and
 * 0 neither. The whole mode is stored, so undo brings back both flags at once.
 */
interface EventDisplayModeInputs {
  signalId: SignalId;
  eventDisplayMode: number;
  originalEventDisplayMode: number;
}

@userActionClass('e61f0b8d-7a2e-4d35-9c44-2b8a6e0f1c93', 'Change event display mode')
export class SetSignalEventDisplayModeAction extends SignalSettingAction<EventDisplayModeInputs> {
  static schema = z.object({ eventDisplayMode: z.number(), originalEventDisplayMode: z.number() });
  eventDisplayMode = 0;
  originalEventDisplayMode = 0;

  override getDescriptions() {
    return { short: 'Change event display mode', long: `For signal '${this.signal.displayName}'` };
  }
  do(): void {
    this.signal.setEventDisplayMode(this.eventDisplayMode);
  }
  undo(): void {
    this.signal.setEventDisplayMode(this.originalEventDisplayMode);
  }
}

interface RenameInputs {
  signalId: SignalId;
  displayName: string;
  requestedName: string;
  newRequestedName: string;
  subject: SubjectDescriptor;
}

/** Stored numbers: never change one. */
export enum RenameSignalVersions {
  First = 1,
  RequestedName = 2,
  /**
   * Another name for the newest number, not a third version. write stamps it on each record, so a
   * new version needs its own number, a schema in the union and a step in upgrade.
   */
  Latest = 2,
}

const identities = {
  oldSignalId: SignalIdSchema,
  newSignalId: SignalIdSchema,
  subject: SubjectDescriptorSchema.optional(),
  names: NamesAroundActionSchema.optional(),
};
/**
 * The version number picks the schema to check against, and a record with an unknown number is
 * refused. upgrade narrows the type by the same field.
 */
const RenameSchema = z.discriminatedUnion('renameSignalVersion', [
  z.object({
    ...identities,
    originalSignalName: z.string(),
    signalName: z.string(),
    renameSignalVersion: z.literal(RenameSignalVersions.First),
  }),
  z.object({
    ...identities,
    oldDisplayName: z.string(),
    oldRequestedName: z.string(),
    newRequestedName: z.string(),
    renameSignalVersion: z.literal(RenameSignalVersions.RequestedName),
  }),
]);
type StoredRename = z.infer<typeof RenameSchema>;

/** The engine may give another name than the one asked for, to keep names unique. Undo asks for the one asked for before. */
@userActionClass('17d4c3a9-5e80-4b6f-8d2a-c9f07b1e6a54', 'Rename signal')
export class RenameSignalAction extends RecordingUserActionV2<RecordingOfDataset, RenameInputs> {
  oldSignalId = new SignalId();
  /** As the signal is known once it has the name. */
  newSignalId = new SignalId();
  /**
   * Used for the description only. Undo does not ask for it, since the engine may have altered it
   * to keep names unique.
   */
  oldDisplayName = '';
  oldRequestedName = '';
  newRequestedName = '';
  subject: SubjectDescriptor | undefined;
  private names = new NamesAroundAction();

  /**
   * Both ids start as copies of the same one, and do replaces newSignalId once the rename is
   * through.
   */
  override storeInputs({ signalId, displayName, requestedName, newRequestedName, subject }: RenameInputs): void {
    this.oldSignalId = signalId.clone();
    this.newSignalId = signalId.clone();
    this.oldDisplayName = displayName;
    this.oldRequestedName = requestedName;
    this.newRequestedName = newRequestedName;
    // Kept as the same object: collapseRepeatedActions compares subjects by identity, so two
    // renames merge only when they share this object or both have none.
    this.subject = subject;
  }

  override write(): JsonObject {
    return {
      oldSignalId: this.oldSignalId.write(),
      newSignalId: this.newSignalId.write(),
      oldDisplayName: this.oldDisplayName,
      oldRequestedName: this.oldRequestedName,
      newRequestedName: this.newRequestedName,
      subject: this.subject?.write(),
      names: this.names.write(),
      renameSignalVersion: RenameSignalVersions.Latest,
    };
  }
  override read(data: JsonObject, deserialize: Deserialize): void {
    super.read(data, deserialize);
    const stored = RenameSignalAction.upgrade(RenameSchema.parse(data));
    this.oldSignalId = SignalId.read(stored.oldSignalId);
    this.newSignalId = SignalId.read(stored.newSignalId);
    this.oldDisplayName = stored.oldDisplayName;
    this.oldRequestedName = stored.oldRequestedName;
    this.newRequestedName = stored.newRequestedName;
    this.subject = stored.subject && SubjectDescriptor.read(stored.subject);
    this.names = new NamesAroundAction(stored.names);
  }

  /**
   * A first-version record with originalSignalName 'A' and signalName 'B' gets oldDisplayName 'A'
   * and newRequestedName 'B'. The name asked for before is the userName in the stored old id, or
   * empty when there is none. The version stands after the spread, so that it replaces the old
   * number that is still in the copied fields.
   */
  static upgrade(record: StoredRename): Exclude<StoredRename, { originalSignalName: string }> {
    if (record.renameSignalVersion !== RenameSignalVersions.First) return record;
    const { originalSignalName, signalName, ...same } = record;
    return {
      ...same,
      oldDisplayName: originalSignalName,
      oldRequestedName: SignalId.read(record.oldSignalId).userName ?? '',
      newRequestedName: signalName,
      renameSignalVersion: RenameSignalVersions.RequestedName,
    };
  }

  getActionType(): ActionType {
    return ActionType.Metadata;
  }
  override getDescriptions() {
    const names = `${this.oldDisplayName} to ${this.newRequestedName}`;
    const subjectName = this.subject?.inputFieldName;
    return { short: 'Rename signal', long: subjectName ? `In subject ${subjectName} from ${names}` : `From ${names}` };
  }

  async do(): Promise<void> {
    const { dataset } = this.getRecording();
    const signal = requireExists(dataset.signals.get(this.oldSignalId));
    // A calculated signal has its name only when the calculation was taken up again.
    await this.names.do(dataset, () => dataset.signals.setSignalName(this.oldSignalId, this.newRequestedName));
    // Read only when the rename has completed, so that the copy has what the signal's id became by
    // then. Being a clone, it does not follow later changes of the signal.
    this.newSignalId = signal.id.clone();
  }
  undo(): Promise<void> {
    const { dataset } = this.getRecording();
    return this.names.undo(dataset, () => dataset.signals.setSignalName(this.newSignalId, this.oldRequestedName));
  }

  /**
   * Merges a rename with the next one when that starts from the signal as this one left it. 'A' to
   * 'B' and then 'B' to 'C' become 'A' to 'C': the old id and the old names stay, so a single undo
   * leads back to 'A'.
   */
  override get collapseRepeatedActions() {
    return {
      actionCanBeCollapsed: (newer: RenameSignalAction) =>
        newer.recordingId === this.recordingId &&
        this.newSignalId.equals(newer.oldSignalId) &&
        newer.subject === this.subject,
      updateToLatestState: ({ newRequestedName, newSignalId }: RenameSignalAction) => {
        this.newRequestedName = newRequestedName;
        this.newSignalId = newSignalId;
        this.names = this.names.goOn();
      },
    };
  }
}
