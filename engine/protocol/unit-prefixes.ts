/*
 * Two tables over the same fourteen keys give each UnitPrefix its symbol and its factor, so a
 * prefix added to one needs its entry in the other.
 */
import { UnitPrefix } from './enums';

/** SI symbols; kUnity has the empty name too, but the empty name reads as kNoPrefix. */
export const kPrefixNames: ReadonlyMap<UnitPrefix, string> = new Map([
  [UnitPrefix.kNoPrefix, ''],
  [UnitPrefix.kAtto, 'a'],
  [UnitPrefix.kFemto, 'f'],
  [UnitPrefix.kPico, 'p'],
  [UnitPrefix.kNano, 'n'],
  [UnitPrefix.kMicro, '\u00b5'],
  [UnitPrefix.kMilli, 'm'],
  [UnitPrefix.kUnity, ''],
  [UnitPrefix.kKilo, 'k'],
  [UnitPrefix.kMega, 'M'],
  [UnitPrefix.kGiga, 'G'],
  [UnitPrefix.kTera, 'T'],
  [UnitPrefix.kP, 'P'],
  [UnitPrefix.kE, 'E'],
]);

/**
 * Multiply by the factor to reach the bare unit: 5 with kMilli is 0.005. Two keys share 1, so a
 * factor does not lead back to one prefix.
 */
export const kPrefixValues: ReadonlyMap<UnitPrefix, number> = new Map([
  [UnitPrefix.kNoPrefix, 1],
  [UnitPrefix.kAtto, 1e-18],
  [UnitPrefix.kFemto, 1e-15],
  [UnitPrefix.kPico, 1e-12],
  [UnitPrefix.kNano, 1e-9],
  [UnitPrefix.kMicro, 1e-6],
  [UnitPrefix.kMilli, 1e-3],
  [UnitPrefix.kUnity, 1],
  [UnitPrefix.kKilo, 1e3],
  [UnitPrefix.kMega, 1e6],
  [UnitPrefix.kGiga, 1e9],
  [UnitPrefix.kTera, 1e12],
  [UnitPrefix.kP, 1e15],
  [UnitPrefix.kE, 1e18],
]);
