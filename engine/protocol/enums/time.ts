/** Positions and ways to express time. Stored documents hold these numbers: never change one. */

export enum TRecordIndexConsts {
  kPrototypeRecord = 0x7ffffffe,
  kInvalidRecord = 0x7fffffff,
}

export enum SysRecordType {
  kPrototypeRecord = 0x7ffffffe,
}

export enum TTickIndexConsts {
  kRecordEndOffset = 0x7fffffff,
}

/** Stands for the end of all data of a dataset. */
export const kEndTickPosition = { blockIndex: 0x7fffffff, offsetInBlock: 0x7fffffff } as const;

export enum SysTimeMode {
  kTimeOfDay = 1,
  kFromStartOfBlock = 2,
  kFromStartOfFile = 3,
  kAsUTC = 0x10,
}

export enum BlockSecondsToQelPositionSysFlags {
  kLimitToRecordEnd = 1,
  kNoLimiting = 2,
  kNoAccountForTrigger = 4,
}
