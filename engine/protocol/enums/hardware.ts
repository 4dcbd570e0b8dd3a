/** Stimulator outputs, devices and files. Stored documents hold these numbers: never change one. */

export enum TOutputType {
  KVDAC = 0,
  QelOstrelStim = 1,
  QelStim = 7,
  CorvenStim = 11,
  QelDSPStim = 13,
  RSSv1 = 14,
  DorvikStimHC = 67,
  QelOstrelAStim = 257,
  DualPulvaneStim = 257,
}

/** The output types of the isolated stimulators that came before the R-Series. */
export enum LegacyIsoStimulators {
  QelOstrelStim = 1,
  QelStim = 7,
  CorvenStim = 11,
  QelDSPStim = 13,
  DorvikStimHC = 67,
  QelOstrelAStim = 257,
  DualPulvaneStim = 257,
}

export enum StimulatorAttributes {
  kSSSTCanAnalogue = 0x100,
  kSSSTAnalogue = 0x100,
  kSSSTCanDiffPos = 0x200,
  kSSSTCanDiffNeg = 0x400,
  kSSSTCanIsolate = 0x800,
  kSSSTIsolated = 0x800,
  kSSSTIsBipolar = 0x1000,
  kSSSTCanSingleEnded = 0x2000,
  kSSSTCanExternIso = 0x4000,
  kSSSTExternIso = 0x4000,
  kSSSTCanInternIso = 0x8000,
  kSSSTInternIso = 0x8000,
  kSSSTCanIsoBeep = 0x10000,
  kSSSTNoMarkerChSupp = 0x20000,
  kSSSTCanVoltsAndAmps = 0x40000,
  kSSSTSecondaryRange = 0x80000,
  kSSSTOutputModesMask = 0xc900,
  kSSSGetRangeFlagsMask = 0x8c000,
}

export enum TStimOutputMode {
  kSOMAnalogDAC = 0,
  kSOMLegacyIsoStim = -2147483648,
}

export enum TStimOutputStateFlags {
  kStimOutputDefault = 0,
  kStimOutputStopped = -2147483648,
}

export enum LimitType {
  kOverCurrentShutdown = 0,
  kOverCurrentLimit = 1,
}

export const kOutputIndexInvalid = -2;
export const kOutputIndexAllOutputs = -1;
export const kStreamIndexInvalid = -2;
export const kStreamIndexAll = -1;

export enum TStimAction {
  kPrepareForSampling = 1,
  kStart = 2,
  kStop = 3,
  kRestart = 4,
  kMute = 5,
  kUnmute = 6,
  kSetWaveform = 7,
  kSetAutoAnnotations = 8,
  kSetOutputScaling = 9,
  kSetParameter = 10,
  kSetMetadata = 11,
}

export enum TStimState {
  kInhibitedState = 1,
}

export enum InhibitFlags {
  kNotInhibited = 1,
  kMuted = 2,
  kInhibited = 4,
}

export enum S2StimulatorStartMode {
  WhenSamplingStarts = 1,
  Manually = 2,
}

export enum StimulatorStartMode {
  WhenSamplingStarts = 1,
  Manually = 2,
}

export enum SpecialSegmentLengths {
  kSegmentLengthUnlimited = -1,
  kSegmentLengthFromSource = -2,
  kSegmentMinPeriodPadding = -3,
}

export enum SpecialTrainParams {
  kUnlimitedRepeats = -1,
  kNoMinimumPeriod = 0,
}

export const kDefaultStimOutputSamplesPerSec = 20000;
export const kMaxAmperage = 1;

export enum InputHWType {
  kInputAmp = 0,
  kGenericPod = 1,
  kPelmora = 2,
  kTessaly = 3,
  kVorrin = 4,
  kPulvane = 5,
  kCindral = 6,
  kSpirometer = 7,
  kQuistel = 8,
  kTemperature = 9,
  kPulseTransducer = 10,
  kOxygen = 11,
  kCarbonDioxide = 12,
  kThermistorPod = 13,
  kReadback = 14,
}

export enum DeviceSettingControlType {
  kControlTypeList = 0,
  kControlTypeCheckBox = 1,
  kControlTypeButton = 2,
}

export enum DeviceSettingStaticFlags {
  kQSSHideByDefault = 1,
}

export enum CloneDevManFlags {
  kDefault = 0,
  kNoTrigger = 1,
  kForPreview = 2,
}

export enum QelEnumDevConsts {
  kDevManEnumDevUnused = 0,
  kDevManEnumDevUnusedIncludingWithHWError = 1,
}

export enum TDeviceTestingFlags {
  kDeviceTestingFlagsNil = 0,
  kDeviceTestingMockSerialPort0 = -2147483648,
  kDeviceTestingMockSerialPort1 = 0x40000000,
  kDeviceTestingMockSerialPort2 = 0x20000000,
  kDeviceTestingMockSerialPort3 = 0x10000000,
  kDeviceTestingMockSerialPort4 = 0x08000000,
  kDeviceTestingMockAllSerialPortsExceptFirst = 0x78000000,
  kDeviceTestingMockAllSerialPorts = -134217728,
}

export enum WorkerType {
  kNormal = 0,
  kSampling = 1,
}

export enum QelTimePointInfoFlags {
  kTPInfoDefault = 0,
}

export enum DriveType {
  kUnknownDrive = 0,
  kInternalDrive = 1,
  kExternalDrive = 2,
  kNetworkDrive = 3,
}

export enum SaveAsAspect {
  kExportRecording = 0,
  kRecordingSelection = 1,
  kRegionSelection = 2,
}

export enum QelStorageSysMode {
  kQelStgRead = 0,
  kQelStgFailIfThere = 0,
  kQelStgWrite = 1,
  kQelStgReadWrite = 2,
  kQelStgShareExclusive = 0x10,
  kQelStgShareDenyWrite = 0x20,
  kQelStgShareDenyRead = 0x30,
  kQelStgShareDenyNone = 0x40,
  kQelStgCreate = 0x1000,
  kQelStgTransacted = 0x10000,
  kQelStgDeleteOnRelease = 0x04000000,
  kQelStgWritableDefault = 0x10022,
  kQelStgReadonlyDefault = 0x20,
}

/** How the bytes of a storage are kept. The engine takes only 0. */
export enum QelLockBytesFlags {
  kQelLB_Default = 0,
  kStgParamDefault = 0,
  kClusterSize512 = 9,
  kClusterSize1K = 10,
  kClusterSize2K = 11,
  kClusterSize4K = 12,
  kClusterSize8K = 13,
  kClusterSize16K = 14,
  kClusterSize32K = 15,
  kClusterSize64K = 16,
  kClusterSize128K = 17,
  kClusterSizeMask = 0xff,
  kQelLB_MemMap = -2147483648,
  kQelLB_SuppressRetryOnDiskFull = 0x40000000,
  kQelLB_WriteQelDATVersion = 0x20000000,
  kQelLB_QelDeleteFileOnLastRelease = 0x10000000,
  kQelLB_HttpS3 = 0x08000000,
  kQelLB_AllowWritesToMemView = 0x04000000,
  kQelLB_ReadOnlyMemViewOnWriteableFile = 0x02000000,
  kQelLB_TestingOnlyReadOppositeParity = 0x01000000,
}
