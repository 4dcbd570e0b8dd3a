import { ActionType, recordingAction, userAction } from 'libs/undohistory/index';
import type { DeviceProxyId } from 'libs/zorbel-sys/zorbel-types';
import { action, observable, observableRef } from 'mobx';
import { z } from 'zod';
import type { Dataset } from './dataset';
import type { DatasetDeviceManager, RecordingOfDataset } from './dataset-types';
import { OutputSubject, OutputSubjectSchema, type StoredOutputSubject } from './output-subject';
import { requireRecordingOfDataset } from './recording-lookup';
import type { Signal } from './signal';
import { requireZorbelId } from './signal-id';
import { SetDatasetSubjectAction, SetMultiSubjectAction } from './subject-actions';
import { SubjectDescriptor, SubjectDescriptorSchema } from './subject-descriptor';
import { SubjectsCollection, SubjectsCollectionSchema } from './subjects-collection';
import type { Tag } from './tags';

/** Stored numbers: never change one. */
export enum DatasetSubjectsVersions {
  First = 1,
  UseReadWrite = 2,
  Latest = 2,
}

const fields = {
  allChannelsSubject: SubjectDescriptorSchema,
  collection: SubjectsCollectionSchema,
  multiSubject: z.boolean(),
  signalSubjects: z.record(z.string(), SubjectDescriptorSchema.nullish()),
  outputSubjects: z.array(OutputSubjectSchema).optional(),
};

export const DatasetSubjectsSchema = z.discriminatedUnion('version', [
  z.object({ state: z.object(fields).partial(), version: z.literal(DatasetSubjectsVersions.First) }),
  z.object({ ...fields, version: z.literal(DatasetSubjectsVersions.UseReadWrite) }),
]);

export type StoredDatasetSubjects = z.infer<typeof DatasetSubjectsSchema>;

/**
 * The subjects of a recording: one for all recorded signals, or one for each. Calculated signals get theirs from the
 * engine. Stimulator outputs can have subjects too, which their annotations carry.
 */
export class DatasetSubjects {
  /** Shared by all recorded signals unless each has its own. */
  @observableRef accessor allChannelsSubject = new SubjectDescriptor();
  @observable accessor multiSubject = false;
  collection = new SubjectsCollection();
  /** What each recorded signal had before all got the same subject, by engine id. */
  readonly signalSubjects = observable.map<string, SubjectDescriptor>(undefined, { deep: false });
  /** Only those that were given a subject. They are there, and can be changed, before the devices are connected. */
  @observableRef accessor outputSubjects: readonly OutputSubject[] = [];
  private dataset: Dataset | undefined;

  static read(record: StoredDatasetSubjects): DatasetSubjects {
    const stored = 'state' in record ? record.state : record;
    const subjects = new DatasetSubjects();
    const { allChannelsSubject, collection, signalSubjects = {}, outputSubjects = [] } = stored;
    if (allChannelsSubject) subjects.allChannelsSubject = SubjectDescriptor.read(allChannelsSubject);
    if (collection) subjects.collection = SubjectsCollection.read(collection);
    subjects.multiSubject = stored.multiSubject ?? false;
    for (const [id, subject] of Object.entries(signalSubjects)) {
      if (subject) subjects.signalSubjects.set(id, SubjectDescriptor.read(subject));
    }
    subjects.outputSubjects = outputSubjects.map(record => subjects.readOutput(record));
    return subjects;
  }

  write(signalSubjects: Iterable<readonly [string, SubjectDescriptor]> = this.signalSubjects): StoredDatasetSubjects {
    return {
      allChannelsSubject: this.allChannelsSubject.write(),
      collection: this.collection.write(),
      multiSubject: this.multiSubject,
      signalSubjects: Object.fromEntries([...signalSubjects].map(([id, subject]) => [id, subject.write()])),
      outputSubjects: this.outputSubjects.map(output => output.write()),
      version: DatasetSubjectsVersions.Latest,
    };
  }

  /** For a dataset without the engine's file, which has the present subjects of signals: they are remembered here as well. */
  writeSettings(): StoredDatasetSubjects {
    const own = this.multiSubject ? this.signals.recorded : [];
    return this.write([...this.signalSubjects, ...own.map(({ id, subject }) => [id.zorbelId ?? '', subject] as const)]);
  }

  setDependencies(dataset: Dataset): void {
    this.dataset = dataset;
  }

  /** For a new dataset. The signals of a copied one have their subjects already. */
  onCreate(): void {
    this.datasetInUse.setSubjects(() => this.allChannelsSubject);
    this.collection.add('');
  }

  onLoad(): void {}

  // Subjects and their signals

  /** Each once, in the order of the signals. An unused input that nobody was named for belongs to nobody. */
  getSubjects(includeUnassigned: boolean): SubjectDescriptor[] {
    const candidates = this.multiSubject
      ? this.signals.all.filter(signal => signal.subject.hasSubject || !signal.isUnused).map(({ subject }) => subject)
      : [this.allChannelsSubject];
    const firstByName = new Map<string, SubjectDescriptor>();
    for (const subject of candidates) {
      if ((includeUnassigned || subject.hasSubject) && !firstByName.has(subject.name)) {
        firstByName.set(subject.name, subject);
      }
    }
    return [...firstByName.values()];
  }

  get items(): SubjectDescriptor[] {
    return this.getSubjects(true);
  }
  get userDefinedSubjects(): SubjectDescriptor[] {
    return this.getSubjects(false);
  }
  /** Those that signals get back when the user chooses the other mode again. */
  get rememberedSubjects(): SubjectDescriptor[] {
    return this.multiSubject ? [this.allChannelsSubject] : [...this.signalSubjects.values()];
  }
  get subjectDisplayNames(): string[] {
    return this.items.map(subject => subject.displayName);
  }
  get userDefinedSubjectDisplayNames(): string[] {
    return this.userDefinedSubjects.map(subject => subject.displayName);
  }

  /** Without a name, all signals. */
  getSubjectChannels(subject: string | undefined): Signal[] {
    return this.signals.all.filter(signal => this.hasSignal(subject, signal));
  }

  hasSignal(subject: string | undefined, signal: Signal): boolean {
    return this.isWholeRecording(subject) || signal.subject.nameMatches(subject);
  }

  signalsBySubject(): Map<string, Signal[]> {
    const bySubject = new Map<string, Signal[]>();
    for (const signal of this.signals.all) {
      const { name } = signal.subject;
      const signals = bySubject.get(name);
      if (signals) signals.push(signal);
      else bySubject.set(name, [signal]);
    }
    return bySubject;
  }

  get tagsCommonToAllSubjects(): readonly Tag[] {
    return this.datasetInUse.metadata.tags;
  }
  doesTagExistInSet(tag: Tag, tags: readonly Tag[] | undefined): boolean {
    return tags?.some(({ name }) => name === tag.name) ?? false;
  }

  /** The one subject of all recorded signals; whatever subjects they had are gone. */
  @action setAllChannelsSubject(name: string): void {
    this.allChannelsSubject = new SubjectDescriptor(name);
    const changesMode = this.multiSubject;
    this.multiSubject = false;
    this.datasetInUse.setSubjects(() => this.allChannelsSubject, changesMode);
  }

  /** On the way to one subject for all, each signal's subject is remembered for the way back. */
  @action setMultiSubject(multiple: boolean): void {
    if (multiple === this.multiSubject) return;
    if (!multiple) {
      for (const { id, subject } of this.signals.recorded) this.signalSubjects.set(requireZorbelId(id) ?? '', subject);
    }
    this.datasetInUse.setSubjects(signal => this.storedSubjectOf(signal, multiple), true);
    this.multiSubject = multiple;
  }

  /** As it is remembered here: the engine may not know it yet. */
  storedSubjectOf({ id }: Signal, hasItsOwn = this.multiSubject): SubjectDescriptor {
    if (!hasItsOwn) return this.allChannelsSubject;
    return this.signalSubjects.get(requireZorbelId(id) ?? '') ?? this.collection.add('');
  }

  /** Another input may have its number by the time it comes back. */
  signalWent(signal: Signal): void {
    const id = signal.id.zorbelId ?? '';
    signal.ownSubject = this.signalSubjects.get(id);
    this.signalSubjects.delete(id);
  }
  signalCame(signal: Signal): void {
    if (signal.ownSubject) this.signalSubjects.set(signal.id.zorbelId ?? '', signal.ownSubject);
    signal.ownSubject = undefined;
    if (!this.multiSubject) signal.putSubject(this.allChannelsSubject);
  }

  /** The subject of each recorded signal, by engine id. */
  namesBySignal(): Record<string, string> {
    return Object.fromEntries(
      this.signals.recorded.map(({ id, subject }) => [requireZorbelId(id) ?? '', subject.name]),
    );
  }

  /** The subject of the recording is remembered beside them, and so are those of an earlier switch to one subject. */
  @action setSubjectsBySignal(allChannelsSubject: string, names: Record<string, string>): void {
    this.allChannelsSubject = new SubjectDescriptor(allChannelsSubject);
    this.datasetInUse.setSubjects(
      signal => this.collection.add(names[requireZorbelId(signal.id) ?? ''] ?? ''),
      !this.multiSubject,
    );
    this.multiSubject = true;
  }

  // Subjects of outputs

  /** One for each output that the devices have now, also for those without a subject. */
  getAllOutputSubjects(): OutputSubject[] {
    const deviceManager = this.dataset?.deviceManagerRef;
    if (!deviceManager) return [];
    return deviceManager.deviceProxies.flatMap(({ id, lastUsedPhysicalDeviceInfo }) =>
      Array.from(
        { length: lastUsedPhysicalDeviceInfo.numAnalogOutputs },
        (_, outputIndex) =>
          this.find({ deviceProxyId: id, outputIndex }) ??
          new OutputSubject(this, deviceManager, id, outputIndex, new SubjectDescriptor()),
      ),
    );
  }

  getOutputsForSubject(subject: string | undefined): OutputSubject[] {
    const outputs = this.getAllOutputSubjects();
    return this.isWholeRecording(subject) ? outputs : outputs.filter(output => output.subject.nameMatches(subject));
  }

  getSubjectForOutput(deviceProxyId: DeviceProxyId, outputIndex: number): SubjectDescriptor {
    const output = this.getAllOutputSubjects().find(one => one.isSameOutput({ deviceProxyId, outputIndex }));
    return output?.subject ?? new SubjectDescriptor();
  }

  /**
   * Whom the marks of an output's stimuli belong to. An output may still have the subject of another recording, and nothing here
   * would show a mark of somebody without signals.
   */
  getSubjectForMarksOfOutput(deviceProxyId: DeviceProxyId, outputIndex: number): string {
    const subject = this.getSubjectForOutput(deviceProxyId, outputIndex);
    return this.signals.items.some(signal => signal.subject.equals(subject)) ? subject.name : '';
  }

  setOutputSubjects(outputSubjects: readonly OutputSubject[]): void {
    this.outputSubjects = outputSubjects;
  }

  /** Forgets outputs whose device is gone, as far as that is known, or whose subject no signal has any more. */
  syncOutputSubjects(): void {
    const deviceManager = this.dataset?.deviceManagerRef;
    this.outputSubjects = this.outputSubjects.filter(
      ({ subject, deviceProxyId }) =>
        (!deviceManager || deviceManager.findProxyFromId(deviceProxyId)) &&
        this.signals.items.some(signal => signal.subject.equals(subject)),
    );
  }

  /** Does nothing while recorded signals still have the former name. */
  @action renameOutputSubject(from: SubjectDescriptor, to: SubjectDescriptor): void {
    if (this.signals.recorded.some(({ subject }) => subject.equals(from))) return;
    for (const output of this.outputSubjects) if (output.subject.equals(from)) output.subject = to;
  }

  readOutput(record: StoredOutputSubject): OutputSubject {
    return OutputSubject.read(this, this.dataset?.deviceManagerRef, record);
  }

  get deviceManager(): DatasetDeviceManager {
    const deviceManager = this.dataset?.deviceManagerRef;
    if (!deviceManager) throw new Error('No device manager reference found');
    return deviceManager;
  }

  // Undoable changes

  @userAction uaSetAllChannelsSubject(subjectName: string) {
    const recording = requireRecordingOfDataset(this.datasetInUse);
    return new SetDatasetSubjectAction({ recording, inputs: { subjectName } });
  }

  @userAction uaSetMultiSubject(multipleSubjects: boolean) {
    const recording = requireRecordingOfDataset(this.datasetInUse);
    return new SetMultiSubjectAction({ recording, inputs: { multipleSubjects } });
  }

  @recordingAction({
    actionUuid: 'c34dcee3-b11c-46e9-857d-36bc6ab34e43',
    actionName: 'Set output subject',
    actionType: ActionType.Metadata,
    schema: z.object({ outputSubject: OutputSubjectSchema, previousSubject: SubjectDescriptorSchema.optional() }),
    store(this: DatasetSubjects, output: OutputSubject, subject: SubjectDescriptor) {
      const inputs = {
        outputSubject: output.withNewSubject(subject).write(),
        previousSubject: this.find(output)?.subject.write(),
      };
      return { recording: requireRecordingOfDataset(this.datasetInUse), inputs };
    },
    getTarget: ({ recording }: { recording: RecordingOfDataset }) => recording.dataset.subjects,
    do: ({ target, outputSubject }) => target.replaceOutputSubject(target.readOutput(outputSubject)),
    undo: ({ target, outputSubject, previousSubject }) => {
      const output = target.readOutput(outputSubject);
      if (previousSubject) target.replaceOutputSubject(output.withNewSubject(SubjectDescriptor.read(previousSubject)));
      else target.outputSubjects = target.outputSubjects.filter(one => !one.isSameOutput(output));
    },
    getDescriptions: ({ target, outputSubject }) => {
      const { deviceProxy, outputIndex, subject } = target.readOutput(outputSubject);
      return {
        short: `Set subject for ${deviceProxy.displayName} Output ${outputIndex + 1}`,
        long: subject.displayName,
      };
    },
  })
  uaSetOutputSubject(_output: OutputSubject, _subject: SubjectDescriptor): void {}

  /** The object that stands for the output stays the same, so that views of it see the new subject. */
  private replaceOutputSubject(output: OutputSubject): void {
    const existing = this.find(output);
    if (existing) existing.subject = output.subject;
    else this.outputSubjects = [...this.outputSubjects, output];
  }

  private find(output: Pick<OutputSubject, 'deviceProxyId' | 'outputIndex'>): OutputSubject | undefined {
    return this.outputSubjects.find(one => one.isSameOutput(output));
  }

  private isWholeRecording(subject: string | undefined): subject is undefined {
    return subject === undefined || (!this.multiSubject && this.allChannelsSubject.nameMatches(subject));
  }

  private get datasetInUse(): Dataset {
    if (!this.dataset) throw new Error('The subjects have no dataset yet');
    return this.dataset;
  }
  private get signals() {
    return this.datasetInUse.signals;
  }
}
