/** The units that variables of a protocol can have. */
import { UnitPrefix } from 'engine/protocol/enums';
import {
  HierarchicalSelectItem,
  HierarchicalSelectMenu,
  HierarchicalSelectRootMenu,
  HierarchicalSelectSubMenu,
  HierarchicalSelectTrigger,
} from 'libs/components/hierarchical-select';
import { localise } from 'libs/localisation/localise';
import { kUnitPrefixes } from 'libs/zorbel-sys/zorbel-enums';
import { getAllScriptWaveforms } from '../util/stimulator-script-accessors';

/**
 * One entry of the units menu. Whether it opens a submenu or is chosen at once follows from
 * availablePrefixes alone.
 */
export interface UnitOption {
  unitLabel: string;
  /** Empty for no unit. */
  unitValue: string;
  /**
   * In the order in which the submenu lists them. An empty list makes the option a plain item that
   * is chosen with kNoPrefix.
   */
  availablePrefixes: readonly UnitPrefix[];
}

const { kMega, kKilo, kNoPrefix, kMilli, kMicro } = UnitPrefix;

/**
 * This is a text for display; what marks the absence of a unit in an option is the empty
 * unitValue.
 */
export const kNoUnitLabel = localise('stimulator-view.variable-units.none', 'No unit');

/** In stored variables it may stand for no unit. */
export const kStoredNoUnit = '[No unit]';

/** Labels are shown behind a prefix. */
export const WaveformUnitsAndPrefixes: readonly UnitOption[] = [
  { unitLabel: kNoUnitLabel, unitValue: '', availablePrefixes: [] },
  { unitLabel: 'V', unitValue: 'V', availablePrefixes: [kNoPrefix, kMilli, kMicro] },
  { unitLabel: 'A', unitValue: 'A', availablePrefixes: [kNoPrefix, kMilli, kMicro] },
  { unitLabel: 's', unitValue: 's', availablePrefixes: [kNoPrefix, kMilli, kMicro] },
  { unitLabel: 'Hz', unitValue: 'Hz', availablePrefixes: [kKilo, kNoPrefix] },
];

/** Of all inputs; the empty text for those without one. */
export const getAllWaveformScriptUnits = (): Set<string> =>
  new Set(getAllScriptWaveforms().flatMap(({ inputs }) => inputs.map(({ unit = '' }) => unit)));

/**
 * Units that scripts name and the table above lacks. The Set has already merged duplicates, and
 * the empty text drops out because the first entry of the table has it as its unitValue. Inputs
 * with 'V', 'mm', 'mm' and no unit therefore give a single option, 'mm', with five prefixes.
 */
export const getAnyCustomScriptUnits = (): UnitOption[] =>
  [...getAllWaveformScriptUnits()]
    .filter(unit => !WaveformUnitsAndPrefixes.some(({ unitValue }) => unitValue === unit))
    .map(unit => ({
      unitLabel: unit,
      unitValue: unit,
      availablePrefixes: [kMega, kKilo, kNoPrefix, kMilli, kMicro],
    }));

/**
 * A choice calls both setters, the unit first and then the prefix.
 */
interface SetsUnit {
  setCachedUnit(unit: UnitOption): void;
  setCachedPrefix(prefix: UnitPrefix): void;
}

/**
 * A prefix without a name adds nothing to a label, so the bare unit is shown.
 */
const nameOf = (prefix: UnitPrefix): string => kUnitPrefixes.getPrefixNameForEnum(prefix) ?? '';

/**
 * Expects both setters to work when detached from their object, since they are destructured here
 * and called as plain functions.
 */
export function UnitSelectOption({
  unitSelectOption: option,
  setCachedUnit,
  setCachedPrefix,
}: SetsUnit & { unitSelectOption: UnitOption }) {
  // The prefix is set with each unit, or the one of the former unit would stay: kKilo, chosen with
  // Hz, is not offered for V.
  const choose = (prefix: UnitPrefix) => {
    setCachedUnit(option);
    setCachedPrefix(prefix);
  };
  const { unitLabel, unitValue, availablePrefixes } = option;
  if (availablePrefixes.length === 0) {
    return <HierarchicalSelectItem label={unitLabel} onClick={() => choose(kNoPrefix)} />;
  }
  return (
    <HierarchicalSelectSubMenu label={unitLabel}>
      {availablePrefixes.map(prefix => (
        <HierarchicalSelectItem key={prefix} label={`${nameOf(prefix)}${unitValue}`} onClick={() => choose(prefix)} />
      ))}
    </HierarchicalSelectSubMenu>
  );
}

interface VariableUnitsDropdownMenuProps extends SetsUnit {
  /**
   * While this is undefined, the trigger gets no display value, only its placeholder.
   */
  cachedUnit: UnitOption | undefined;
  cachedPrefix: UnitPrefix;
  id?: string;
}

/**
 * The scripts are asked for their units on each render. Custom options leave out units of the
 * table, so unitValue can serve as the key across both lists.
 */
export const VariableUnitsDropdownMenu = ({
  cachedUnit,
  cachedPrefix,
  id,
  ...setters
}: VariableUnitsDropdownMenuProps) => (
  <HierarchicalSelectMenu>
    <HierarchicalSelectTrigger
      id={id}
      displayValue={cachedUnit && `${nameOf(cachedPrefix)}${cachedUnit.unitLabel}`}
      placeholder={localise('stimulator-view.variable-units.placeholder', 'Choose a unit')}
    />
    <HierarchicalSelectRootMenu>
      {[...WaveformUnitsAndPrefixes, ...getAnyCustomScriptUnits()].map(option => (
        <UnitSelectOption key={option.unitValue} unitSelectOption={option} {...setters} />
      ))}
    </HierarchicalSelectRootMenu>
  </HierarchicalSelectMenu>
);
