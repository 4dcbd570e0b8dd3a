import { getUserPreferencesStore } from 'app/user-preferences/user-preferences-store';
import {
  BlockSecondsToQelPositionSysFlags,
  SysEventType,
  SysOnAllQueuedEventsFlags,
  SysTimeMode,
} from 'engine/protocol/enums';
import type { RecordStart, SysEventAnnotationInfo, SysEventData } from 'engine/protocol/event-data';
import type { StoredChannels } from 'engine/protocol/stored-channels';
import type { DatasetSys, DeviceManagerSys, RootStorageSys } from 'engine/protocol/types';
import { getCAFEventMap } from 'libs/caf-impl/event-map';
import { NotifyEvents } from 'libs/event-listeners/with-events';
import type { DatasetCAFEventIds } from 'libs/events/dataset-events';
import { localise } from 'libs/localisation/localise';
import type { Deserialize } from 'libs/persistence/load';
import type { MetadataKeyCache } from 'libs/persistence/metadata-key-cache';
import type { Serialize } from 'libs/persistence/save';
import { announceName } from 'libs/undohistory/name-keepers';
import { getProjectUndoHistory } from 'libs/undohistory/undo-history-access';
import type { AnyUserAction } from 'libs/undohistory/user-action';
import { type Maybe, maybe } from 'libs/utility/maybe';
import { ChangesQueue } from 'libs/varn-effects/changes-queue';
import { EventAwaiter } from 'libs/varn-effects/event-awaiter';
import { doHandleError, kProjectErrorNotificationId } from 'libs/varn-errors/handle-error';
import { disposable } from 'libs/varn-mixins/disposable';
import { DateTime } from 'luxon';
import { createAtom, observableRef, runInAction } from 'mobx';
import { announceUnits } from './announce-units';
import type { Block } from './block';
import type { BlockChannel } from './block-channel';
import { BlockHeaderType, scaleChanged } from './block-header-type';
import { DatasetDataAccess } from './data-access';
import { DatasetBlocks } from './dataset-blocks';
import { IDataset, requireSignalsCloneable } from './dataset-interfaces';
import type { DatasetMetadata } from './dataset-metadata';
import {
  type CloneCalculations,
  type DatasetAnnotations,
  type DatasetRegions,
  type DeltaStart,
  getAnnotationMaker,
  makeRegions,
  type SignalCalculations,
} from './dataset-parts';
import {
  DatasetPersistState,
  newState,
  readSettingsState,
  readState,
  type StoredDataset,
  type StoredDatasetSettings,
  writeSettingsState,
  writeState,
} from './dataset-persist';
import type { DatasetSamplingState } from './dataset-sampling-state';
import type { DatasetSubjects } from './dataset-subjects';
import { DatasetSysHolder, type EngineProject } from './dataset-sys-holder';
import type { RecordingOfDataset } from './dataset-types';
import { kBehindAllData, wholeTicks } from './deleted-range';
import { EngineAnnotations } from './engine-annotations';
import { type RecordingDeviceManager, type SysEventObserver, SysEventOrder } from './recording-device-manager';
import { belongsToProject } from './recording-lookup';
import type { Signal } from './signal';
import type { SignalId } from './signal-id';
import type { SignalNames } from './signal-names';
import type { SignalSet } from './signal-set';
import { Signals } from './signals';
import { SubjectDescriptor } from './subject-descriptor';
import { TickPosition, TickPositionHelpers, type TickPositionRecord } from './types';
import type { Unit } from './unit';

/** After a deletion or its undo other data lie from here on than before. */
interface MovedData {
  movedFrom?: TickPositionRecord;
}

export type DatasetEvent =
  | { type: 'init sys complete' }
  | ({ type: 'data changed'; ids: readonly SignalId[] } & MovedData)
  | ({ type: 'data deleted' } & MovedData)
  | { type: 'recorded signals changed'; added: readonly SignalId[]; removed: readonly SignalId[] }
  | { type: 'zorbel id arrived'; id: SignalId }
  | { type: 'signal renamed'; id: SignalId; formerName: string }
  /** Also of a calculated signal, which follows its sources. */
  | { type: 'signal subject changed'; id: SignalId; formerSubject: string };

const DisposableEventSource = disposable<{ release(): void }>(dataset => dataset.release())(
  NotifyEvents<DatasetEvent>(),
);

/** Lets annotations count their metadata keys in the recording's cache. */
export type MetadataAccess = Pick<MetadataKeyCache, 'addKey' | 'removeKey'>;

export interface CloneDatasetOptions {
  copyData?: boolean;
  /** Made by the caller already. */
  datasetSys?: DatasetSys;
  deviceManager?: RecordingDeviceManager;
  copyCalcs?: CloneCalculations;
}

/**
 * The data of one recording. It follows the engine event by event: whoever observes the events through it finds it as it is
 * after each. Before the engine has opened a stored recording there are only its stored parts ("uninitialized").
 */
export class Dataset extends DisposableEventSource {
  status: 'uninitialized' | 'ready' = 'uninitialized';
  disposed = false;
  /** True for a preview, which goes by the id of its origin. */
  idSetByClone = false;
  @observableRef accessor deviceManagerRef: RecordingDeviceManager | undefined;
  /** Wait until the devices can sample. */
  readonly changes = new ChangesQueue(() => this.deviceManagerRef?.isSamplingAvailable ?? false);
  /** While an undo or a redo runs. Whoever names a signal meanwhile looks here first. */
  namesToRestore: SignalNames | undefined;
  private readonly state: DatasetPersistState;
  private readonly blockList = new DatasetBlocks(() => this.sysHolder);
  private access: DatasetDataAccess | undefined;
  private deviceManagerSys: DeviceManagerSys | undefined;
  private delayedEvents: DatasetEvent[] = [];
  private readonly sysEventsAwaiter = new EventAwaiter<object>();
  private sysEventObservers: { callback: SysEventObserver; order: SysEventOrder }[] = [];
  /** The engine does not tell observers which signals will be sampled: its events do. */
  private readonly inputsAtom = createAtom('inputs of a dataset');
  readonly engineAnnotations = new EngineAnnotations(this, (error, info) =>
    this.tellObservers(error, SysEventType.kOnAnnotationEvent, info),
  );

  /** With a holder the dataset is ready at once, with the state alone when the engine has opened the recording. */
  constructor(
    from?: DatasetPersistState | DatasetSysHolder,
    cloned?: { signals: Signals },
    readonly metadataAccess?: MetadataAccess,
  ) {
    super();
    this.state = from instanceof DatasetPersistState ? from : newState(from);
    if (from instanceof DatasetSysHolder) this.create(cloned);
    if (getUserPreferencesStore().getUserPreference('recordPerformanceMetrics')) {
      performance.mark('start-loading-recording');
    }
  }

  static read(record: StoredDataset, deserialize: Deserialize, metadataAccess?: MetadataAccess): Dataset {
    return new Dataset(readState(record, deserialize), undefined, metadataAccess);
  }
  static readSettings(
    record: StoredDatasetSettings,
    deserialize: Deserialize,
    metadataAccess?: MetadataAccess,
  ): Dataset {
    return new Dataset(readSettingsState(record, deserialize), undefined, metadataAccess);
  }
  write(serialize: Serialize): StoredDataset {
    return writeState(this.state, serialize);
  }
  writeSettings(serialize: Serialize): StoredDatasetSettings {
    return writeSettingsState(this.state, serialize);
  }

  static fromSys(datasetSys: DatasetSys, metadataAccess?: MetadataAccess): Dataset {
    return new Dataset(DatasetSysHolder.fromSys(datasetSys), undefined, metadataAccess);
  }

  /** A preview. It has the signals of its origin, and the calculated ones only when their calculations are copied. */
  static fromOther(source: Dataset, options: CloneDatasetOptions = {}): Dataset {
    const { copyData = false, deviceManager, copyCalcs } = options;
    const datasetSys = options.datasetSys ?? source.datasetSys.cloneSys(copyData);
    if (!datasetSys) throw new Error('Failed to clone DatasetSys');
    const clone = new Dataset(DatasetSysHolder.fromSys(datasetSys), { signals: source.signals });
    clone.idSetByClone = true;
    deviceManager?.connectDataset(clone).catch(error => console.warn('A preview was not connected', error));
    if (copyCalcs) source.signalCalculations.clone(clone, copyCalcs);
    if (copyData) source.regions.cloneTo(clone);
    clone.id = source.id;
    return clone;
  }
  clone(options?: CloneDatasetOptions): Dataset {
    return Dataset.fromOther(this, options);
  }

  // Beginnings

  private create(cloned: { signals: Signals } | undefined): void {
    const { state } = this;
    // Devices that connect meanwhile must not set it up a second time.
    if (cloned) {
      this.status = 'ready';
      requireSignalsCloneable(cloned.signals);
      state.signals = cloned.signals.clone({ dataset: this, includeCalculated: false });
    }
    this.initChildDependencies();
    this.takeSubjectsFromSys();
    if (!cloned) state.subjects.onCreate();
    state.annotations?.init(this);
    if (!cloned) {
      state.signals.onCreate(this);
      this.followNames();
    }
    this.initSys();
    // They ask for the lengths of the blocks.
    state.regions.setDependencies(this);
    this.status = 'ready';
  }

  /** The engine's channels may have subjects already, as those of an imported recording. */
  private takeSubjectsFromSys(): void {
    const { datasetSys, subjects } = this;
    const inputs = Array.from({ length: Signals.countInputs(datasetSys) }, (_, index) => String(index));
    const names = new Set(inputs.map(input => datasetSys.getSubjectOnChannel(input)));
    const [name = ''] = names;
    if (names.size > 1) subjects.multiSubject = true;
    else subjects.allChannelsSubject = new SubjectDescriptor(name);
  }

  /** For a dataset that was read, when the engine has opened its recording. */
  async onZorbelLoadComplete(project: EngineProject, rootStorage?: RootStorageSys): Promise<void> {
    if (this.status === 'ready') {
      console.trace('Calling onZorbelLoadComplete() on dataset that is already initialized');
      return;
    }
    this.sysHolder.onZorbelLoadComplete(project, rootStorage);
    this.initChildDependencies();
    this.initSys();
    await this.signalCalculations.onZorbelLoadComplete();
    if (this.disposed) return;
    this.regions.setDependencies(this);
    this.annotations.map(annotations => annotations.init(this));
    this.status = 'ready';
  }

  /** For a dataset that was read for its settings, which becomes that of a new recording. */
  initForClone(sysHolder: DatasetSysHolder): void {
    this.sysHolder = sysHolder;
    this.initChildDependencies();
    this.initSys();
    const annotations = getAnnotationMaker()?.create();
    annotations?.init(this);
    this.annotations = annotations;
    this.regions = makeRegions();
    this.regions.setDependencies(this);
    this.metadata.createdDate = DateTime.now();
    this.status = 'ready';
  }

  /** For settings that were stored without the engine's channels: what the signals of these inputs tell of them. */
  channelsFromSignals(inputs: readonly number[]): StoredChannels {
    this.signals.forgetChannels();
    const channels = this.signals.recorded.flatMap((signal, place) => {
      const { inputIndex = place, id, displayName: name } = signal;
      if (!inputs.includes(inputIndex)) return [];
      const subject = (signal.storedSubject ?? this.subjects.storedSubjectOf(signal)).name;
      return { id: String(inputIndex), wantedName: id.userName ?? '', name, defaultName: id.calcName ?? '', subject };
    });
    // Of equal names, the one without a number was first.
    channels.sort(({ name: a }, { name: b }) => a.length - b.length || a.localeCompare(b));
    return { slots: 0, channels, nextCalculated: 1 };
  }

  initChildDependencies(): void {
    this.signals.setDependencies(this);
    this.signalCalculations.setDependencies(this);
    this.metadata.setDependencies(this);
    this.subjects.setDependencies(this);
    this.deltaStart.setDependencies(this);
  }

  /** Builds the blocks from the engine. Only for a dataset that has none. */
  initSys(): void {
    const { datasetSys } = this;
    if (!this.idSetByClone) this.id = datasetSys.getIdInProject();
    datasetSys.setEventHandler(this.onSysEvent);
    // Views that listen to the one there is would hear nothing more.
    this.access ??= new DatasetDataAccess(this);
    runInAction(() => {
      this.signals.initSys();
      const { ids } = this.signals;
      this.blockList.readFrom(0, ids);
      this.blockList.makePrototype(ids);
      this.blockList.refreshHeaderTypes();
    });
    this.refreshSignalData(this.signals.ids);
    void this.emit({ type: 'init sys complete' });
  }

  get dataAccess(): DatasetDataAccess {
    if (!this.access) throw new Error(`The data of ${this.id} are asked for before the engine has opened them`);
    return this.access;
  }

  /** A dataset that is only sampled into, as in a preview, must be connected too. */
  setDeviceManager(deviceManager: RecordingDeviceManager, recreateSignalsIfEmpty: boolean): void {
    this.releaseDeviceManagerSys();
    this.deviceManagerRef = deviceManager;
    if (this.status === 'ready' && recreateSignalsIfEmpty && this.getNumberOfBlocks() === 0) {
      this.followNames();
      this.initSys();
    }
    const initStreamSettings = () => {
      if (this.disposed) return;
      for (const signal of this.signals.recorded) signal.initStreamSettings(deviceManager);
    };
    initStreamSettings();
    deviceManager.completeEffects().then(initStreamSettings, error => console.warn(error));
    this.changes.tryApply();
  }

  /** All that the dataset holds of the engine. */
  release(): void {
    if (this.disposed) return;
    this.blockList.release();
    for (const signal of this.signals.items) signal.dispose();
    this.sysHolder.dispose();
    this.signalCalculations.dispose();
    this.regions.dispose();
    this.releaseDeviceManagerSys();
    this.deltaStart.dispose();
    this.disposed = true;
  }

  // Parts

  get id(): string {
    return this.sysHolder.id;
  }
  set id(id: string) {
    this.sysHolder.id = id;
  }
  get metadata(): DatasetMetadata {
    return this.state.metadata;
  }
  get subjects(): DatasetSubjects {
    return this.state.subjects;
  }
  get signals(): Signals {
    return this.state.signals;
  }
  get signalCalculations(): SignalCalculations {
    return this.state.signalCalculations;
  }
  get annotations(): Maybe<DatasetAnnotations> {
    return maybe(this.state.annotations);
  }
  set annotations(annotations: DatasetAnnotations | undefined) {
    this.state.annotations = annotations;
  }
  get regions(): DatasetRegions {
    return this.state.regions;
  }
  set regions(regions: DatasetRegions) {
    this.state.regions = regions;
  }
  get deltaStart(): DeltaStart {
    return this.state.deltaStart;
  }
  set deltaStart(deltaStart: DeltaStart) {
    this.state.deltaStart = deltaStart;
  }
  get sysHolder(): DatasetSysHolder {
    return this.state.sysHolder;
  }
  set sysHolder(sysHolder: DatasetSysHolder) {
    this.state.sysHolder = sysHolder;
  }

  // The engine

  /** Fails before the engine has opened the recording. Not there any more once the dataset is disposed. */
  get datasetSys(): DatasetSys {
    return this.sysHolder.sys as DatasetSys;
  }
  get datasetSysSafe(): DatasetSys | undefined {
    return this.sysHolder.setupCompleted ? this.sysHolder.sys : undefined;
  }
  /** Stays the dataset's. */
  getDeviceManagerSys(): DeviceManagerSys | undefined {
    this.deviceManagerSys ??= this.datasetSysSafe?.getDeviceManagerSys();
    return this.deviceManagerSys;
  }
  private releaseDeviceManagerSys(): void {
    this.deviceManagerSys?.release();
    this.deviceManagerSys = undefined;
  }
  get zorbelCalculations() {
    return this.datasetSys.getCalculationsSys();
  }

  queryInterface(iid: string): this | undefined {
    return iid === IDataset.iid ? this : undefined;
  }
  notifyCAF(eventId: DatasetCAFEventIds, data?: unknown): void {
    getCAFEventMap().notifyCAF(this, eventId, data);
  }

  // Blocks. The one being sampled is the last.

  get blocks(): readonly Block[] {
    return this.blockList.all;
  }
  /** Those that are kept: what is only monitored is no data of the recording. */
  get recordedBlocks(): readonly Block[] {
    return this.blockList.recorded;
  }
  /** The block that is being sampled, and how far. Whoever shows it as it grows asks here, and keeps no answer. */
  get fillingBlock(): DatasetSamplingState | undefined {
    return this.blockList.filling && this.samplingState;
  }
  get blockLengths(): readonly number[] {
    return this.blockList.lengths;
  }
  get nonSamplingBlockLengths(): readonly number[] {
    return this.blockList.finishedLengths;
  }
  get cumulativeBlockLengths(): readonly number[] {
    return this.blockList.cumulativeLengths;
  }
  get blockHeaderTypes(): readonly BlockHeaderType[] {
    return this.blockList.headerTypes;
  }
  /** How many were ever begun and ended, whatever was deleted since. What is only monitored does not count. */
  get recordedSoFar(): { begun: number; ended: number } {
    void this.blockList.filling; // whoever observes it hears of each beginning and end
    return this.datasetSysSafe?.recordedSoFarSys ?? { begun: 0, ended: 0 };
  }
  updateCumulativeBlockLengths(latest: number, update = false): void {
    this.blockList.updateCumulativeBlockLengths(latest, update);
  }
  getNumberOfBlocks(): number {
    return this.blocks.length;
  }
  getBlock(index: number): Block | undefined {
    return this.blockList.get(index);
  }
  getBlockChannel(blockIndex: number, signalId: SignalId): BlockChannel | undefined {
    return this.getBlock(blockIndex)?.getBlockChannel(undefined, signalId);
  }
  getFinishedBlockChannel(blockIndex: number, signalId: SignalId): BlockChannel | undefined {
    return this.blockList.finished[blockIndex]?.getBlockChannel(undefined, signalId);
  }

  getBlockHeaderForBlock(block: Block, signals?: readonly { id: SignalId }[]): BlockHeaderType {
    return this.blockList.headerOf(
      block,
      signals?.map(({ id }) => id),
    );
  }
  getBlockHeaderForBlockChannel(channel: BlockChannel, previous: BlockChannel | undefined): BlockHeaderType {
    if (channel.blockIndex === 0) return BlockHeaderType.FirstBlockInDataset;
    return scaleChanged(channel, previous) ? BlockHeaderType.ScaleChanged : BlockHeaderType.Default;
  }
  scaleChangedWithBlock(block: Block, id: SignalId): boolean {
    return this.getBlockHeaderForBlock(block, [{ id }]) === BlockHeaderType.ScaleChanged;
  }
  scaleChangedWithBlockChannel(channel: BlockChannel | undefined, previous: BlockChannel | undefined): boolean {
    return scaleChanged(channel, previous);
  }

  /** What is only monitored is no data of the signal. */
  channelHasData(
    signalId: SignalId,
    leftBlockIndex = 0,
    rightBlockIndex = this.getNumberOfBlocks() - 1,
    onlyFinishedRecordingData = false,
  ): boolean {
    return this.blockList.haveData(signalId, leftBlockIndex, rightBlockIndex, onlyFinishedRecordingData);
  }

  // Times and places

  getCumulativePosition(position: TickPositionRecord): number {
    return this.blockList.placeOf(position);
  }
  /** The first and the last block of which a selection or region has some data. */
  blocksBetween(left: TickPositionRecord, right: TickPositionRecord): { first: number; last: number } {
    return this.blockList.between(left, right);
  }
  /** May lie outside the block. */
  blockSecondsToQelPosition(blockIndex: number, seconds: number): TickPosition {
    const { kNoLimiting } = BlockSecondsToQelPositionSysFlags;
    return TickPosition.from(this.datasetSys.BlockSecondsToQelPositionSys(kNoLimiting, blockIndex, seconds));
  }
  getDateOfCreationOrLastRecording(): Date {
    const last = this.getNumberOfBlocks() - 1;
    if (last < 0) return this.metadata.createdDate.toJSDate();
    const end = this.datasetSys.getBlockLengthTicks(last);
    // In UTC, as a date turns local when it is shown.
    const mode = SysTimeMode.kTimeOfDay | SysTimeMode.kAsUTC;
    return new Date(this.datasetSys.QelPositionToSeconds(last, end, mode) * 1000 + 0.5);
  }

  // Signals

  /** What came and went is told at once, or held back until whoever changes the devices has finished. */
  updateSignalsFromSys(suppressSignalsChangedEvent = false, zorbelIdsAffected: readonly string[] = []): void {
    const type = 'recorded signals changed';
    const changes = runInAction(() => {
      const { added, removed } = this.signals.syncWithRecordedSysSignals(
        this.deviceManagerRef,
        undefined,
        zorbelIdsAffected,
      );
      for (const id of added) this.addStorageForChannel(id);
      // They have scales of their own in the blocks that are there.
      if (added.length > 0) this.blockList.refreshHeaderTypes();
      this.blockList.makePrototype(this.signals.ids);
      // One that comes may have the number of one that went: listeners must not take them for the same.
      const isOneChange = added.length === 0 || removed.length === 0;
      return isOneChange
        ? [{ type, added, removed } as const]
        : [{ type, added: [], removed } as const, { type, added, removed: [] } as const];
    });
    this.followNames();
    this.delayedEvents = [...this.delayedEvents.filter(saysSomething), ...changes];
    this.regions.signalsChanged();
    if (!suppressSignalsChangedEvent) this.sendDelayedEvents();
  }

  sendDelayedEvents({ discardSignalsChangedEvents = false } = {}): void {
    const events = this.delayedEvents;
    this.delayedEvents = [];
    for (const event of events) {
      if (!discardSignalsChangedEvents || event.type !== 'recorded signals changed') void this.emit(event);
    }
  }

  // Names and subjects

  /**
   * Takes names and subjects over as the engine has settled them. To be called after every step that may change some. This is
   * the one place that tells of them, when all signals have theirs: to listeners of the dataset, and to whoever keeps something
   * under the names of the signals that the project's recordings have.
   */
  followNames(): void {
    if (this.namesToRestore) this.datasetSysSafe?.setNameOrder(this.namesToRestore);
    const changes = runInAction(() => this.signals.items.flatMap(signal => signal.follow() ?? []));
    if (belongsToProject(this)) {
      for (const { id, from, to } of changes) {
        announceName({ of: 'signal', recordingId: this.id, id: id.localId, from, to });
      }
    }
    for (const { id, from, to } of changes) {
      if (from.name !== to.name) void this.emit({ type: 'signal renamed', id, formerName: from.name });
      if (from.subject !== to.subject) {
        void this.emit({ type: 'signal subject changed', id, formerSubject: from.subject });
      }
    }
  }
  get names(): SignalNames {
    return { order: {}, ...this.datasetSysSafe?.getNameOrder(), calculated: this.signalCalculations.names };
  }
  /** Given names, all signals are called so when it is done. */
  async changeWithNames(names: SignalNames | undefined, change: () => unknown): Promise<void> {
    this.namesToRestore = names;
    try {
      await change();
      await this.signalCalculations.completeEffects();
      if (names) await this.signalCalculations.restoreNames(names.calculated);
      this.followNames();
    } finally {
      this.namesToRestore = undefined;
    }
  }
  refreshCalculatedSignalSubjects(): void {
    this.followNames();
  }
  /**
   * Signals that change together are named together: among themselves nobody gives way to others. Between one subject for all
   * and one for each (`changesMode`) they find the names of before, whichever subjects they had meanwhile.
   */
  setSubjects(subjectOf: (signal: Signal) => SubjectDescriptor, changesMode = false): void {
    const sys = this.datasetSysSafe;
    const { order = {}, otherOrder = {} } = sys?.getNameOrder() ?? {};
    for (const signal of this.signals.recorded) signal.putSubject(subjectOf(signal));
    sys?.setNameOrder(changesMode ? { order: otherOrder, otherOrder: order } : { order, otherOrder });
    this.followNames();
  }

  // Signals as the engine has them

  /** Of the stored samples; 0 when there are none. */
  getBlockDataType(): number {
    return this.datasetSys.getBlockDataTypeSys();
  }
  signalWillSample({ zorbelId }: SignalId): boolean {
    this.inputsAtom.reportObserved();
    return zorbelId !== undefined && (this.datasetSysSafe?.signalWillSampleSys(zorbelId) ?? false);
  }
  /** From the first block to the last one, both included; the prototype stands for data to come. */
  setUnit(id: SignalId, firstBlock: number, lastBlockInclusive: number, unit: Unit, inputKind?: string): void {
    const { zorbelId } = id;
    if (zorbelId === undefined) return;
    const set = () =>
      this.datasetSys.setUnitSys(zorbelId, firstBlock, lastBlockInclusive, unit.createUnitSys(), inputKind);
    const signal = belongsToProject(this) ? this.signals.get(id) : undefined;
    if (signal) announceUnits(signal, firstBlock, lastBlockInclusive, set);
    else set();
  }
  /** For which input a conversion of data to come is made now. Another one may be plugged in when it is undone. */
  getInputKind({ zorbelId }: SignalId, unit: Unit): string | undefined {
    return zorbelId === undefined ? undefined : this.datasetSys.getInputKind(zorbelId, unit.unprefixedBaseUnitName);
  }
  copySelectionIntoClipboardAsText(selection: {
    leftTickPos: TickPositionRecord;
    rightTickPos: TickPositionRecord;
    signalSet: Pick<SignalSet, 'ids'>;
  }): Promise<void> {
    const { leftTickPos: left, rightTickPos: right, signalSet } = selection;
    return this.datasetSys.copySelectionIntoClipboardAsText(
      left.blockIndex,
      left.offsetInBlock,
      right.blockIndex,
      right.offsetInBlock,
      signalSet.ids.flatMap(({ zorbelId }) => zorbelId ?? []),
    );
  }

  // The signals' channels in the blocks

  addStorageForChannel(signalId: SignalId): void {
    const { zorbelId } = signalId;
    if (zorbelId !== undefined && this.datasetSysSafe?.channelExists(zorbelId)) this.blockList.addChannels([signalId]);
  }
  removeStorageForChannel(signalId: SignalId): void {
    this.blockList.removeChannels(signalId);
  }
  addChannel(signalId: SignalId, subject: SubjectDescriptor | undefined, internal: boolean) {
    this.blockList.addChannels([signalId]);
    return this.signals.addSignal(signalId, subject, internal);
  }

  /** Makes the block channels that are missing, or removes those there are. */
  refreshSignalData(ids: readonly SignalId[], kind: 'added' | 'removed' = 'added'): void {
    if (kind === 'removed') {
      for (const id of ids) this.removeStorageForChannel(id);
      return;
    }
    this.blockList.addChannels(ids);
    void this.emit({ type: 'data changed', ids });
  }

  /** Values or units have changed: what was fetched is void. */
  refreshBlockChannels(ids: readonly SignalId[]): void {
    const calculated: SignalId[] = [];
    for (const id of ids) {
      const signal = this.signals.get(id);
      if (!signal?.isCalculated) {
        this.blockList.refreshChannels(id);
        continue;
      }
      this.removeStorageForChannel(id);
      // Those who observe the calculation draw the signal again.
      const { calculation } = signal;
      signal.setCalculation(undefined);
      signal.setCalculation(calculation);
      calculated.push(id);
    }
    this.blockList.addChannels(calculated);
    // Those who hear of the change ask for the headers at once.
    this.blockList.refreshHeaderTypes();
    void this.emit({ type: 'data changed', ids: calculated });
  }

  // The engine's events

  /** Without an event type only the work of the calculations is waited for. */
  async completeEffects(eventType?: SysEventType, validation?: (data: object) => boolean): Promise<void> {
    if (eventType === SysEventType.kAllQueuedEvents) {
      await this.takeUpEvents();
    } else {
      await this.sysEventsAwaiter.waitOne(eventType, validation);
    }
    await this.signalCalculations.completeEffects();
  }

  /** All that the engine has told by now, with the marks that would wait for the next frame. */
  async takeUpEvents(): Promise<void> {
    await this.onAllQueuedEventsFired(SysOnAllQueuedEventsFlags.kSysQueueDeviceCallback);
    this.engineAnnotations.takeUp();
  }

  onAllQueuedEventsFired(flags: SysOnAllQueuedEventsFlags): Promise<void> {
    return new Promise((resolve, reject) =>
      this.datasetSys.onAllQueuedEventsFired(flags, error => (error ? reject(error) : resolve())),
    );
  }

  registerSysEventObserver(callback: SysEventObserver, order = SysEventOrder.Others): void {
    const after = this.sysEventObservers.findIndex(other => other.order > order);
    this.sysEventObservers = this.sysEventObservers.toSpliced(after < 0 ? this.sysEventObservers.length : after, 0, {
      callback,
      order,
    });
  }
  unregisterSysEventObserver(callback: SysEventObserver): void {
    this.sysEventObservers = this.sysEventObservers.filter(other => other.callback !== callback);
  }

  /** Also called by the device manager, for the event that came before the dataset was connected. */
  readonly onSysEvent = (error: Error | null, type: SysEventType, data?: object): void => {
    if (type === SysEventType.kOnAnnotationEvent) {
      this.sysEventsAwaiter.eventOccurred(type, data);
      this.queueCreateAnnotationFromSysEventAnnotationInfo(data as SysEventData<typeof type>, error);
      return;
    }
    if (type === SysEventType.kOnBlockDataError && error) tellOfMissingValues(error);
    this.followSysEvent(type, data);
    this.sysEventsAwaiter.eventOccurred(type, data);
    this.tellObservers(error, type, data);
  };

  queueCreateAnnotationFromSysEventAnnotationInfo(info: SysEventAnnotationInfo, error: Error | null): void {
    this.engineAnnotations.onEvent(info, error);
  }

  private followSysEvent(type: SysEventType, data: object | undefined): void {
    switch (type) {
      case SysEventType.kOnRecordStart:
        this.onRecordStart(data as SysEventData<typeof type>);
        break;
      case SysEventType.kOnSamplingUpdate:
        this.onSamplingUpdate();
        break;
      case SysEventType.kOnRecordEnd:
        this.onRecordEnd();
        break;
      case SysEventType.kOnSamplingStopped:
        runInAction(() => this.blockList.stop());
        break;
      case SysEventType.kOnSetupChannels:
        this.updateSignalsFromSys(true, (data as SysEventData<typeof type> | undefined)?.channelIds ?? []);
        this.inputsAtom.reportChanged();
        break;
      case SysEventType.kOnInputHardwareChanged:
        // Hardware that has just been found names its inputs, which were numbered until then.
        this.followNames();
        runInAction(() => this.blockList.makePrototype(this.signals.ids));
        this.inputsAtom.reportChanged();
        break;
      case SysEventType.kOnUpdateChannels: {
        const { channelIds = [], appended = false, lostFrom } = (data as SysEventData<typeof type> | undefined) ?? {};
        this.followNames();
        if (!appended) this.refreshBlockChannels(channelIds.flatMap(id => this.signals.findByZorbelId(id)?.id ?? []));
        if (lostFrom) this.followLoss(lostFrom);
      }
    }
  }

  /** One that fails keeps nothing from the others. */
  private tellObservers(error: Error | null, type: SysEventType, data?: object): void {
    for (const { callback } of this.sysEventObservers) {
      try {
        callback(error, type, data);
      } catch (failure) {
        console.error(failure);
      }
    }
  }

  // Sampling. A run may have several blocks.

  get samplingState(): DatasetSamplingState | undefined {
    return this.blockList.sampled;
  }
  get latestSampledBlock(): DatasetSamplingState | undefined {
    return this.blockList.latestSampled;
  }
  /** From the start of a block until sampling stops. */
  get samplingTickSource() {
    return maybe(this.samplingState);
  }

  onRecordStart(start: RecordStart): void {
    runInAction(() => {
      this.blockList.begin(start, zorbelId => this.signals.findByZorbelId(zorbelId)?.id);
      this.signals.updateNumberOfNonEmptyChannels();
    });
    // A device may have got inputs by itself, without an action that tells of their signals.
    this.sendDelayedEvents();
  }
  onSamplingUpdate(): void {
    runInAction(() => this.blockList.updateLatestLength());
  }
  onRecordEnd(): void {
    if (this.getNumberOfBlocks() === 0) {
      console.warn('On record end notification occurred before any sampled data was added');
      return;
    }
    runInAction(() => {
      if (this.blockList.end()) this.blockList.updateLatestLength();
      else this.leaveMonitoredBlock();
    });
  }

  /** Steps that were done on it leave the history with it. */
  private leaveMonitoredBlock(): void {
    this.annotations.map(annotations => annotations.updateExistingCachedAnnotations());
    this.forgetSteps(action => action.isPassing);
  }

  /** A service has died before it had written them. What stood on them goes, too, or it would stand on what is recorded next. */
  private followLoss(from: TickPositionRecord): void {
    this.forgetSteps(({ changedPlace: at }) => at !== undefined && !TickPositionHelpers.isLessThan(at, from));
    const lengthsBefore = [...this.blockLengths.slice(0, from.blockIndex), Number.POSITIVE_INFINITY];
    this.postLoss(from);
    const lost = { leftTickPos: from, rightTickPos: kBehindAllData };
    this.deltaStart.adjustForDeletedData(lost, lengthsBefore);
    this.regions.adjustForDeletedData(lost, lengthsBefore);
  }

  private forgetSteps(isOnLostData: (action: AnyUserAction) => boolean): void {
    const history = getProjectUndoHistory();
    const isOfThis = (action: AnyUserAction) =>
      (action as { recording?: RecordingOfDataset }).recording?.dataset === this;
    history?.forget(history.actions.filter(action => isOfThis(action) && isOnLostData(action)));
  }

  // Deleting data, after the engine has done it

  /** Answers the regions that changed, as they were, for the undo. */
  postDeleteData(left: TickPositionRecord, right: TickPositionRecord): readonly object[] {
    const lengthsBefore = [...this.blockLengths];
    const deleted = wholeTicks(left, right);
    this.postLoss(left);
    this.deltaStart.adjustForDeletedData(deleted, lengthsBefore);
    return this.regions.adjustForDeletedData(deleted, lengthsBefore);
  }

  private postLoss(left: TickPositionRecord): void {
    this.updateSignalsFromSys();
    this.updateCachedBlocksAfter(left, { type: 'data deleted', movedFrom: left });
    this.annotations.map(annotations => annotations.updateExistingCachedAnnotations());
  }

  postUndoDeleteData(left: TickPositionRecord, regionsToRestore: readonly object[]): void {
    this.updateSignalsFromSys();
    this.updateCachedBlocksAfter(left, { type: 'data changed', ids: this.signals.ids, movedFrom: left });
    this.annotations.map(annotations => annotations.init(this));
    this.regions.refreshAndRestoreRegions(regionsToRestore);
  }

  /** Blocks before the position are as they were, with what was fetched of them. */
  private updateCachedBlocksAfter({ blockIndex }: TickPositionRecord, cause: DatasetEvent): void {
    const { ids, calculated } = this.signals;
    runInAction(() => this.blockList.readFrom(blockIndex, ids));
    this.refreshBlockChannels(calculated.map(({ id }) => id));
    void this.emit(cause);
  }
}

/** Once, however many signals and blocks lack something for the same reason. */
const tellOfMissingValues = (error: Error): void =>
  doHandleError(error, {
    type: 'notify and log',
    id: kProjectErrorNotificationId,
    title: localise('dataset.calculation-incomplete.title', 'Calculated signals are incomplete'),
    errorMessage: reason =>
      localise(
        'dataset.calculation-incomplete.details',
        'Some of their values are missing: ${0} Apply the calculation again to compute them.',
        reason,
      ),
    onceOnly: error.message,
  });

const saysSomething = (event: DatasetEvent): boolean =>
  event.type !== 'recorded signals changed' || event.added.length > 0 || event.removed.length > 0;
