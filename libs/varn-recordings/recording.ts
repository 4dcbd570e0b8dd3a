import { RecordMode, SysEventType, type TMessageSeverity } from 'engine/protocol/enums';
import type { SysEventData } from 'engine/protocol/event-data';
import type { StoredChannels } from 'engine/protocol/stored-channels';
import type { Dataset } from 'libs/chart-dataset/dataset';
import { kBytesPerFloat, kPrototypeBlock } from 'libs/chart-dataset/dataset-interfaces';
import { DatasetSysHolder } from 'libs/chart-dataset/dataset-sys-holder';
import { SysEventOrder } from 'libs/chart-dataset/recording-device-manager';
import { DeviceManager } from 'libs/device-manager/device-manager';
import type { RecordingOfDevices } from 'libs/device-manager/device-manager-interfaces';
import { isImported } from 'libs/file-utility/file-utility';
import { kCommonTxtCancel, kCommonTxtOK } from 'libs/localisation/common-text-constants';
import { localise } from 'libs/localisation/localise';
import { type PersistenceContext, PersistenceContextImpl } from 'libs/persistence/persistence-context';
import type { JsonObject } from 'libs/serialiser/model-schema';
import { extensionNeedsRecording } from 'libs/service-api/api-base';
import { kChartViewExtensionId } from 'libs/service-api/service-api-interfaces';
import { runUserAction } from 'libs/undohistory/index';
import { getPlatform } from 'libs/varn-config/index';
import type { DevicesImpl } from 'libs/varn-devices/devices';
import type { NotificationAction } from 'libs/varn-errors/error-display';
import { getErrorObject } from 'libs/varn-errors/handle-error';
import { getStoredHistory } from 'libs/varn-project/actions/stored-history';
import { findShell } from 'libs/varn-project/find-shell';
import { kScheduledRecordingsModelId } from 'libs/varn-project/known-models';
import { getProject } from 'libs/varn-project/project-access';
import type { Selection } from 'libs/varn-selection/selection';
import { getLightNotificationStore } from 'libs/varn-state/light-notification-store';
import type { ZorbelRecordingImpl } from 'libs/zorbel/zorbel-recording';
import type { SysDeviceEvent } from 'libs/zorbel-sys/zorbel-types';
import { observable, runInAction } from 'mobx';
import { ChartSampling } from './chart-sampling';
import { lookupRecordingFromDataset } from './dataset-recording-migration';
import { DeleteSelectionUserAction } from './delete-selection-action';
import { DeviceConnection } from './device-connection';
import { showDeviceNotification } from './device-messages';
import { MessagesOfDevices } from './messages-of-devices';
import { RecordingPersistableBase, RecordingPersistState } from './recording-base';
import type { RecordingPlugin, SamplingEventsListener } from './recording-interfaces';
import { RecordingMetadataKeyCache } from './recording-metadata-key-cache';
import { readRecording, readRecordingSettings } from './recording-persist/read-recording';
import { RecordingPersistenceContextImpl } from './recording-persist/recording-persistence-context';
import { writeRecording, writeRecordingSettings } from './recording-persist/write-recording';
import { SamplingStatus, SessionRecording } from './sampling';
import { SamplingListeners } from './sampling-listeners';
import { getStopInformation } from './stop-information';
import { nameOfRecording } from './wished-names';

export interface CloneRecordingOptions {
  /** Else only what a new recording needs to be set up like this one. */
  copyData?: boolean;
  newName?: string;
  /** The engine's copy. From now on it belongs to the clone. */
  zorbelRecording: ZorbelRecordingImpl;
}

/**
 * One recording of the project: its data, its devices, and what goes on between them. It samples once it is "ready", that is
 * connected to the engine and in use. A recording that was read is connected by its holder and put to use by whoever shows it.
 */
export class Recording extends RecordingPersistableBase implements RecordingOfDevices {
  @observable accessor status: 'uninitialized' | 'ready' = 'uninitialized';
  zorbelRecording: ZorbelRecordingImpl | undefined;
  devicesRef: DevicesImpl | undefined;
  samplingState: ChartSampling | undefined;
  readonly propertiesId = 'RecordingProperties';
  readonly propertiesTitle = 'Recording Properties';
  /** Passed on to clones. */
  showDevicesUI: unknown;
  plugins: readonly RecordingPlugin[] = [];
  /** State of plug-ins that are not here, or could not read it; written back as it was. */
  unknownPlugins: JsonObject = {};
  readonly sessionRecording: SessionRecording;
  readonly metadataKeyCache = new RecordingMetadataKeyCache(this);
  private readonly connection = new DeviceConnection(this);
  private readonly messages = new MessagesOfDevices(this);
  private readonly samplingListeners = new SamplingListeners();
  private disposal: Promise<void> | undefined;

  constructor(state: RecordingPersistState) {
    super(state);
    this.sessionRecording = new SessionRecording(this);
  }

  // Beginnings

  /** Fails when the engine offers no devices for the recording. */
  static create(
    zorbelRecording: ZorbelRecordingImpl,
    dataset: Dataset,
    deviceSettingsExist: boolean,
    devices?: DevicesImpl,
  ): Recording {
    const deviceManager = DeviceManager.fromDataset(zorbelRecording, dataset, { devices }).unwrap(
      'The recording has no device manager',
    );
    const recording = new Recording(new RecordingPersistState(dataset, deviceManager));
    recording.devicesRef = devices;
    deviceManager.setRecording(recording);
    recording.zorbelRecording = zorbelRecording;
    recording.state.awaitsDevices = !deviceSettingsExist;
    recording.resume();
    return recording;
  }

  static read(
    recordingId: string,
    snapshot: string,
    context: PersistenceContext = new RecordingPersistenceContextImpl(recordingId),
  ): Recording {
    return readRecording(snapshot, context, state => new Recording(state));
  }
  static readSettings(
    recordingId: string,
    settings: string,
    context: PersistenceContext = new RecordingPersistenceContextImpl(recordingId),
  ): Recording {
    return readRecordingSettings(settings, context, state => new Recording(state));
  }

  /** Everything that the record holds has been read. */
  onDeserializeComplete(context: PersistenceContext): void {
    if (context instanceof RecordingPersistenceContextImpl) this.id = context.recordingId;
    for (const extension of this.extensions) {
      if (extensionNeedsRecording(extension)) extension.setRecording(this);
    }
    if (!this.hasExtension(kChartViewExtensionId)) return;
    const { channelDescriptors } = this.accessExtension(kChartViewExtensionId);
    channelDescriptors?.runPostDeserializationUpgrades?.(this);
  }

  /** For a recording that was read, when the engine has opened it. */
  initForLoad(
    zorbelRecording: ZorbelRecordingImpl,
    dataset: Dataset,
    devices: DevicesImpl | undefined,
    showDevicesUI?: unknown,
  ): void {
    if (this.isInitialised()) return;
    this.zorbelRecording = zorbelRecording;
    this.dataset = dataset;
    this.devicesRef = devices;
    this.showDevicesUI = showDevicesUI;
    const { deviceManager } = this;
    deviceManager.setDependencies({ devices, recording: this });
    const sys = zorbelRecording.getDeviceManagerSys();
    if (sys && !deviceManager.onZorbelLoadComplete(sys)) sys.releaseRef();
    for (const plugin of this.plugins) plugin.initialize?.(this);
    // The page that began the run is gone: somebody must see its end.
    if (deviceManager.isSampling) this.resume();
  }

  /** For a recording that was read from the record of another one, whose settings it takes over. */
  initForClone(
    _newName: string | undefined,
    zorbelRecording: ZorbelRecordingImpl,
    sourceDeviceManager: DeviceManager,
    devices: DevicesImpl | undefined,
    showDevicesUI?: unknown,
  ): void {
    if (this.isInitialised()) return;
    const datasetSys = zorbelRecording.getDatasetSys();
    if (!datasetSys) throw new Error('unable to create new dataset sys');
    // Before anything is sent to the engine.
    if (sourceDeviceManager !== this.deviceManager) sourceDeviceManager.copySettingsTo(this.deviceManager);
    this.dataset.initForClone(DatasetSysHolder.fromSys(datasetSys));
    this.initForLoad(zorbelRecording, this.dataset, devices, showDevicesUI);
    this.resume();
  }

  private isInitialised(): boolean {
    if (this.status !== 'ready') return false;
    console.trace('Attempting to initialize recording for a second time. Returning immediately.');
    return true;
  }

  async clone(options: CloneRecordingOptions): Promise<Recording> {
    const { copyData = false, newName, zorbelRecording } = options;
    const filter = copyData ? 'all' : 'setting';
    const writeContext = new PersistenceContextImpl({ filter });
    const readContext = new RecordingPersistenceContextImpl(this.id, { filter });
    const record = copyData ? this.write(writeContext) : this.writeSettings(writeContext);
    const text = JSON.stringify(record);
    const clone = copyData
      ? Recording.read(this.id, text, readContext)
      : Recording.readSettings(this.id, text, readContext);
    clone.initForClone(newName, zorbelRecording, this.deviceManager, this.devicesRef, this.showDevicesUI);
    if (copyData) this.dataset.regions.cloneTo(clone.dataset);
    clone.reconnectToDevice(false);
    await clone.dataset.signalCalculations.onZorbelLoadComplete();
    if (isImported(this.id)) {
      getLightNotificationStore().showNotification('project-manager-service/IMPORT_DATASET_WARNING', undefined, false);
    }
    return clone;
  }

  // Life

  /** Puts the recording to use, now or again. */
  resume(): void {
    this.deviceManager.resume().catch(error => console.warn('The devices of a recording are not ready', error));
    if (this.status === 'ready') return;
    this.dataset.registerSysEventObserver(this.onSysEvent, SysEventOrder.Recording);
    this.registerWithDevices();
    this.registerWithDeviceManager();
    this.deviceManager.establishContextWithProxies();
    this.initSampling();
    runInAction(() => {
      this.status = 'ready';
    });
    if (this.awaitingDefaultDevices) void this.addAnyDefaultDevices(false);
  }
  /** It stays connected, and nobody looks after its devices. */
  suspend(): void {
    this.deviceManager.suspend();
  }

  initSampling(): void {
    this.samplingState = new ChartSampling(this, this);
  }

  async completeEffects(): Promise<void> {
    await this.connection.completeEffects();
    await this.deviceManager.completeEffects();
    await this.dataset.completeEffects();
  }

  /** Ends sampling first. A second call ends with the first. */
  override dispose(): Promise<void> {
    this.disposal ??= this.doDispose();
    return this.disposal;
  }
  get isDisposed(): boolean {
    return this.disposal !== undefined;
  }
  private async doDispose(): Promise<void> {
    this.messages.answerWaitingDevice(false);
    if (!this.idle) await this.setSampling(false);
    this.samplingState?.onRecordingStopped();
    for (const plugin of this.plugins) plugin.dispose?.();
    this.zorbelRecording?.release();
    await this.deviceManager.dispose();
    this.dataset.unregisterSysEventObserver(this.onSysEvent);
    this.connection.dispose();
    this.dataset.dispose();
    this.sessionRecording.dispose();
  }

  // Identity

  get id(): string {
    return this.dataset.id;
  }
  set id(id: string) {
    this.dataset.id = id;
  }
  get name(): string {
    return nameOfRecording(this.id);
  }

  // Sampling

  /** Of the latest start: nobody has asked for it, so stimuli that were stopped before stay so. */
  goesOn = false;

  /** Also while the devices have been started and no samples are there yet. */
  get isSampling(): boolean {
    return this.deviceManager.isSampling || this.sessionRecording.isSampling;
  }
  /** What is sampled is kept. */
  get isRecording(): boolean {
    return this.isSampling && this.deviceManager.recordMode === RecordMode.kRecord;
  }
  get idle(): boolean {
    return this.sessionRecording.idle && !this.isSampling;
  }
  /** Its units are free for whoever starts next: the engine has the stop before that start. */
  get isBeingStopped(): boolean {
    return this.sessionRecording.status === SamplingStatus.Stopping;
  }
  /** The hardware is still being looked for. */
  get isWaitingForSearch(): boolean {
    return this.devicesRef?.searchStatus.type === 'started';
  }
  /** Also true while it does. As of the last look at the hardware. */
  get canSample(): boolean {
    const { isSamplingAvailable, deviceProxies } = this.deviceManager;
    return this.isSampling || (!this.isWaitingForSearch && isSamplingAvailable && deviceProxies.length > 0);
  }

  /**
   * Never fails, and ends when the devices are started, or when the last samples are on the disk. Each start says for itself
   * whether what it samples is kept, and whether it only goes on with what was interrupted.
   */
  setSampling(startSampling: boolean, recordMode = RecordMode.kRecord, goesOn = false): Promise<void> {
    const { sessionRecording } = this;
    if (startSampling) this.goesOn = goesOn;
    if (this.status !== 'ready') this.resume(); // else it would not hear of the run
    return startSampling && sessionRecording.idle
      ? sessionRecording.startSampling(recordMode)
      : sessionRecording.setSampling(startSampling, recordMode);
  }
  setSamplingAsync(startSampling: boolean): Promise<void> {
    return this.setSampling(startSampling);
  }
  stop(): void {
    if (this.isSampling) this.samplingState?.stop();
    else if (!this.idle) void this.setSampling(false);
  }

  /** The button of the sampling toolbar. A schedule may have its own way. */
  async toggleRecording(): Promise<void> {
    const sampler = getProject()?.getProjectModelById(kScheduledRecordingsModelId)?.sampler;
    if (sampler) {
      if (!(await sampler.presentSamplingWarnings(this.isRecording, this))) return;
      if (await sampler.onSamplingButtonClicked(this.isSampling, this)) return;
    }
    await this.setSampling(!this.isSampling);
  }

  /** Of what is kept, while sampling. */
  getBytesPerSecond(): number {
    const { dataset } = this;
    let samplesPerTick = 0;
    for (const { id } of dataset.signals.recorded) {
      samplesPerTick += dataset.getBlockChannel(kPrototypeBlock, id)?.getTickToSample().samplesPerTick ?? 0;
    }
    if (samplesPerTick === 0) return 0;
    return (samplesPerTick / dataset.datasetSys.secsPerTick(kPrototypeBlock)) * kBytesPerFloat;
  }

  // Events of the engine

  readonly onSysEvent = (error: Error | null, type: SysEventType, data?: object): void => {
    const { dataset, samplingListeners } = this;
    this.sessionRecording.onSysEvent(error, type, data);
    switch (type) {
      case SysEventType.kOnPrepareForSampling:
        // As a rule the save is on the disk before the first samples.
        getStoredHistory().onDataBegin?.(this.id);
        break;
      case SysEventType.kOnRecordStart: {
        const { recordFlags } = data as SysEventData<typeof type>;
        dataset.refreshSignalData(dataset.signals.ids);
        this.samplingState?.onRecordingStarted();
        samplingListeners.tell(listener => listener.onRecordingStarted(dataset.samplingTickSource, recordFlags));
        getStoredHistory().onDataBegin?.(this.id);
        break;
      }
      case SysEventType.kOnUpdateChannels:
        if ((data as SysEventData<typeof type> | undefined)?.lostFrom) getStoredHistory().onDataLost?.(this.id);
        break;
      case SysEventType.kOnRecordEnd: {
        const info = getStopInformation(dataset);
        samplingListeners.tell(listener => listener.onRecordEnd(dataset, info));
        break;
      }
      case SysEventType.kOnSamplingStopped: {
        const info = getStopInformation(dataset);
        dataset.refreshSignalData(dataset.signals.ids);
        this.samplingState?.onRecordingStopped();
        this.sessionRecording.onSampingStopped(info);
        samplingListeners.tell(listener => listener.onRecordingStopped(dataset, info));
        break;
      }
      case SysEventType.kOnDeviceManagerError:
      case SysEventType.kOnDeviceEvent:
        try {
          this.handleDeviceSysEvent(data as SysEventData<typeof type>);
        } catch (failure) {
          console.error(getErrorObject(failure).message);
        }
    }
  };

  get listeners(): readonly SamplingEventsListener[] {
    return this.samplingListeners.all;
  }
  addSamplingEventsListener(listener: SamplingEventsListener): void {
    this.samplingListeners.add(listener);
  }
  removeSamplingEventsListener(listener: SamplingEventsListener): void {
    this.samplingListeners.remove(listener);
  }
  onRecordingUpdate(): void {
    this.samplingListeners.tell(listener => listener.onRecordingUpdate());
  }
  onRecordingUpdateSlow(): void {
    this.samplingListeners.tell(listener => listener.onRecordingUpdateSlow?.());
  }
  onRecordingUpdateVerySlow(): void {
    this.samplingListeners.tell(listener => listener.onRecordingUpdateVerySlow?.());
  }

  handleDeviceSysEvent(event: SysDeviceEvent): void {
    this.messages.handle(event);
  }
  showDeviceErrorNotification(
    event: SysDeviceEvent,
    actions: readonly NotificationAction[],
    defaultSeverity?: TMessageSeverity,
  ): void {
    showDeviceNotification(event, this.id, actions, defaultSeverity);
  }

  // Devices

  /** One that was deleted may come back, and lives on until then; what happens to it is no action of the project. */
  get isInProject(): boolean {
    return Object.is(lookupRecordingFromDataset(this.dataset), this);
  }
  get awaitingDefaultDevices(): boolean {
    return this.state.awaitsDevices;
  }
  get suppressingAddDefaultDevices(): boolean {
    return this.connection.suppressingAddDefaultDevices;
  }
  setSuppressAddDefaultDevices(isSuppressed: boolean): void {
    this.connection.suppressingAddDefaultDevices = isSuppressed;
  }
  addAnyDefaultDevices(asUserAction: boolean): Promise<void> {
    return this.connection.addAnyDefaultDevices(asUserAction);
  }
  get reconnectingToDevice(): boolean {
    return this.connection.reconnectingToDevice;
  }
  reconnectToDeviceAsync(rescanDevices: boolean): Promise<void> {
    return this.connection.reconnectToDeviceAsync(rescanDevices);
  }
  reconnectToDevice(rescanDevices: boolean): void {
    void this.reconnectToDeviceAsync(rescanDevices);
  }
  registerWithDevices(): void {
    this.connection.registerWithDevices();
  }
  registerWithDeviceManager(): void {
    this.connection.registerWithDeviceManager();
  }

  // Data

  /** Asks first. A point has no data. By the time of the answer, the recording may be sampling, or have left the project. */
  async uaDeleteSelection(selection: Selection): Promise<void> {
    if (this.isSampling || selection.isSinglePoint) return;
    const answer = await findShell()?.dialogs.messageBox({
      type: 'warning',
      title: localise('recording.delete-data.title', 'Confirm deletion of data'),
      message: localise(
        'recording.delete-data.message',
        'Are you sure you want to delete selected data for all signals?\nThis will affect regions and annotations in your selection.',
      ),
      buttons: [kCommonTxtCancel, kCommonTxtOK],
      defaultId: getPlatform() === 'mac' ? 1 : 0,
      cancelId: 0,
    });
    if (answer !== 1 || this.isSampling || this.isDisposed || !this.isInProject) return;
    await runUserAction(() => new DeleteSelectionUserAction({ recording: this, inputs: { selection } }));
  }

  refreshSubjectsForCalculatedSignals(): void {
    this.dataset.refreshCalculatedSignalSubjects();
  }

  // The stored form

  /** Awaited before a write, to fetch what the engine knows better. */
  async preSerialize(): Promise<void> {
    for (const extension of this.persisted.values()) {
      await (extension as { onBeforeSerializeAsync?(): Promise<void> }).onBeforeSerializeAsync?.();
    }
    await this.deviceManager.onBeforeSerializeAsync(); // last: settings may be changed meanwhile
  }
  write(context: PersistenceContext = new PersistenceContextImpl()): JsonObject {
    return writeRecording(this, context);
  }
  writeSettings(context: PersistenceContext = new PersistenceContextImpl()): JsonObject {
    return writeRecordingSettings(this, context);
  }
  /** Of the inputs that have a device: other signals were there for their data alone. */
  channelsFromSettings(): StoredChannels {
    const classes = Object.values(this.deviceManager._deviceManagerSettings?.deviceClasses ?? {});
    const devices = classes.flatMap(({ devices }) => Object.values(devices));
    const inputs = devices.flatMap(({ streams }) => streams.map(({ recordedSignal }) => recordedSignal));
    return this.dataset.channelsFromSignals(inputs);
  }
}
