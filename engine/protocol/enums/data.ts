/** Data types, channels, range calculations, calculation parameters and unit prefixes. Stored documents hold these numbers: never change one. */

export enum QelEnumDataType {
  kQelEnumDataTypeNone = 0,
  Float = -2147483648,
  kQelEnumDataTypeFloatEx = -2147483648,
  Event = 0x40000000,
  kQelEnumDataTypeEventEx = 0x40000000,
  kQelEnumDataTypeEventObjectEx = 0x20000000,
  kQelEnumDataTypeDoubleEx = 0x10000000,
  kQelEnumDataTypeVectorDoubleEx = 0x08000000,
  kQelEnumDataTypeComplexEx = 0x04000000,
  kQelEnumDataTypeVectorComplexEx = 0x02000000,
  kQelEnumDataTypeVectorFloatEx = 0x01000000,
  kQelEnumDataTypeShortEx = 0x00800000,
  kQelEnumDataTypeVectorMask = 0x0b000000,
  kQelEnumDataTypeEventOrFloatEx = -1073741824,
}

export enum QelEnumHRESULTs {
  kSFalse = 1,
  kQelHRHitDiscardedData = 2,
  kQelHRSegmentMarker = 0x100,
  kQelHRSegmentDone = 0x200,
  kQelHRSegmentFlagsMask = 0xff00,
}

export enum QelDataFlags {
  kQelDataScaleToPrefixedUnits = 1,
  kQelDataAtTickRate = 2,
  kQelDataEnumLinear = 4,
}

export enum QelFindYRangeFlags {
  kQelYRangeDefault = 0,
  kQelYRangeAutoscaleNoiseLimit = 1,
}

export enum TNumberOfChannelsFlags {
  kNChanAll = 1,
}

export enum TChanPropFlags {
  kChanPropUserName = 1,
}

export enum TSetChanCalcFlags {
  kSetCalcDefault = 0,
  kSetCalcUseSourceUnits = 1,
}

export enum CalcParamAttributes {
  kCalcParamUnknown = 0,
  kCalcParamNumber = 1,
  kCalcParamString = 2,
  kCalcParamSource = 4,
  kCalcParamSourceOrNumber = 5,
  kCalcParamTypesMask = 0xff,
  kCalcParamAttributesNone = 1,
  kCalcParamAttributesOptional = 0x100,
  kCalcParamAttributesAuto = 0x200,
  kCalcParamAttributesOptionalMask = 0xf00,
}

export enum RangeCalcManagerIndices {
  kSelectionPropertiesRangeCalcs = 0,
  kProjectTableRangeCalcs = 1,
}

export enum QelRangeCalcFlags {
  kRangeCalcDefault = 0,
  kRangeCalcNoInitialSetRange = 1,
  kRangeCalcDontApplyMarkerInCalc = 2,
}

export enum RangeCalcCreateFlags {
  kRangeCalcCreateDefault = 0,
  kRangeCalcNoInvalidateIfInSamplingRecord = 1,
}

export enum RangeCalcNotifyFlags {
  kTaskResultsAlreadyCached = 1,
}

export enum RangeCalcCallbackFlags {
  kRangeCalcCallbackDefault = 0,
  kRangeCalcDefault = 0,
  kRangeCalcCompleted = 0,
  kRangeCalcClearAll = -2147483648,
  kRangeCalcClearColumn = -2147483648,
  kRangeCalcDirtyFlagsMask = 0xffff,
  kRangeCalcNoneDirty = 0,
  kRangeCalcSelectionChane = 1,
  kRangeCalcMarkerChange = 2,
  kRangeCalcChangedChannel = 4,
  kRangeCalcChangedData = 8,
  kRangeCalcNameChange = 16,
  kRangeCalcUnitsChange = 32,
  kRangeCalcCommentChange = 64,
}

export enum UnitPrefix {
  kUndefinedPrefix = 0,
  kNoPrefix = 1,
  kAtto = 2,
  kFemto = 3,
  kPico = 4,
  kNano = 5,
  kMicro = 6,
  kMilli = 7,
  kUnity = 8,
  kKilo = 9,
  kMega = 10,
  kGiga = 11,
  kTera = 12,
  kP = 13,
  kE = 14,
  kNumUnitPrefixes = 15,
}
