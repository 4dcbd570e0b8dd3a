import { expect, test } from 'vitest';
import * as enums from './enums';

/** Documents, plug-ins and peers hold these numbers. A line may grow; a number in it never changes. */
const kFrozen = `
AlertTypes kFalseAlert=0 kUSBSampleBufferOverflow=1 kMainsLost=2 kMainsGained=4 kPowerLost=8 kDeviceShutdown=16 kDeviceOverTemp=32 kDeviceOverCurrent=64 kDeviceOverPower=128 kDeviceFrontPanelSwitch=256 kDeviceOverVoltage=512 kDACBufferUnderflow=1024 kOutputAlertsMask=2032 kChanBitsMask=-268435456 kChanBitsShift=28
BlockSecondsToQelPositionSysFlags kLimitToRecordEnd=1 kNoLimiting=2 kNoAccountForTrigger=4
CalcParamAttributes kCalcParamUnknown=0 kCalcParamNumber=1 kCalcParamString=2 kCalcParamSource=4 kCalcParamSourceOrNumber=5 kCalcParamTypesMask=255 kCalcParamAttributesNone=1 kCalcParamAttributesOptional=256 kCalcParamAttributesAuto=512 kCalcParamAttributesOptionalMask=3840
CloneDevManFlags kDefault=0 kNoTrigger=1 kForPreview=2
DeviceEvent kNoDeviceEvent=0 kDeviceEvent=1
DeviceSettingControlType kControlTypeList=0 kControlTypeCheckBox=1 kControlTypeButton=2
DeviceSettingStaticFlags kQSSHideByDefault=1
DriveType kUnknownDrive=0 kInternalDrive=1 kExternalDrive=2 kNetworkDrive=3
InhibitFlags kNotInhibited=1 kMuted=2 kInhibited=4
InputHWType kInputAmp=0 kGenericPod=1 kPelmora=2 kTessaly=3 kVorrin=4 kPulvane=5 kCindral=6 kSpirometer=7 kQuistel=8 kTemperature=9 kPulseTransducer=10 kOxygen=11 kCarbonDioxide=12 kThermistorPod=13 kReadback=14
LegacyIsoStimulators QelOstrelStim=1 QelStim=7 CorvenStim=11 QelDSPStim=13 DorvikStimHC=67 QelOstrelAStim=257 DualPulvaneStim=257
LimitType kOverCurrentShutdown=0 kOverCurrentLimit=1
MetaDataColors kRed=0 kOrange=1 kYellow=2 kGreen=3 kBlue=4 kPurple=5 kTeal=6 kPink=7 kBrown=8 kGray=9
QelCommentFlags kCommentFlagChartDataPersist=-2147483648 kCommentFlagVisibleInCommentView=1073741824 kCommentFlagVisibleToFindComment=536870912 kCommentFlagVisibleInTextOutput=268435456 kCommentFlagVisibleInPrintText=67108864 kCommentFlagCommentsDifferInShape=33554432 kCommentFlagNotAnEvent=16777216 kCommentFlagShowText=8388608 kCommentFlagDraggable=4194304 kCommentFlagDragHandle=2097152 kCommentFlagTwoStageDrag=1048576 kCommentFlagSuppressPopup=524288 kCommentFlagHasContextMenu=262144 kCommentFlagNotManuallyAdded=131072 kCommentFlagDefaultForEventComment=0 kCommentFlagDefaultForStdComment=-135004160
QelDataFlags kQelDataScaleToPrefixedUnits=1 kQelDataAtTickRate=2 kQelDataEnumLinear=4
QelEnumDataType kQelEnumDataTypeNone=0 Float=-2147483648 kQelEnumDataTypeFloatEx=-2147483648 Event=1073741824 kQelEnumDataTypeEventEx=1073741824 kQelEnumDataTypeEventObjectEx=536870912 kQelEnumDataTypeDoubleEx=268435456 kQelEnumDataTypeVectorDoubleEx=134217728 kQelEnumDataTypeComplexEx=67108864 kQelEnumDataTypeVectorComplexEx=33554432 kQelEnumDataTypeVectorFloatEx=16777216 kQelEnumDataTypeShortEx=8388608 kQelEnumDataTypeVectorMask=184549376 kQelEnumDataTypeEventOrFloatEx=-1073741824
QelEnumDevConsts kDevManEnumDevUnused=0 kDevManEnumDevUnusedIncludingWithHWError=1
QelEnumHRESULTs kSFalse=1 kQelHRHitDiscardedData=2 kQelHRSegmentMarker=256 kQelHRSegmentDone=512 kQelHRSegmentFlagsMask=65280
QelFindYRangeFlags kQelYRangeDefault=0 kQelYRangeAutoscaleNoiseLimit=1
QelLockBytesFlags kQelLB_Default=0 kStgParamDefault=0 kClusterSize512=9 kClusterSize1K=10 kClusterSize2K=11 kClusterSize4K=12 kClusterSize8K=13 kClusterSize16K=14 kClusterSize32K=15 kClusterSize64K=16 kClusterSize128K=17 kClusterSizeMask=255 kQelLB_MemMap=-2147483648 kQelLB_SuppressRetryOnDiskFull=1073741824 kQelLB_WriteQelDATVersion=536870912 kQelLB_QelDeleteFileOnLastRelease=268435456 kQelLB_HttpS3=134217728 kQelLB_AllowWritesToMemView=67108864 kQelLB_ReadOnlyMemViewOnWriteableFile=33554432 kQelLB_TestingOnlyReadOppositeParity=16777216
QelRangeCalcFlags kRangeCalcDefault=0 kRangeCalcNoInitialSetRange=1 kRangeCalcDontApplyMarkerInCalc=2
QelStorageSysMode kQelStgRead=0 kQelStgFailIfThere=0 kQelStgWrite=1 kQelStgReadWrite=2 kQelStgShareExclusive=16 kQelStgShareDenyWrite=32 kQelStgShareDenyRead=48 kQelStgShareDenyNone=64 kQelStgCreate=4096 kQelStgTransacted=65536 kQelStgDeleteOnRelease=67108864 kQelStgWritableDefault=65570 kQelStgReadonlyDefault=32
QelTimePointInfoFlags kTPInfoDefault=0
RangeCalcCallbackFlags kRangeCalcCallbackDefault=0 kRangeCalcDefault=0 kRangeCalcCompleted=0 kRangeCalcClearAll=-2147483648 kRangeCalcClearColumn=-2147483648 kRangeCalcDirtyFlagsMask=65535 kRangeCalcNoneDirty=0 kRangeCalcSelectionChane=1 kRangeCalcMarkerChange=2 kRangeCalcChangedChannel=4 kRangeCalcChangedData=8 kRangeCalcNameChange=16 kRangeCalcUnitsChange=32 kRangeCalcCommentChange=64
RangeCalcCreateFlags kRangeCalcCreateDefault=0 kRangeCalcNoInvalidateIfInSamplingRecord=1
RangeCalcManagerIndices kSelectionPropertiesRangeCalcs=0 kProjectTableRangeCalcs=1
RangeCalcNotifyFlags kTaskResultsAlreadyCached=1
RecordMode kRecord=1 kMonitor=2
S2StimulatorStartMode WhenSamplingStarts=1 Manually=2
SamplingRecordFlags kOnlineRecordFlagsNil=0 kOnlinePhantomRecord=-2147483648 kOnlineMonitorMode=1073741824 kOnlineNotRecordedMask=-1073741824 kFirstRecordedRecordInSamplingSession=536870912 kFirstRecordAfterDevicesStartSampling=268435456 kSRFRetainEnums=134217728 kSRFFlushToDisk=67108864 kRecordXMLSettingsPreArrayVersion=33554432
SaveAsAspect kExportRecording=0 kRecordingSelection=1 kRegionSelection=2
SpecialSegmentLengths kSegmentLengthUnlimited=-1 kSegmentLengthFromSource=-2 kSegmentMinPeriodPadding=-3
SpecialTrainParams kUnlimitedRepeats=-1 kNoMinimumPeriod=0
StimulatorAttributes kSSSTCanAnalogue=256 kSSSTAnalogue=256 kSSSTCanDiffPos=512 kSSSTCanDiffNeg=1024 kSSSTCanIsolate=2048 kSSSTIsolated=2048 kSSSTIsBipolar=4096 kSSSTCanSingleEnded=8192 kSSSTCanExternIso=16384 kSSSTExternIso=16384 kSSSTCanInternIso=32768 kSSSTInternIso=32768 kSSSTCanIsoBeep=65536 kSSSTNoMarkerChSupp=131072 kSSSTCanVoltsAndAmps=262144 kSSSTSecondaryRange=524288 kSSSTOutputModesMask=51456 kSSSGetRangeFlagsMask=573440
StimulatorStartMode WhenSamplingStarts=1 Manually=2
SysEventType kAllQueuedEvents=-1 kSysNullEvent=0 kOnRecordStart=1 kOnRecordEnd=2 kOnPostHWSet=3 kOnUpdateChannels=4 kOnInputHardwareChanged=5 kOnSamplingUpdate=6 kOnSetupChannels=7 kOnDeviceManagerError=8 kOnDeviceEvent=9 kOnAnnotationEvent=10 kOnBlockDataError=11 kOnSamplingStopped=12 kOnPrepareForSampling=13 kOnCleanupAfterSampling=14 kOnPhysicalDevicesReconnected=15 kOnOutputsChanged=16
SysOnAllQueuedEventsFlags kDefault=0 kSysQueueDeviceCallback=1
SysRecordType kPrototypeRecord=2147483646
SysTimeMode kTimeOfDay=1 kFromStartOfBlock=2 kFromStartOfFile=3 kAsUTC=16
TChanPropFlags kChanPropUserName=1
TDeviceTestingFlags kDeviceTestingFlagsNil=0 kDeviceTestingMockSerialPort0=-2147483648 kDeviceTestingMockSerialPort1=1073741824 kDeviceTestingMockSerialPort2=536870912 kDeviceTestingMockSerialPort3=268435456 kDeviceTestingMockSerialPort4=134217728 kDeviceTestingMockAllSerialPortsExceptFirst=2013265920 kDeviceTestingMockAllSerialPorts=-134217728
TMessageFlags kMessageTypeMask=15 kMessageForceStop=1 kMessageQueryStop=2 kMessageDeviceError=16 kMessageOutputWarning=32
TMessageSeverity kMessageNil=0 kMessageInfo=1 kMessageWarn=2 kMessageError=3
TNumberOfChannelsFlags kNChanAll=1
TOutputType KVDAC=0 QelOstrelStim=1 QelStim=7 CorvenStim=11 QelDSPStim=13 RSSv1=14 DorvikStimHC=67 QelOstrelAStim=257 DualPulvaneStim=257
TRecordIndexConsts kPrototypeRecord=2147483646 kInvalidRecord=2147483647
TSetChanCalcFlags kSetCalcDefault=0 kSetCalcUseSourceUnits=1
TStimAction kPrepareForSampling=1 kStart=2 kStop=3 kRestart=4 kMute=5 kUnmute=6 kSetWaveform=7 kSetAutoAnnotations=8 kSetOutputScaling=9 kSetParameter=10 kSetMetadata=11
TStimOutputMode kSOMAnalogDAC=0 kSOMLegacyIsoStim=-2147483648
TStimOutputStateFlags kStimOutputDefault=0 kStimOutputStopped=-2147483648
TStimState kInhibitedState=1
TTickIndexConsts kRecordEndOffset=2147483647
UnitPrefix kUndefinedPrefix=0 kNoPrefix=1 kAtto=2 kFemto=3 kPico=4 kNano=5 kMicro=6 kMilli=7 kUnity=8 kKilo=9 kMega=10 kGiga=11 kTera=12 kP=13 kE=14 kNumUnitPrefixes=15
WorkerType kNormal=0 kSampling=1
kDefaultStimAnnotationColor 6
kDefaultStimOutputSamplesPerSec 20000
kEndTickPosition {"blockIndex":2147483647,"offsetInBlock":2147483647}
kMaxAmperage 1
kOutputIndexAllOutputs -1
kOutputIndexInvalid -2
kStreamIndexAll -1
kStreamIndexInvalid -2
kUndefinedCommentNum -2147483648
`;

test('no number that is stored anywhere has changed', () => {
  const lines = Object.entries(enums).map(([name, value]) => {
    if (typeof value !== 'object' || 'blockIndex' in value) return `${name} ${JSON.stringify(value)}`;
    const members = Object.entries(value).filter(([member]) => Number.isNaN(Number(member)));
    return `${name} ${members.map(([member, number]) => `${member}=${number}`).join(' ')}`;
  });
  expect(lines.sort()).toEqual(kFrozen.trim().split('\n').sort());
});
