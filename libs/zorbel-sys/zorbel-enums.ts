/** The numbers that scripts, engine and plug-ins share, and what their names mean. Plug-ins get this module whole. */
import { TOutputType, UnitPrefix } from 'engine/protocol/enums';
import { kPrefixNames, kPrefixValues } from 'engine/protocol/unit-prefixes';

export * from 'engine/protocol/enums';

/** What users type and older files hold where the micro sign is meant. */
const kMicroSpellings = ['u', '\u03bc'];

export class UnitPrefixes {
  readonly kUnitPrefixNameEnumMap = kPrefixNames;
  readonly kUnitPrefixValueEnumMap = kPrefixValues;

  /** `kUndefinedPrefix` for a name that is none. */
  getEnumForPrefixName(name: string): UnitPrefix {
    if (name === '') return UnitPrefix.kNoPrefix;
    if (kMicroSpellings.includes(name)) return UnitPrefix.kMicro;
    for (const [prefix, prefixName] of kPrefixNames) if (prefixName === name) return prefix;
    return UnitPrefix.kUndefinedPrefix;
  }

  getPrefixNameForEnum(prefix: UnitPrefix): string | undefined {
    return kPrefixNames.get(prefix);
  }

  getPrefixValueForEnum(prefix: UnitPrefix): number | undefined {
    return kPrefixValues.get(prefix);
  }

  asArray(): { prefix: UnitPrefix; name: string }[] {
    return [...kPrefixNames].map(([prefix, name]) => ({ prefix, name }));
  }
}

export const kUnitPrefixes = new UnitPrefixes();

const kLegacyIsoStimFamily: readonly number[] = [
  TOutputType.QelStim,
  TOutputType.QelDSPStim,
  TOutputType.DorvikStimHC,
  TOutputType.QelOstrelAStim,
  TOutputType.QelOstrelStim,
  TOutputType.CorvenStim,
];

export const isLegacyIsoStimFamily = (outputType: number): boolean => kLegacyIsoStimFamily.includes(outputType);
