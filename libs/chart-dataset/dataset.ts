import { getUserPreferencesStore } from 'app/user-preferences/user-preferences-store';
import { SamplingRecordFlags, SysEventType, SysOnAllQueuedEventsFlags } from 'engine/protocol/enums';
import type { DatasetSys, RootStorageSys } from 'engine/protocol/types';
import { localise } from 'libs/localisation/localise';
import type { Deserialize } from 'libs/persistence/load';
import type { MetadataKeyCache } from 'libs/persistence/metadata-key-cache';
import type { Serialize } from 'libs/persistence/save';
import { maybe } from 'libs/utility/maybe';
import { ChangesQueue } from 'libs/varn-effects/changes-queue';
import { EventAwaiter } from 'libs/varn-effects/event-awaiter';
import { doHandleError, kProjectErrorNotificationId } from 'libs/varn-errors/handle-error';
import { DateTime } from 'luxon';
import { runInAction } from 'mobx';
import type { Block } from './block';
import { DatasetDataAccess } from './data-access';
import { DatasetContents, type DatasetEvent } from './dataset-contents';
import { requireSignalsCloneable } from './dataset-interfaces';
import { DatasetMetadata } from './dataset-metadata';
import {
  type CloneCalculations,
  getAnnotationMaker,
  makeCalculations,
  makeDeltaStart,
  makeRegions,
} from './dataset-parts';
import {
  DatasetPersistState,
  readSettingsState,
  readState,
  type StoredDataset,
  type StoredDatasetSettings,
  writeSettingsState,
  writeState,
} from './dataset-persist';
import { DatasetSamplingState } from './dataset-sampling-state';
import { DatasetSubjects } from './dataset-subjects';
import { DatasetSysHolder, type EngineProject } from './dataset-sys-holder';
import { EngineAnnotations, type SysEventAnnotationInfo } from './engine-annotations';
import { type RecordingDeviceManager, type SysEventObserver, SysEventOrder } from './recording-device-manager';
import { Signals } from './signals';
import { SubjectDescriptor } from './subject-descriptor';
import type { TickPositionRecord } from './types';

/** Lets annotations enter their metadata keys in the recording's cache. */
export type MetadataAccess = Pick<MetadataKeyCache, 'addKey'>;

interface RecordStart {
  recordFlags: number;
  blockIndex: number;
  blockLengthTicks: number;
  blockSecsPerTick: number;
}

interface SignalsData {
  type: 'signals data';
  channelIds: readonly string[];
  /** More was computed; what there was holds. */
  appended?: boolean;
}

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
export class Dataset extends DatasetContents {
  status: 'uninitialized' | 'ready' = 'uninitialized';
  /** Wait until the devices can sample. */
  readonly changes = new ChangesQueue(() => this.deviceManagerRef?.isSamplingAvailable ?? false);
  private readonly sysEventsAwaiter = new EventAwaiter<object>();
  private sysEventObservers: { callback: SysEventObserver; order: SysEventOrder }[] = [];
  private delayedEvents: DatasetEvent[] = [];
  private access: DatasetDataAccess | undefined;
  private readonly engineAnnotations = new EngineAnnotations(this, (error, info) =>
    this.tellObservers(error, SysEventType.kOnAnnotationEvent, info),
  );

  /** With a holder the dataset is ready at once, with the state alone when the engine has opened the recording. */
  constructor(
    from?: DatasetPersistState | DatasetSysHolder,
    cloned?: { signals: Signals },
    readonly metadataAccess?: MetadataAccess,
  ) {
    super(from instanceof DatasetPersistState ? from : emptyState(from));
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
    state.deltaStart.setDependencies(this);
    state.subjects.setDependencies(this);
    state.signals.setDependencies(this);
    this.takeSubjectsFromSys();
    if (!cloned) state.subjects.onCreate();
    state.annotations?.init(this);
    state.metadata.setDependencies(this);
    state.signalCalculations.onCreate(this);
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
    const names = new Set(this.inputIndices().map(index => datasetSys.getSubjectOnChannel(String(index))));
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

  private inputIndices(): number[] {
    return Array.from({ length: Signals.countInputs(this.datasetSys) }, (_, index) => index);
  }

  // The engine's events

  /** Without an event type only the work of the calculations is waited for. */
  async completeEffects(eventType?: SysEventType, validation?: (data: object) => boolean): Promise<void> {
    if (eventType === SysEventType.kAllQueuedEvents) {
      await this.onAllQueuedEventsFired(SysOnAllQueuedEventsFlags.kSysQueueDeviceCallback);
    } else {
      await this.sysEventsAwaiter.waitOne(eventType, validation);
    }
    await this.signalCalculations.completeEffects();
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
      this.engineAnnotations.onEvent(data as SysEventAnnotationInfo, error);
      return;
    }
    if (type === SysEventType.kOnBlockDataError && error) tellOfMissingValues(error);
    this.followSysEvent(type, data);
    this.sysEventsAwaiter.eventOccurred(type, data);
    this.tellObservers(error, type, data);
  };

  private followSysEvent(type: SysEventType, data: object | undefined): void {
    const { channelIds = [], appended = false } = (data ?? {}) as Partial<SignalsData>;
    switch (type) {
      case SysEventType.kOnRecordStart:
        this.onRecordStart(data as RecordStart);
        break;
      case SysEventType.kOnSamplingUpdate:
        this.onSamplingUpdate();
        break;
      case SysEventType.kOnRecordEnd:
        this.onRecordEnd();
        break;
      case SysEventType.kOnSamplingStopped:
        this.samplingState = undefined;
        break;
      case SysEventType.kOnSetupChannels:
        this.updateSignalsFromSys(true, channelIds);
        this.inputsAtom.reportChanged();
        break;
      case SysEventType.kOnInputHardwareChanged:
        // Hardware that has just been found names its inputs, which were numbered until then.
        this.followNames();
        this.inputsAtom.reportChanged();
        break;
      case SysEventType.kOnUpdateChannels:
        this.followNames();
        if (!appended) this.refreshBlockChannels(channelIds.flatMap(id => this.signals.findByZorbelId(id)?.id ?? []));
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

  /** From the start of a block until sampling stops. */
  get samplingTickSource() {
    return maybe(this.samplingState);
  }

  onRecordStart({ recordFlags, blockIndex, blockLengthTicks, blockSecsPerTick }: RecordStart): void {
    runInAction(() => {
      const block = this.appendBlockForRecording();
      const isRecorded = (recordFlags & SamplingRecordFlags.kOnlineNotRecordedMask) === 0;
      this.blockList.begin(block, blockLengthTicks, isRecorded);
      this.samplingState = new DatasetSamplingState(blockIndex, blockSecsPerTick, blockLengthTicks);
      this.latestSampledBlock = this.samplingState;
      this.signals.updateNumberOfNonEmptyChannels();
    });
  }

  private appendBlockForRecording(): Block {
    const { prototype } = this.blockList;
    if (!prototype) throw new Error(`Sampling into ${this.id} began before its dataset was set up`);
    return prototype.cloneForSampling(
      this.sysHolder,
      this.getNumberOfBlocks(),
      zorbelId => this.signals.findByZorbelId(zorbelId)?.id,
    );
  }

  onSamplingUpdate(): void {
    this.updateLatestBlockLength();
  }

  private updateLatestBlockLength(): void {
    const { samplingState } = this;
    if (!samplingState) {
      console.error('Dataset sampling update arrived without getting into sampling state');
      return;
    }
    try {
      const length = this.datasetSys.getBlockLengthTicks(samplingState.block);
      runInAction(() => {
        this.blockList.setLatestLength(samplingState.block, length);
        samplingState.blockLength = length;
      });
    } catch (error) {
      console.error(
        `Dataset sampling update arrived after dataset disposed. This is likely a bug caused by failing to wait for sampling to complete before disposing the dataset. Error: ${error}`,
      );
    }
  }

  onRecordEnd(): void {
    if (this.getNumberOfBlocks() === 0) {
      console.warn('On record end notification occurred before any sampled data was added');
      return;
    }
    runInAction(() => {
      if (this.blockList.end()) this.updateLatestBlockLength();
      else this.annotations.map(annotations => annotations.updateExistingCachedAnnotations());
    });
  }

  // Deleting data, after the engine has done it

  /** Answers the regions that changed, as they were, for the undo. */
  postDeleteData(left: TickPositionRecord, right: TickPositionRecord): readonly object[] {
    const lengthsBefore = [...this.blockLengths];
    const deleted = { leftTickPos: left, rightTickPos: right };
    this.updateCachedBlocksAfter(left, { type: 'data deleted', movedFrom: left });
    this.annotations.map(annotations => annotations.updateExistingCachedAnnotations());
    this.deltaStart.adjustForDeletedData(deleted, lengthsBefore);
    return this.regions.adjustForDeletedData(deleted, lengthsBefore);
  }

  postUndoDeleteData(left: TickPositionRecord, regionsToRestore: readonly object[]): void {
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

const emptyState = (sysHolder = new DatasetSysHolder()): DatasetPersistState =>
  new DatasetPersistState(
    new DatasetMetadata(),
    new DatasetSubjects(),
    new Signals(),
    makeCalculations(),
    makeRegions(),
    getAnnotationMaker()?.create(),
    makeDeltaStart(),
    sysHolder,
  );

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
