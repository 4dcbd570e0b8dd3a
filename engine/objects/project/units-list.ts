import { UnitPrefix } from 'engine/protocol/enums';
import type { RecordingCore } from '../recording/recording-core';
import type { UnitSysImpl } from '../units/unit';

export interface NamedUnit {
  prefix: UnitPrefix;
  name: string;
}

const { kNoPrefix, kMicro, kMilli, kKilo } = UnitPrefix;

/** Offered for every signal; the first is "no unit". */
const kCommonUnits: [UnitPrefix, string][] = [
  [kNoPrefix, ''],
  [kNoPrefix, 'V'],
  [kMilli, 'V'],
  [kMicro, 'V'],
  [kNoPrefix, 'A'],
  [kMilli, 'A'],
  [kMicro, 'A'],
  [kNoPrefix, 's'],
  [kMilli, 's'],
  [kNoPrefix, 'Hz'],
  [kNoPrefix, 'BPM'],
  [kNoPrefix, 'mmHg'],
  [kKilo, 'Pa'],
  [kNoPrefix, 'N'],
  [kMilli, 'N'],
  [kNoPrefix, 'g'],
  [kNoPrefix, 'L'],
  [kMilli, 'L'],
  [kNoPrefix, 'L/s'],
  [kNoPrefix, 'm'],
  [kMilli, 'm'],
  [kNoPrefix, '°C'],
  [kNoPrefix, '%'],
  [kNoPrefix, 'pH'],
  [kMicro, 'S'],
];

/** The units that a user can choose from: common ones, those in use in open recordings, and those added in this run. */
export class UnitsList {
  private readonly added: NamedUnit[] = [];

  constructor(private readonly recordings: () => readonly RecordingCore[]) {}

  all(): NamedUnit[] {
    const units = kCommonUnits.map(([prefix, name]) => ({ prefix, name }));
    const addMissing = (unit: NamedUnit) => {
      if (!units.some(({ prefix, name }) => prefix === unit.prefix && name === unit.name)) units.push(unit);
    };
    for (const { dataset } of this.recordings()) {
      for (const block of dataset.blocks.blocks) for (const unit of block.units.values()) addMissing(shown(unit));
      for (const unit of dataset.channels.conversionsToCome().values()) addMissing(shown(unit));
    }
    for (const unit of this.added) addMissing(unit);
    return units;
  }

  add(prefix: UnitPrefix, name: string): void {
    this.added.push({ prefix, name });
  }
}

function shown(unit: UnitSysImpl): NamedUnit {
  const values = unit.getTwoPointConversionValues();
  return unit.isConverting
    ? { prefix: values.userUnitPrefix, name: values.unprefixedUserUnitName }
    : { prefix: values.baseUnitPrefix, name: values.unprefixedBaseUnitName };
}
