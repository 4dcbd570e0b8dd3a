/** What a project asks of its recordings, their data and their devices, which have libraries of their own. */
import type { StoredChannels } from 'engine/protocol/stored-channels';
import type { DatasetSys, DeviceManagerSys, RootStorageSys, UnitSys } from 'engine/protocol/types';
import type { SignalId } from 'libs/chart-dataset/signal-id';
import type { SubjectDescriptor } from 'libs/chart-dataset/subject-descriptor';
import type { Unit } from 'libs/chart-dataset/unit';
import type { HistoryActionType } from 'libs/legacy-serialiser/action-subject';
import type { MetadataKeySource } from 'libs/persistence/metadata-key-cache';
import type { PersistenceContext } from 'libs/persistence/persistence-context';
import type { IdOf } from 'libs/utility/id-of';
import type { ZorbelRecordingImpl } from 'libs/zorbel';
import type { DatasetIdMap } from './dataset-id-map';

export interface RecordedSoFar {
  readonly begun: number;
  /** Fewer than begun while one is being recorded. */
  readonly ended: number;
}

export interface ProjectDataset {
  readonly id: string;
  readonly metadata: { readonly name: string };
  readonly datasetSys?: DatasetSys;
  readonly signals: {
    readonly ids: readonly SignalId[];
    readonly all: readonly { readonly id: SignalId; readonly isCalculated: boolean }[];
  };
  /** How many were ever begun and ended here, whatever was deleted since. */
  readonly recordedSoFar: RecordedSoFar;
  setUnit(signalId: SignalId, firstBlock: number, lastBlock: number, unit: Unit): void;
  /** Sends the events that were held back while the recording was set up. */
  sendDelayedEvents(options?: { discardSignalsChangedEvents?: boolean }): void;
  onZorbelLoadComplete(datasetPaths: DatasetIdMap, rootStorage: RootStorageSys): unknown;
  updateSignalsFromSys(): void;
}

export interface AddedDevice {
  addedDeviceInfo: { id: unknown; info: unknown };
  physInfo: { numAnalogInputs: number };
}

export interface ProjectDeviceManager {
  readonly sys?: { getUnit(channelId: string): UnitSys | undefined };
  readonly dataset: { unwrapOrUndefined(): ProjectDataset | undefined };
  addAnyDefaultDevices(asUserAction: boolean): Promise<readonly AddedDevice[]>;
  addDeviceHolders(holders: readonly object[]): void;
  /** Fetches the settings of the devices. */
  onBeforeSerializeAsync(): Promise<void>;
  completeEffects(): Promise<void>;
  /** Whether it keeps the object, and with it the caller's reference. */
  onZorbelLoadComplete(deviceManagerSys: DeviceManagerSys): boolean;
}

export interface ProjectRecording {
  id: string;
  readonly status: 'uninitialized' | 'ready';
  /** Neither samples nor is about to. */
  readonly idle: boolean;
  readonly isSampling: boolean;
  readonly dataset: ProjectDataset;
  /** Recordings of the first projects have none. */
  readonly deviceManager?: ProjectDeviceManager;
  readonly zorbelRecording?: ZorbelRecordingImpl;
  readonly metadataKeyCache?: MetadataKeySource;
  showDevicesUI?: unknown;
  initForLoad(
    zorbelRecording: ZorbelRecordingImpl,
    dataset: ProjectDataset,
    devices: unknown,
    showDevicesUI: unknown,
  ): unknown;
  resume(): void;
  completeEffects(): Promise<void>;
  reconnectToDeviceAsync(rescan: boolean): Promise<unknown>;
  preSerialize(): Promise<void>;
  /** The record of the snapshot, as it is now. `preSerialize` is awaited before. */
  write(): object;
  /** What the recording reflects: the last action that is done on it, and how it came to be the last. Stored with it. */
  lastAction?: object;
  lastActionType?: HistoryActionType;
  writeSettings(context: PersistenceContext): object;
  /** For settings that were stored without the engine's channels: what they tell of them. */
  channelsFromSettings(): StoredChannels;
  clone(options: {
    copyData?: boolean;
    newName?: string;
    zorbelRecording: ZorbelRecordingImpl;
  }): Promise<ProjectRecording>;
  hasExtension(id: string): boolean;
  accessExtension<T = unknown>(id: IdOf<T>): T;
  /** Does nothing the second time. */
  dispose(): Promise<void>;
}

/** The open file of a recording, as the project keeps it. */
export interface RecordingStorage {
  readonly rootStorage: RootStorageSys;
  /** Fails for a file without a snapshot. */
  readAndUpgradeSnapshot(recordingId: string): Promise<ProjectRecording>;
  writeSnapshot(recording: ProjectRecording): Promise<void>;
  /** Of a new recording. It gets to the disk with the step that made it, just before the project knows of that. */
  writeFirstSnapshot(recording: ProjectRecording): Promise<void>;
  /** Something has changed in the recording that no line in its file tells: the next save of the project writes it, too. */
  noteChange(): void;
  release(): void;
}

/** What the holders of an open project work with. */
export interface RecordingHolderDependencies {
  readonly projectFolderPath: string;
  readonly datasetPaths: DatasetIdMap;
  readonly devices: unknown;
  /** Takes over the storage that the engine returned for a new recording. */
  addRecordingStorage(recordingId: string, rootStorage: RootStorageSys): RecordingStorage;
  /** Opens the file when it is not open. */
  getRecordingStorage(recordingId: string): RecordingStorage;
  queryRecordingStorage(recordingId: string): RecordingStorage | undefined;
}

/** A recording that may not be open, or not yet exist. */
export interface RecordingHolder {
  readonly recordingId: string;
  readonly isOpen: boolean;
  readonly recording?: ProjectRecording;
  /** Asking for it opens the file, unless it is open. */
  readonly storage?: RecordingStorage;
  readonly hasOpenedStorage: boolean;
  createRecording(): Promise<{ recording: ProjectRecording }>;
  openRecording(): Promise<{ recording: ProjectRecording }>;
  importRecording(filePath: string): Promise<{ recording: ProjectRecording }>;
  /** It goes on in these channels. */
  createZorbelRecording(channels?: StoredChannels): Promise<ZorbelRecordingImpl>;
  cloneZorbelRecording(
    copyData: boolean,
    desiredName: string,
    isNameFree?: boolean,
  ): { recordingHolder: RecordingHolder; zorbelRecording: ZorbelRecordingImpl };
  /** Nothing after a failure, until `enableRetryOpen`. */
  readRecording(): Promise<ProjectRecording | undefined>;
  enableRetryOpen(): void;
  setRecording(recording: ProjectRecording, recordingId: string): void;
  renameRecording(newId: string, restoring: boolean): Promise<void>;
  followProjectFolder?(projectFolderPath: string): void;
  /** Does nothing the second time. */
  dispose(): Promise<void>;
}

export interface ProjectRecordings {
  readonly recordingHolders: readonly RecordingHolder[];
  readonly openedRecordings: readonly ProjectRecording[];
  readonly allRecordings: readonly ProjectRecording[];
  readonly allSubjects: readonly SubjectDescriptor[];
  readonly anyAreSampling: boolean;
  makeRecordingHolder(recordingId: string | undefined): RecordingHolder;
  makeFromSettings(
    recording: ProjectRecording,
    zorbelRecording: ZorbelRecordingImpl,
    devices: unknown,
  ): Promise<ProjectRecording>;
  get(recordingId: string): ProjectRecording | undefined;
  getRecordingHolder(recordingId: string): RecordingHolder | undefined;
  getIndexOfRecording(recordingId: string): number;
  /** At the end without an index. */
  addRecordingHolder(holder: RecordingHolder, index?: number): unknown;
  remove(recordingId: string): void;
  setDependencies(project: object, devices: unknown, showDevicesUI?: unknown): void;
  /** Called before any recording is opened. */
  setRecordingHolderDependencies?(dependencies: RecordingHolderDependencies): void;
  /** Called when the folder of the open project got another name. */
  followProjectFolder?(projectFolderPath: string): void;
  /** Ends all sampling; resolves when the last samples are in. */
  stop?(): Promise<void>;
  openAllRecordings(): Promise<void>;
  dispose(): Promise<void>;
}
