/** Events of a dataset and the words that travel with a sampling run. Stored documents hold these numbers: never change one. */

export enum SysEventType {
  kAllQueuedEvents = -1,
  kSysNullEvent = 0,
  kOnRecordStart = 1,
  kOnRecordEnd = 2,
  kOnPostHWSet = 3,
  kOnUpdateChannels = 4,
  kOnInputHardwareChanged = 5,
  kOnSamplingUpdate = 6,
  kOnSetupChannels = 7,
  kOnDeviceManagerError = 8,
  kOnDeviceEvent = 9,
  kOnAnnotationEvent = 10,
  kOnBlockDataError = 11,
  kOnSamplingStopped = 12,
  kOnPrepareForSampling = 13,
  kOnCleanupAfterSampling = 14,
  kOnPhysicalDevicesReconnected = 15,
  /** What stimulator outputs play has changed, by an action or by itself. */
  kOnOutputsChanged = 16,
}

export enum SysOnAllQueuedEventsFlags {
  kDefault = 0,
  kSysQueueDeviceCallback = 1,
}

export enum SamplingRecordFlags {
  kOnlineRecordFlagsNil = 0,
  kOnlinePhantomRecord = -2147483648,
  kOnlineMonitorMode = 0x40000000,
  kOnlineNotRecordedMask = -1073741824,
  kFirstRecordedRecordInSamplingSession = 0x20000000,
  kFirstRecordAfterDevicesStartSampling = 0x10000000,
  kSRFRetainEnums = 0x08000000,
  kSRFFlushToDisk = 0x04000000,
  kRecordXMLSettingsPreArrayVersion = 0x02000000,
}

export enum RecordMode {
  kRecord = 1,
  kMonitor = 2,
}

export enum AlertTypes {
  kFalseAlert = 0,
  kUSBSampleBufferOverflow = 1,
  kMainsLost = 2,
  kMainsGained = 4,
  kPowerLost = 8,
  kDeviceShutdown = 0x10,
  kDeviceOverTemp = 0x20,
  kDeviceOverCurrent = 0x40,
  kDeviceOverPower = 0x80,
  kDeviceFrontPanelSwitch = 0x100,
  kDeviceOverVoltage = 0x200,
  kDACBufferUnderflow = 0x400,
  kOutputAlertsMask = 0x7f0,
  kChanBitsMask = -268435456,
  kChanBitsShift = 28,
}

export enum TMessageFlags {
  kMessageTypeMask = 0x0f,
  kMessageForceStop = 1,
  kMessageQueryStop = 2,
  kMessageDeviceError = 0x10,
  kMessageOutputWarning = 0x20,
}

export enum TMessageSeverity {
  kMessageNil = 0,
  kMessageInfo = 1,
  kMessageWarn = 2,
  kMessageError = 3,
}

export enum DeviceEvent {
  kNoDeviceEvent = 0,
  kDeviceEvent = 1,
}
