import { UnitPrefix } from 'engine/protocol/enums';

/** The state of one cell: how its value is to be read, and in the lowest four bits the prefix that suits it. */
export const CellStateFlags = {
  kDefault: 0,
  kUnitPrefixMask: 15,
  kUndefinedPrefix: UnitPrefix.kUndefinedPrefix,
  kNoPrefix: UnitPrefix.kNoPrefix,
  kAtto: UnitPrefix.kAtto,
  kFemto: UnitPrefix.kFemto,
  kPico: UnitPrefix.kPico,
  kNano: UnitPrefix.kNano,
  kMicro: UnitPrefix.kMicro,
  kMilli: UnitPrefix.kMilli,
  kUnity: UnitPrefix.kUnity,
  kKilo: UnitPrefix.kKilo,
  kMega: UnitPrefix.kMega,
  kGiga: UnitPrefix.kGiga,
  kTera: UnitPrefix.kTera,
  kP: UnitPrefix.kP,
  kE: UnitPrefix.kE,
  kNumUnitPrefixes: UnitPrefix.kNumUnitPrefixes,
  /** There is no final value yet. */
  kIsCalculating: -2147483648,
  /** There is none for this range, and nothing is shown. */
  kValueDiscontinuous: 0x40000000,
  kIsError: 0x20000000,
  /** The value is a difference from the marker. */
  kIsDelta: 0x10000000,
  /** Any of these makes the value useless. */
  kInvalidValueFlags: -536870912,
} as const;
