/*
 * Keeps the ordered list of recording holders of one project: it reads and writes the list for the
 * settings, opens the recordings in groups, adds and removes them, and answers questions about
 * them. A holder stands in the list whether or not its recording is open; lookups by id go over
 * the holders, while those that hand out recordings skip the ones without. Dependencies are kept
 * here for holders that are made later and also passed on to those already in the list. The
 * methods here replace the list instead of changing it in place, because observers only notice a
 * new reference.
 */
import type { Dataset } from 'libs/chart-dataset/dataset';
import type { DevicesImpl } from 'libs/varn-devices/devices';
import type { ProjectEvent } from 'libs/varn-project/project-events';
import { type FullProject, requireFullProject } from 'libs/varn-project/project-interfaces';
import type { ProjectRecordings, RecordingHolderDependencies } from 'libs/varn-project/recording-interfaces';
import { Recording } from 'libs/varn-recordings/recording';
import { getNotificationsStore } from 'libs/varn-state/notifications-store';
import { getUIStore } from 'libs/varn-state/ui-store-access';
import type { ZorbelRecordingImpl } from 'libs/zorbel/zorbel-recording';
import { action, observableRef, runInAction } from 'mobx';
import { z } from 'zod';
import { RecordingHolder, RecordingHolderSchema } from './recording-holder';
import { withRecordingsMetadata } from './with-recordings-metadata';

/** Stored number: never change it. */
const kVersion = 1;

/**
 * The size of a group in openAllRecordings: 60 holders make groups of 25, 25 and 10.
 */
const kOpenedTogether = 25;

/**
 * With another version number parse throws, so read gives either a whole list or none.
 */
export const RecordingsSchema = z.object({
  state: z.object({ recordingHolders: z.array(RecordingHolderSchema) }),
  version: z.literal(kVersion),
});

/** The recordings of a project in the order in which the user sees them. */
export class RecordingsBase implements Omit<ProjectRecordings, 'allSubjects'> {
  /** Replaced as a whole. */
  @observableRef accessor recordingHolders: readonly RecordingHolder[] = [];
  /**
   * Undefined until setDependencies; getLatestRecordingId then hands back the id it was given.
   */
  project: FullProject | undefined;
  devices: DevicesImpl | undefined;
  private showDevicesUI: unknown;
  /**
   * Partial, because holders can be made before anything is known. Each new holder gets what is in
   * here at that moment.
   */
  private holderDependencies: Partial<RecordingHolderDependencies> = {};

  write(): z.infer<typeof RecordingsSchema> {
    return { state: { recordingHolders: this.recordingHolders.map(holder => holder.write()) }, version: kVersion };
  }

  // Dependencies

  setRecordingHolderDependencies(dependencies: RecordingHolderDependencies): void {
    this.holderDependencies = dependencies;
    for (const holder of this.recordingHolders) holder.setDependencies(dependencies);
  }
  followProjectFolder(projectFolderPath: string): void {
    // A new object, since the old one came from the caller of setRecordingHolderDependencies and
    // must not change under its hands.
    this.holderDependencies = { ...this.holderDependencies, projectFolderPath };
    for (const holder of this.recordingHolders) holder.followProjectFolder(projectFolderPath);
  }
  setDependencies(project: object, devices: unknown, showDevicesUI?: unknown): void {
    this.project = requireFullProject(project);
    this.devices = devices as DevicesImpl;
    // Reaches only recordings that come in later, through addRecordingHolder or makeFromSettings;
    // those already in the list are not told.
    this.showDevicesUI = showDevicesUI;
  }

  // Looking up

  get openedRecordings(): readonly Recording[] {
    // An empty array adds nothing in flatMap, so holders without an open recording drop out and
    // the others keep their order.
    return this.recordingHolders.flatMap(({ recording }) => recording ?? []);
  }
  get allRecordings(): readonly Recording[] {
    return this.openedRecordings;
  }
  get anyAreSampling(): boolean {
    return this.openedRecordings.some(({ isSampling }) => isSampling);
  }
  /** It has its units, be it that it only monitors. */
  otherThatSamples(recording: Recording | undefined): Recording | undefined {
    // Without a recording to leave out, the first one that samples is the answer.
    return this.openedRecordings.find(other => other.id !== recording?.id && other.isSampling);
  }
  /** What happens now is kept in its data. */
  otherThatRecords(recording: Recording | undefined): Recording | undefined {
    return this.openedRecordings.find(
      other => other.id !== recording?.id && other.isRecording && !other.isBeingStopped,
    );
  }
  contains(recordingId: string): boolean {
    return this.getRecordingHolder(recordingId) !== undefined;
  }
  getRecordingHolder(recordingId: string): RecordingHolder | undefined {
    return this.recordingHolders.find(holder => holder.recordingId === recordingId);
  }
  getIndexOfRecording(recordingId: string): number {
    // Gives -1 for an unknown id. That must not become the orderIndex of addRecordingHolder:
    // toSpliced counts negative numbers from the end, so the holder would land before the last
    // one.
    return this.recordingHolders.findIndex(holder => holder.recordingId === recordingId);
  }
  getRecordingHolderByStorage(storage: object): RecordingHolder | undefined {
    // Compared by identity, and storage is only read from holders that have opened theirs.
    return this.recordingHolders.find(holder => holder.hasOpenedStorage && holder.storage === storage);
  }
  /** Only when it is open. */
  get(datasetId: string): Recording | undefined {
    return this.getRecordingHolder(datasetId)?.recording;
  }
  /** After all renames. */
  getLatestRecordingId(recordingId: string): string {
    return this.project?.datasetPaths.getLatestRecordingId(recordingId) ?? recordingId;
  }

  // Coming and going

  /**
   * One after the other, while the engine opens the next files. Those that cannot be opened are reported, and the others
   * open all the same.
   */
  async openAllRecordings(): Promise<void> {
    // The groups are fixed at the start; a holder that is added during the opening is not read
    // here.
    const groups: RecordingHolder[][] = [];
    for (let first = 0; first < this.recordingHolders.length; first += kOpenedTogether) {
      groups.push(this.recordingHolders.slice(first, first + kOpenedTogether));
    }
    // The default group covers the step past the last one. The result is false, undefined or a
    // function, hence the check before letGo is called.
    const openAhead = async (group: RecordingHolder[] = []) =>
      group.length > 0 && this.holderDependencies.datasetPaths?.openAhead(group.map(({ recordingId }) => recordingId));
    let next = openAhead(groups[0]);
    for (const [index, group] of groups.entries()) {
      // The order keeps at most two groups held: while the second is read, the third is being
      // opened, and the second is let go after its last read.
      const letGo = await next;
      next = openAhead(groups[index + 1]);
      for (const holder of group) await holder.readRecording();
      if (letGo) letGo();
    }
  }

  makeRecordingHolder(recordingId?: string): RecordingHolder {
    // Not in the list until it is given to addRecordingHolder.
    return new RecordingHolder({ ...this.holderDependencies, recordingId });
  }
  addExisting(recording: Recording, orderIndex?: number): boolean {
    return this.addRecordingHolder(new RecordingHolder({ ...this.holderDependencies, recording }), orderIndex);
  }
  /** Answers whether the project had a recording with this id, which then stays. */
  @action addRecordingHolder(holder: RecordingHolder, orderIndex = this.recordingHolders.length): boolean {
    // Lookups stop at the first match, so a second holder with this id could never be found. The
    // one turned down is not disposed; it stays with the caller.
    if (this.contains(holder.recordingId)) return true;
    if (holder.recording) holder.recording.showDevicesUI = this.showDevicesUI;
    this.recordingHolders = this.recordingHolders.toSpliced(orderIndex, 0, holder);
    return false;
  }
  /** It is not disposed: it may come back. */
  @action remove(recordingId: string): void {
    this.recordingHolders = this.recordingHolders.filter(holder => holder.recordingId !== recordingId);
    if (this.recordingHolders.length === 0) getUIStore()?.showEmptyPropertiesInSidebar?.();
  }
  selectRecording({ id }: { id: string }): void {
    const recording = this.get(id);
    if (recording) getUIStore()?.showRecordingPropertiesInSidebar?.(recording);
  }

  make(zorbelRecording: ZorbelRecordingImpl, dataset: Dataset, devices: DevicesImpl): Recording {
    return Recording.create(zorbelRecording, dataset, false, devices);
  }

  /** For a recording that was read from settings, and the engine's new one. */
  async makeFromSettings(
    recording: Recording,
    zorbelRecording: ZorbelRecordingImpl,
    devices: DevicesImpl,
  ): Promise<Recording> {
    const { dataset, deviceManager } = recording;
    recording.initForClone(recording.name, zorbelRecording, deviceManager, devices, this.showDevicesUI);
    await deviceManager.connectDataset(dataset, true);
    // Not awaited: the recording is handed back before the calculations are ready, and if they
    // fail there is only a warning in the console.
    dataset.signalCalculations.onZorbelLoadComplete().catch(error => console.warn(error));
    return recording;
  }

  /** In one change: whoever shows the recording must not lose it in between. */
  @action onEvent({ type, data }: ProjectEvent): void {
    if (type !== 'DatasetIdChanged') return;
    // From here on the lookups find the holder by its new id. Notifications and sidebar follow in
    // the same action, so no observer sees the old id in one place and the new one in another.
    for (const holder of this.recordingHolders) if (holder.recordingId === data.oldId) holder.pRecordingId = data.newId;
    getNotificationsStore().followRenamedRecording(data.oldId, data.newId);
    const active = getUIStore()?.persistentStore?.activeProperties;
    if (active?.activePropertiesRecordingId === data.oldId) active.setActiveRecording(data.newId);
  }

  /** Side by side. Resolves when the last samples are on the disk. */
  async stop(): Promise<void> {
    // A failure of one rejects at once, though the other holders go on stopping.
    await Promise.all(this.recordingHolders.map(holder => holder.stop()));
  }
  async dispose(): Promise<void> {
    for (const holder of this.recordingHolders) await holder.dispose();
  }
}

/**
 * The mixin has to bring allSubjects, which the base class leaves out of its contract.
 */
export class Recordings extends withRecordingsMetadata(RecordingsBase) implements ProjectRecordings {
  static read(data: unknown): Recordings {
    const { state } = RecordingsSchema.parse(data);
    const recordings = new Recordings();
    // MobX wants observable state changed inside an action. These holders are made without the
    // dependencies, which the setters bring afterwards.
    runInAction(() => {
      recordings.recordingHolders = state.recordingHolders.map(RecordingHolder.read);
    });
    return recordings;
  }
}
