/** Devices, their settings and their stimulator outputs, as the engine offers them. Comments begin as in `types.ts`. */
import type {
  InhibitFlags,
  LimitType,
  QelEnumDevConsts,
  RecordMode,
  TStimAction,
  TStimOutputMode,
  TStimState,
  UnitPrefix,
} from './enums';
import type { ZorbelError } from './error';
import type { Cb, DatasetSys, EngineObject, ReportedPath, UnitSys } from './types';

/** What a stimulator output can do. */
export interface OutputCapabilities {
  type: number;
  attributes: number;
  outputIndex: number;
  internalIsoStim: boolean;
  outputRanges: OutputRange[];
  maximumFrequency: { value: number; units: string };
  maximumPulseRate: { value: number; units: string };
  /** `max` may be Infinity, which JSON cannot hold. */
  pulseWidthRange: { min: number; max: number; units: string };
  outputSamplesPerSecond: number;
  numberOfDacSteps: number;
}
export interface OutputRange {
  min: number;
  max: number;
  units: string;
  suggestedPrefix: UnitPrefix;
  resolution: number;
  secondaryMin?: number;
  secondaryMax?: number;
  secondaryUnits?: string;
  secondarySuggestedPrefix?: UnitPrefix;
  secondaryResolution?: number;
}
/** Always complete; what a proxy last knew of its hardware is kept in the same form. */
export interface PhysicalDeviceInfo {
  id: string;
  modelName: string;
  displayName: string;
  serial: string;
  /** '' when there is none. */
  deviceError: string;
  isPrimary: boolean;
  isSupported: boolean;
  needsRestart: boolean;
  isSampling: boolean;
  connectionError: boolean;
  inUseByCompatibleApplication: boolean;
  kvrError: boolean;
  numAnalogInputs: number;
  numDigitalInputs: number;
  numAnalogOutputs: number;
  numDigitalOutputs: number;
}
/** An entry of the tree of hubs; `parentSerial` is '' at the root. */
export interface HubEntry {
  serial: string;
  parentSerial: string;
  childrenSerials: string[];
}

export interface DeviceProxyId {
  classGuid: string;
  className: string;
  indexInClass: number;
}

export interface DeviceManagerSys extends EngineObject {
  /** P; repeatable */
  initOnMainThread(): void;
  /** Same as release() */
  releaseRef(): void;

  // device set: P+M, each followed by event 7
  /** Fresh handles, stable order: order of addition */
  getDeviceProxies(): DeviceProxySys[];
  /**
   * Throws when it cannot; info is opaque JSON, stored in actions. Channels that belong to `others`, who are added next, are
   * left to them.
   */
  addDevice(device: PhysicalDeviceSys, others?: readonly PhysicalDeviceSys[]): { id: DeviceProxyId; info: object };
  /** Puts a stored holder back under its old id; ignores one that is present */
  addDeviceHolder(holder: {
    className: string;
    classGuid: string;
    indexInClass: number;
    numInputsAdded: number;
    deviceHolderInfo: object;
  }): void;
  /** Callers go from last to first */
  removeDeviceHolder(id: DeviceProxyId): void;
  /** A; event 7 may come after the answer */
  clearAllDevices(cb: Cb): void;
  setDeviceEnabled(id: DeviceProxyId, enabled: boolean): void;
  /** Exactly one is primary, the first by default */
  setPrimaryDevice(id: DeviceProxyId): void;
  getPrimaryDeviceProxy(): DeviceProxySys | undefined;

  // settings tree: P+M
  /** A; the whole tree as JSON text */
  getSettings(cb: Cb<string>): void;
  /** Replaces every holder; proxies at hand go on; throws on malformed text, then nothing changed */
  setSettings(jsonText: string): void;
  /** Path as in setSetting */
  getSetting(path: string): string | undefined;
  /** ".deviceClasses….value"; the text is read as the option's type, else throws */
  setSetting(path: string, value: string): void;
  proxySettings(id: DeviceProxyId, infoOut: ReportedPath): object | undefined;
  /** One sub-tree */
  setProxySettings(id: DeviceProxyId, settings: object | string): void;
  /** Stream record */
  recordedChannelSettings(channelIndex: number, infoOut: ReportedPath): object | undefined;
  /** P; the stream's switch */
  isStreamEnabled(channelId: string): boolean;
  /** P; false when its device is disabled or absent */
  willStreamSampleIfEnabled(channelId: string): boolean;
  /** Each stream takes the nearest rate that it offers */
  setAllChannelsSamplesPerSec(rate: number): void;
  /** Unit of data to come */
  getUnit(channelId: string): UnitSys | undefined;

  // sampling
  /** P+M; while sampling a change starts a new block */
  getRecordMode(): RecordMode;
  setRecordMode(mode: RecordMode): void;
  /** A; success is read even with an error; also stops a run started by the recording */
  setSampling(on: boolean, cb: (error: ZorbelError | null, success: boolean) => void): void;
  /** P; true from the first event 1 to 12 */
  isSampling(): boolean;
  /** P with false (polled), B with true: also tries the hardware */
  isSamplingAvailable(checkCanStart: boolean): boolean;
  /** A; success = explicit null */
  connectDataset(dataset: DatasetSys, cb: (error: ZorbelError | null) => void): void;
  /** A or never; only when no event 7 came within 5 s */
  deviceManagerEventTimeout(cb: () => void): void;
  /** P+M; takes the hardware back after a preview */
  establishContextWithProxies(): void;
  /** P+M; same holders and settings, own dataset, shares the hardware */
  cloneSys(flags: number): DeviceManagerSys;

  // functions and actions of device scripts and inputs
  /** A */
  callFunction(objectPath: string, functionName: string, jsonArgument: string, cb: Cb<string>): void;
  /** A; several are run in turn, each with its own answer */
  performStreamAction(
    id: DeviceProxyId,
    streamIndex: number,
    actionType: string,
    value: string,
    completion: Cb,
    postAction?: () => void,
  ): void;
  /** P; fresh inside postAction */
  getStreamStatus(id: DeviceProxyId, streamIndex: number, statusType: string): string | undefined;

  // stimulator
  /** B; throws with a readable text */
  stimulatorAction(kind: TStimAction, list: StimOutputEntry[]): boolean;
  /** A; text, not an error object */
  stimulatorAsyncAction(
    kind: TStimAction,
    list: StimOutputEntry[],
    cb: (errorMessage: string | undefined, success: boolean) => void,
  ): void;
  /** P */
  /** Whatever plays at another output of the recording's run, also of a device that it has no more. Answers their numbers. */
  stopOtherStimuli(outputs: readonly StimOutputRef[]): number[];
  getStimulatorState(output: StimOutputRef, state: TStimState): StimOutputState;
}
export interface StimOutputState {
  inhibited: InhibitFlags;
  /** Of what plays: when it was started, in milliseconds since 1970. */
  startedAt?: number;
  /** Of what plays: what is written into the annotations of its stimuli. */
  properties?: Record<string, unknown>;
  /** Of what plays: whether it is this waveform, also with its numbers. */
  plays?: (calcSymbol: unknown) => boolean;
  /** Of one that has shut down and was not enabled again since. `waits`: its stimulus begins anew when it is. */
  shutDown?: { waits: boolean } | undefined;
  /** It played until its run ended, and has not played since. */
  wasCutOff?: boolean;
}
export interface StimOutputRef {
  deviceProxySys?: DeviceProxySys;
  outputIndex: number;
}
/** What can be told with an action. Each takes its own of them. */
export interface StimActionFields {
  name?: string;
  value?: number;
  calcSymbol?: unknown;
  autoAnnotationsOn?: boolean;
  onlyFirst?: boolean;
  /** What is written into the annotations of its stimuli. */
  metadata?: { properties: Record<string, unknown> };
  /** Of a start that comes with a run, not from the user. */
  withRun?: 'new' | 'interrupted';
  /** Of a stop that makes room for another waveform. */
  finishesPulse?: boolean;
}
export interface StimOutputEntry extends StimActionFields {
  output: StimOutputRef;
}

export interface DeviceProxySys extends EngineObject {
  /** Same across runs and after setSettings with the same tree */
  getDeviceProxyId(): DeviceProxyId | undefined;
  getDisplayName(): string;
  isEnabled(): boolean;
  isAPrimaryDevice(): boolean;
  /** Indices of the recorded channels it feeds */
  getRecordedSignals(): number[];
  /** Nothing while the hardware is absent */
  getPhysicalDevice(): PhysicalDeviceSys | undefined;
  /** Last used hardware, kept while absent */
  getPhysicalDeviceInfo(): PhysicalDeviceInfo;
  /** Whether the recording samples with it now. Not with one that was missing when the run began */
  isInRun(): boolean;
  /**
   * Every device that could serve it, its own and those of other proxies included; with `enumChoice` only those that no
   * proxy uses. Throws when the class is not loaded
   */
  getCompatibleDevices(enumChoice?: QelEnumDevConsts): PhysicalDeviceSys[];
  /** Settings are fitted to it; a proxy that had it gets this one's former device */
  setPhysicalDevice(device: PhysicalDeviceSys): void;
  /** A; "reopen" with "{}" */
  callFunction(name: string, jsonArgument: string, cb: Cb<string>, checkExistsOnly?: boolean): void;

  /** THROWS during a search and on a device error */
  getStimulatorOutputCapabilities(outputIndex: number, internalIsoStim: boolean): OutputCapabilities;
  hasInternalIsoStim(outputIndex: number): boolean;
  getStimulatorStartMode(): number | undefined;
  setStimulatorStartMode(mode: number): void;
  /** False only when it differs and cannot change now */
  canSetStimOutputMode(outputIndex: number, mode: TStimOutputMode): boolean;
  setStimOutputMode(outputIndex: number, mode: TStimOutputMode): void;
  canSetStimOutputRangeIndex(outputIndex: number, rangeIndex: number): boolean;
  /** Index into outputRanges */
  setStimOutputRangeIndex(outputIndex: number, rangeIndex: number): void;
  /** Given the old index; forgets its waveform and alerts */
  prepareToReconnectOutput(outputIndex: number): void;
  /** B; only type 14 can; throws with the reason */
  reEnableStoppedOutput(outputIndex: number): void;
  /** −1 = all; throws without outputs, callers ignore that */
  setStimOutputState(outputIndex: number, flags: number): void;
  /** Type 14 only */
  setStimOutputLimit(outputIndex: number, type: LimitType, amperes: number): void;
  getPrimaryDeviceProxy(): DeviceProxySys | undefined;
}
/** One object for each device, never released: `release` does nothing */
export interface PhysicalDeviceSys extends EngineObject {
  getPhysicalDeviceInfo(): PhysicalDeviceInfo | undefined;
  getDisplayName(): string;
  isSameDevice(other: PhysicalDeviceSys): boolean;
}
/** M; a stop releases it too */
export interface SamplingSuspenderSys {
  release(allowSampling: boolean): void;
}
