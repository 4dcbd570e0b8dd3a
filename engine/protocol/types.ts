/**
 * What the engine offers to the models: the interfaces of its objects and the records that travel.
 *
 * A member's comment begins with how it is answered: P in the page, cheap enough for rendering; B by one blocking call to
 * the service; M by a message without answer, taken in order; A later, once, through its callback or promise.
 */
import type {
  CalcSourceSys,
  CalcSymbolSys,
  CalculationSys,
  RangeCalcCallback,
  RangeCalcSys,
} from './calculation-types';
import type { DeviceManagerSys, PhysicalDeviceInfo } from './device-types';
import type { DriveType, RecordMode, SysEventType, UnitPrefix } from './enums';
import type { ZorbelError } from './error';
import type { StoredChannels } from './stored-channels';

export type * from './calculation-types';
export type * from './device-types';
export type { DriveType };

export type Cb<R = void> = (error: ZorbelError | null, result?: R) => void;
/** Compared without regard to letter case */
export type Iid = string;
export interface TickPosition {
  blockIndex: number;
  offsetInBlock: number;
}
/** P, M; asked anew every time */
export interface EngineObject {
  queryInterface(iid: Iid): object | undefined;
  release(): void;
}
export interface ChannelIdRecord {
  id: string;
  _userName: string;
  _calcName: string;
}
export interface ChannelIdentity {
  /** Another one when the number has begun afresh for another input */
  origin: number;
  /** By the user, before it was made unique; '' = none */
  requestedName: string;
  /** The input's own name, when it is of another kind than what the channel has recorded last */
  otherInput?: string;
}
/** By channel ids. Of channels that ask for the same name, the one with the lowest number has it */
export interface NameOrder {
  order: Readonly<Record<string, number>>;
  /** For when all have one subject, or for when each has its own: for whichever is not so now */
  otherOrder?: Readonly<Record<string, number>> | undefined;
  /** What they are called; each keeps its name if it asks for it. Without this, all are named anew in the order */
  names?: Readonly<Record<string, string>> | undefined;
}
/** Filled by the engine, without leading point */
export interface ReportedPath {
  path: string;
}

export interface ProjectSys {
  /** M */
  release(): void;
  /** A; completion always comes, without argument; does not wait for root storages, which are committed and released after it */
  releaseAsync(completion: () => void, isNormalShutdown?: boolean): void;
  /** A; before any recording is opened */
  recoverDataIfNeeded(recordingsFolder: string, projectFolder: string, cb: Cb<RecoveryResult>): void;
  /**
   * A; "Recordings/Recording N.vtxrec", first free N; with `channels`, it goes on in those of another recording. With a name that is
   * known to be free nobody waits for the drive
   */
  createNewRecording(cb: Cb<SessionResult>, channels?: StoredChannels, freeName?: string): void;
  /** A */
  importFile(filePath: string, cb: Cb<SessionResult>, freeName?: string): void;
  /** A; storage is the last argument; the very one comes back */
  openRecording(recordingId: string, cb: Cb<SessionResult>, rootStorage?: RootStorageSys): void;
  /** B; accepts an id that is open; hands back the very storage passed in */
  openRecordingSync(recordingId: string, rootStorage?: RootStorageSys): SessionResult;
  /** P; only when open */
  getRecordingSys(recordingId: string): RecordingSys | undefined;
  /** P when open, else B: opens the recording */
  getDatasetSys(datasetId: string, rootStorage?: RootStorageSys): DatasetSys | undefined;
  /** P; fixed list, then units in use, then added ones; first entry is "no unit" */
  getAllUnits(): { prefix: UnitPrefix; name: string }[];
  /** P; in the list at once, for this run */
  addNewUnit(prefix: UnitPrefix, name: string): void;
  /** B; throws for a missing file without kQelStgCreate */
  openRootFileStorage(recordingId: string, mode: number, options?: number, place?: string): RootStorageSys;
  /** A; id really given. The recording stays in use, and has its former id until then */
  renameRecording(currentId: string, desiredId: string, cb: Cb<string>): void;
  /** B; file and folder */
  renameProject(projectRootStorage: RootStorageSys, desiredProjectPath: string): string;
}
export interface SessionResult {
  type: 'SESSION_CREATED' | 'CREATE_SESSION_FAILED';
  /** Both are the recording id */
  session: { id: string; datasetId: string };
  /** The same two again */
  id: string;
  datasetId: string;
  /** Both set exactly when created */
  recording?: RecordingSys;
  rootStorage?: RootStorageSys;
  errorMessage?: string;
  dataErrors?: DataError[];
}
export interface DataError {
  recordingId: string;
  reason: string;
  filePath?: string;
}
export interface RecoveryResult {
  anyError?: string;
  dataErrors?: DataError[];
}

export interface RootStorageSys extends EngineObject {
  /** Where the file lies now */
  readonly path: string;
  /** Another program has taken its place, so it lies beside. Whatever lies under its name is not its file */
  readonly isBeside: boolean;
  /** Asked for, or a recording whose file may not be changed: commits fail */
  readonly isReadOnly: boolean;
  /** Something was written that no commit has put into the file yet */
  readonly hasUncommitted: boolean;
  /** A new recording that could not be made yet. Whatever lies under its name is not its file */
  readonly isWithoutFile: boolean;
  /** B */
  existsSync(streamName: string): boolean;
  /** B; a missing stream is made, size 0, also for reading */
  openStream(streamName: string, mode?: number): StreamSys;
  /** B; empties an existing one */
  createStream(streamName: string, mode?: number): StreamSys;
  /** A with callback, B without */
  commit(cb?: (error?: ZorbelError | null) => void): void;
  /** M, the last one B: commits what is left and closes the file */
  release(): void;
}
/** One position per handle */
export interface StreamSys extends EngineObject {
  /** B; null = current position */
  readSync(buffer: Uint8Array, offset: number, length: number, position: number | null): number;
  /** B; whole stream */
  readFileSync(options?: 'utf8' | null | { encoding?: 'utf8' | null; flag?: string }): string | Uint8Array;
  /** A; at the position */
  write(data: string | Uint8Array, options: unknown, cb: (error?: ZorbelError | null) => void): void;
  /** A; replaces all, also by a shorter text */
  writeFile(data: string | Uint8Array, options: unknown, cb: (error?: ZorbelError | null) => void): void;
  /** B */
  getStreamSizeBytes(): number;
  /** M; cuts or fills with 0; empties the incremental stream */
  setStreamSizeBytes(size: number): void;
  /** P; from start, position, end; new position */
  seek(offset: number, origin: 0 | 1 | 2): number;
  /** M; pending writes are completed */
  release(): void;
}

export interface RecordingSys extends EngineObject {
  /** P */
  getDatasetSys(): DatasetSys | undefined;
  /** P; a new reference, returned with releaseRef() */
  getDeviceManagerSys(): DeviceManagerSys | undefined;
  /** A; ONE argument, never an error. Recorded unless the start asks for monitoring, whatever the run before was */
  setSampling(start: boolean, cb: (answer?: SamplingAnswer) => void, recordMode?: RecordMode): void;
  /** P+M; for data to come */
  setUnit(channelId: string, unit: UnitSys): void;
  /** P */
  getUnit(channelId: string): UnitSys;
  /** B; new recording file. Without data, and with a name that is known to be free, nobody waits for the drive: P+M */
  clone(copyData: boolean, desiredName: string, isNameFree?: boolean): SessionResult;
  /** A */
  reconnectToDevices(rescan: boolean, cb: Cb<ReconnectAnswer>): void;
  /** M, the last one B */
  release(): void;
}
export type SamplingAnswer =
  | { type: 'RECORDING_PENDING' | 'RECORDING_STARTED' | 'RECORDING_STOPPED' }
  | { type: 'SET_RECORDING_FAILED'; reason: string };
export type ReconnectAnswer =
  | { type: 'RECORDING_AVAILABLE' }
  | { type: 'RECORDING_UNAVAILABLE' | 'HUNG_DEVICE_NEEDS_RESTART'; device: PhysicalDeviceInfo };

export interface DatasetSys extends EngineObject {
  // identity and events
  /** P; recording id; "memory-N" without a file, unique */
  getIdInProject(): string;
  /** P; replaces the former one */
  setEventHandler(handler: (error: ZorbelError | null, type: SysEventType, data?: object) => void): void;
  /** A */
  onAllQueuedEventsFired(flags: number, cb: Cb): void;
  /** P; the one connected; released by the caller */
  getDeviceManagerSys(): DeviceManagerSys | undefined;
  /** P; shares samples */
  cloneSys(copyData: boolean): DatasetSys | undefined;
  /** A; "qelcht" */
  exportToFile(filePath: string): Promise<void>;
  /** M; undo data of deletions may go */
  clearZorbelActions(): void;

  // blocks and time: all P
  /** Counts the filling block */
  readonly numberOfBlocksSys: number;
  /** −1 when none */
  readonly samplingBlockIndex: number;
  /** Ever recorded here, whatever was deleted since; what is only monitored does not count */
  readonly recordedSoFarSys: { begun: number; ended: number };
  /** Live; 0 for −1 or a missing block */
  getBlockLengthTicks(block: number): number;
  /** Of the samples taken at this date (milliseconds since 1970), also when their event is still to come; none while nothing is sampled */
  placeSampledAt(date: number): TickPosition | undefined;
  /** Nearest double of the decimal value */
  secsPerTick(block: number): number;
  QelPositionToSeconds(block: number, offset: number, timeMode: number): number;
  /** Date text in the page's language */
  QelPositionToDate(block: number, offset: number, timeMode: number): string;
  /** Called while drawing */
  BlockSecondsToQelPositionSys(flags: number, block: number, seconds: number): TickPosition;
  /** QelEnumDataType.Float, 0 without channels; 4 bytes a sample */
  getBlockDataTypeSys(): number;

  // channels: all P; setters also M
  /** (−1, kNChanAll): recorded slots, never calculated channels */
  numberOfChannelsSys(block: number, flags: number): number;
  /** Every slot below that count; adds nothing */
  getRecordedChannelId(inputIndex: number): ChannelIdRecord | undefined;
  setRecordedChannelId(inputIndex: number, id: string, userName: string): void;
  /** Name the device gives its input */
  getRecordedChannelDefaultName(inputIndex: number): string;
  /** Recorded or calculated */
  channelExists(id: string): boolean;
  /** Stream enabled on an enabled device */
  signalWillSampleSys(id: string): boolean;
  /** Name shown; equal to the id = none */
  getChannelName(id: string): string;
  /** Name made unique within the subject; '' clears the user name */
  setChannelNameSys(id: string, name: string, flag: number): string;
  /** '' = none */
  getSubjectOnChannel(id: string): string;
  /** Answers the channel's name under the new subject */
  setSubjectOnChannelSys(id: string, subject: string): string;
  getChannelIdentity(id: string): ChannelIdentity | undefined;
  /** For a new recording with the same settings, perhaps in another project */
  getStoredChannels(): StoredChannels;
  /** For undo, which puts the order back */
  getNameOrder(): NameOrder;
  setNameOrder(order: NameOrder): void;
  /** Throws for an unknown channel */
  getUnit(id: string, block: number): UnitSys;
  /** Both ends included; kPrototypeRecord twice = data to come, as last block alone = from firstBlock on and data to come */
  setUnitSys(id: string, firstBlock: number, lastBlock: number, unit: UnitSys, inputKind?: string): void;
  /** For which input a conversion from that base unit is made now; given to `setUnitSys`, undo and redo reach the same one */
  getInputKind(id: string, baseUnit: string): string | undefined;
  /** A; before any block too */
  setUnitAsync(id: string, unitIndex: 0, block: number, unit: UnitSys, cb: Cb): void;
  /** Nothing is no error */
  getBlockChannelSys(block: number, id: string): BlockChannelSys | undefined;
  getBlockChannelDefaultYRange(block: number, id: string): YRange;
  /** Throws after release */
  signalHasEvents(id: string): boolean;
  /** '' for an empty id */
  getSignalSettingsInfo(id: string, block: number, asText: boolean): string;

  // one value, and the clipboard
  /** P, B on a miss; NaN missing; THROWS while the channel's calculation commits */
  getSignalValue(flags: number, id: string, block: number, offset: number): number;
  /** P; the drive is busy, or the channel still being calculated there: a NaN may stand for a value to come. Event 4 tells when it is there */
  isValueLate(id: string, block: number): boolean;
  /** P; of the last tenth of a second that a device has sampled, in the unit shown; NaN for calculated channels, and without such data */
  getRecentMean(id: string): number;
  /** A; fills the system clipboard; throws when it is too much */
  copySelectionIntoClipboardAsText(
    leftBlock: number,
    leftOffset: number,
    rightBlock: number,
    rightOffset: number,
    ids: string[],
  ): Promise<void>;

  // requests: A
  getPixelsDataSys(
    block: number,
    id: string,
    startItem: number,
    itemCount: number,
    samplesPerItem: 1 | 10 | 200 | 8000,
    byteWindow: Uint8Array,
    cb: Cb<{ itemsReturned: number; blockChannelIsFilling: number; samplesInBlockChannel: number }>,
  ): void;
  /** Ends included, order of time; start beyond end = none */
  getEventDataSys(
    id: string,
    block: number,
    startOffset: number,
    endOffset: number,
    cb: Cb<{ events: { position: TickPosition }[]; blockChannelIsFilling: number; samplesInBlockChannel: number }>,
  ): void;
  getEventTextureSys(
    id: string,
    clear: boolean,
    block: number,
    startBlockPixel: number,
    pixelsPerTick: number,
    leftEdgePixel: number,
    startOffset: number,
    endOffset: number,
    textureRow: Uint8Array,
    cb: Cb,
  ): void;
  /** In the unit shown; end block −1 = last */
  findYDataRangeSys(
    id: string,
    startBlock: number,
    startOffset: number,
    endBlock: number,
    endOffset: number,
    flags: number,
    cb: Cb<{ min: number; max: number }>,
  ): void;
  /** '' = mean */
  dataCalculation(
    name: string,
    id: string,
    startBlock: number,
    startOffset: number,
    endBlock: number,
    endOffset: number,
    cb: Cb<number>,
  ): void;

  // range calculations, delta reference, calculated channels
  /** P+M; throws for an unknown class */
  createRangeCalculation(
    managerIndex: number,
    classId: string,
    callback: RangeCalcCallback,
    dataChannelId: string | undefined,
    recordedChannelId: string,
    recordedChannelSubject: string,
    startBlock: number,
    startOffset: number,
    endBlock: number,
    endOffset: number,
    rangeCalcFlags?: number,
    createFlags?: number,
  ): RangeCalcSys;
  /** P+M; [] = all channels */
  setDelta(ids: string[], block: number, offset: number): void;
  /** P+M; harmless when none is set */
  clearDelta(): void;
  applySignalCalculation(
    functionJs: string,
    functions: object,
    inputValues: unknown[],
    outputsToSignals: Map<string, ChannelIdRecord>,
    cb: Cb<{ outputSignalIdOutputNames: (ChannelIdRecord & { outputName: string })[]; calculationSys: CalculationSys }>,
    /** Values are computed only when something asks for them, as for recordings that are opened */
    isOnDemand?: boolean,
    /** The outputs are no signals of the dataset: they go with it */
    isPassing?: boolean,
  ): void;
  /** P; never throws: an id that is absent or not there yet is all gaps until it comes */
  getCalculationsSys(): { createCalcSource(id?: string): CalcSourceSys };

  // annotations: all P, writers also M
  /** Number only when it gave one */
  addAnnotation(record: AnnotationRecord, idNumber: number): number | undefined;
  /** Replaces the whole record */
  updateAnnotation(record: AnnotationRecord): void;
  deleteAnnotation(id: number): void;
  getAnnotation(id: number): AnnotationRecord | undefined;
  /** In a block that goes on since before this page: event 10 tells of it when the block has come */
  isAnnotationToCome(id: number): boolean;
  /** By position, then number */
  getAllAnnotations(): AnnotationRecord[];
  /** Same order, both ends included */
  getAnnotationIdsInRange(startBlock: number, startOffset: number, endBlock: number, endOffset: number): number[];
  /** −1 = none */
  getRightMostAnnotationIdInRange(startBlock: number, startOffset: number, endBlock: number, endOffset: number): number;
  /** Never the same twice */
  getNextAnnotationId(): number;

  // deletion of data
  /** P+M */
  deleteDataSys(
    deletionId: string,
    leftBlock: number,
    leftOffset: number,
    rightBlock: number,
    rightOffset: number,
  ): void;
  /** P+M */
  undoDeleteDataSys(deletionId: string): void;
  /** M */
  release(): void;
}
/** In the prefixed unit; × scaleToUnits = unprefixed */
export interface YRange {
  min: number;
  max: number;
  scaleToUnits: number;
}

/** Asked of a dataset through queryInterface. P+M */
export interface IDatasetServices {
  clear(): void;
  blockSysEventsTilNextLoop(): void;
}
/** Asked of an in-memory dataset, which answers only without a device manager */
export interface ISetDatasetSamplingFakeSys {
  startSampling(samplesPerSec: number): boolean;
  stopSampling(): boolean;
  isSampling(): boolean;
  /** Computed inside the call; total ticks of block 0; result 0 = all asked for */
  fakeSamplingUpdate(ticks: number): { samplingTicks: number; result: number };
}
/** Asked of an in-memory dataset; an unknown id makes the channel */
export interface IChannelCalcs {
  setChannelCalc(id: string, calc: CalcSymbolSys, text: string, flags: number): void;
}

/** P */
export interface BlockChannelSys {
  /** Live */
  numberOfSamples(): number;
  /** `sampleAtTickZero` is 0 unless a deletion cut between two samples */
  getTickToSample(): { samplesPerTick: number; sampleAtTickZero: number };
  getUnit(): UnitSys;
  getDefaultYRange(): YRange;
  hasDataSys(): boolean;
  /** Works for a dropped monitored block too */
  release(): void;
}
export interface UnitValues {
  baseValue1: string | number;
  unitValue1: string | number;
  baseValue2: string | number;
  unitValue2: string | number;
  unprefixedBaseUnitName: string;
  baseUnitPrefix: UnitPrefix;
  isOn: boolean;
  unprefixedUserUnitName: string;
  userUnitPrefix: UnitPrefix;
  decimalPlaces: number;
}
/** P; a value of its own, changes nothing until it is set on a channel */
export interface UnitSys {
  setTwoPointConversionValues(
    baseValue1: string | number,
    unitValue1: string | number,
    baseValue2: string | number,
    unitValue2: string | number,
    unprefixedBaseUnitName: string,
    baseUnitPrefix: UnitPrefix,
    isOn: boolean,
    unprefixedUserUnitName: string,
    userUnitPrefix: UnitPrefix,
    decimalPlaces: number,
  ): void;
  getTwoPointConversionValues(): UnitValues;
  getErrorMessage(): string | undefined;
  isEqual(other: UnitSys): boolean;
  setUnitsName(name: string, prefix: UnitPrefix, isUserUnits: boolean): void;
  setIsOn(on: boolean): void;
  /** Both in prefixed units */
  baseToUnit(value: number): number;
  unitToBase(value: number): number;
}
/** Plain data; a copy is handed out */
export interface AnnotationRecord {
  id: number;
  blockIndex: number;
  /** May be fractional and may equal the block's length */
  offsetInBlock: number;
  /** Engine id, or "ALL" */
  channelId: string;
  name: string;
  /** QelCommentFlags, any 32-bit word */
  flags: number;
  /** JSON text is accepted too */
  properties: {
    tags: { name: string; type: string }[];
    colorIndex: number;
    subject?: string;
    source?: 'stimulator';
    metadata?: Record<string, Record<string, { prefixedValue: number | string; units?: string; prefix?: UnitPrefix }>>;
  };
}

/** Polled every 10 ms; values change between turns only */
export interface EngineTask {
  isFinished: boolean;
  /** 0 … 1 */
  progress: number;
  progressIsIndeterminate: boolean;
  finishedCancelling: 'unknown' | 'success' | 'fail';
  error?: string;
  extraData?: unknown;
  isBlocking?: boolean;
  /** Complete, cancelled, failed to cancel, error; absent until isFinished is set, since any value hides "cancelling" or ends the polling */
  zorbelTaskState?: 1 | 3 | 4 | 5;
  /** M; true = cancelling has begun; the partial file is removed */
  tryCancel(): boolean;
}
