/**
 * What the table keeps under the names of signals, subjects, region types and groups goes along when these get other names.
 *
 * That a signal of a subject is left out belongs to that signal alone, and moves with it. How columns, region types and groups are
 * shown may also hold for others of the old name: it stays stored, and is copied to the new name unless that has something of its
 * own. The same holds for the columns of a signal when it gets another unit.
 */
import {
  isOldNameGone,
  type NameChange,
  type NameKeeper,
  type SignalNameChange,
  type SignalUnit,
} from 'libs/undohistory/name-keepers';
import { getProject } from 'libs/varn-project/project-access';
import { othersMayHave, someHaveUnit } from 'libs/varn-recordings/signals-with-name';
import { z } from 'zod';
import { renameInExpression } from './calculated-column-expression';
import {
  type CyclicMeasurementsChoice,
  CyclicMeasurementsChoiceSchema,
  kHeightPreset,
  kThresholdPresets,
  TableCyclicMeasurementsSettings,
} from './cyclic-measurements-settings';
import { RangeCalcDescriptorSchema } from './range-calc-descriptor';
import { TableCalcSettingsDescriptor } from './table-calc-settings';
import type { TableDataAccess } from './table-data-access';
import { TableDatasetSubject } from './table-dataset-subject';
import { kCyclicMeasurementsClass, kDefaultCalcTemplate } from './table-definitions';
import { TableChannelDescriptor } from './table-descriptors';

/** Names that lead to something, the outermost first. */
type Key = readonly string[];

/** One kind of what is kept. Nothing stands for what is there without the user's doing. */
interface Store<Value> {
  readonly schema: z.ZodType<Value>;
  /** All that the table has. */
  entries(table: TableDataAccess): Iterable<readonly [Key, Value]>;
  get(table: TableDataAccess, key: Key): Value | undefined;
  set(table: TableDataAccess, key: Key, value: Value | undefined): void;
}

const kMark = z.literal(true);
const markIf = (isMarked: boolean): true | undefined => isMarked || undefined;
const areEqual = (a: unknown, b: unknown): boolean => JSON.stringify(a) === JSON.stringify(b);

const excludedCells: Store<true> = {
  schema: kMark,
  entries: () => [],
  get: (table, [recording = '', subject = '', signal = '']) =>
    markIf(!table.cellsAreIncluded(recording, subject, signal)),
  set: (table, [recording = '', subject = '', signal = ''], isExcluded) =>
    table.setCellInclusion(new TableDatasetSubject(subject, recording), [signal], !isExcluded),
};

const columnSchema = z.array(RangeCalcDescriptorSchema);
const calculations: Store<z.infer<typeof columnSchema>> = {
  schema: columnSchema,
  entries: table =>
    table.calcDescriptors.storedKeys.flatMap(key => {
      const stored = calculations.get(table, key);
      return stored ? [[key, stored] as const] : [];
    }),
  get: ({ calcDescriptors }, [regionType = '', title = '', unit = '']) => {
    const stored = calcDescriptors.getStored(regionType, title, unit);
    const isDefault = stored.every(
      ({ className, decimalPlaces }) =>
        className === kDefaultCalcTemplate.className && decimalPlaces === kDefaultCalcTemplate.decimalPlaces,
    );
    return isDefault ? undefined : stored;
  },
  set: ({ calcDescriptors }, [regionType = '', title = '', unit = ''], stored = []) =>
    calcDescriptors.setStored(regionType, title, unit, stored),
};

const detection: Store<CyclicMeasurementsChoice> = {
  schema: CyclicMeasurementsChoiceSchema,
  entries: ({ calcDescriptors }) =>
    calcDescriptors.settingsDescriptors.all.flatMap(({ descriptor, settings }) => {
      const { regionType, title, unit } = descriptor.channel;
      return settings instanceof TableCyclicMeasurementsSettings ? [[[regionType, title, unit], settings.choice]] : [];
    }),
  get: ({ calcDescriptors }, key) => {
    const settings = calcDescriptors.settingsDescriptors.get(describeDetection(key));
    const { choice } = settings instanceof TableCyclicMeasurementsSettings ? settings : {};
    return areEqual(choice, TableCyclicMeasurementsSettings.forSignal(key[1] ?? '').choice) ? undefined : choice;
  },
  set: ({ calcDescriptors }, key, choice = TableCyclicMeasurementsSettings.forSignal(key[1] ?? '').choice) => {
    const settings = calcDescriptors.settingsDescriptors.addIfMissing(describeDetection(key));
    if (settings instanceof TableCyclicMeasurementsSettings) void settings.choose(choice);
  },
};
const describeDetection = ([regionType, title, unit]: Key): TableCalcSettingsDescriptor =>
  new TableCalcSettingsDescriptor(new TableChannelDescriptor(regionType, title, unit), kCyclicMeasurementsClass);
const hiddenSignals: Store<true> = {
  schema: kMark,
  entries: ({ regionTypeOptions }) =>
    Object.entries(regionTypeOptions.hidden).flatMap(([regionType, titles]) =>
      Object.keys(titles).map(title => [[regionType, title], true] as const),
    ),
  get: ({ regionTypeOptions }, [regionType = '', title = '']) =>
    markIf(regionTypeOptions.isChannelHidden(regionType, title)),
  set: ({ regionTypeOptions }, [regionType = '', title = ''], isHidden) =>
    regionTypeOptions.setVisible(regionType, title, !isHidden),
};

const disabledRegionTypes: Store<true> = {
  schema: kMark,
  entries: ({ regionOptions }) => regionOptions.disabledRegionsNames.map(name => [[name], true] as const),
  get: ({ regionOptions }, [name = '']) => markIf(regionOptions.disabledRegionsNames.includes(name)),
  set: ({ regionOptions }, [name = ''], isDisabled) => regionOptions.setEnabled(name, !isDisabled),
};

const disabledGroups: Store<true> = {
  schema: kMark,
  entries: ({ groupDisplayOptions }) => markedIn(groupDisplayOptions.disabled),
  get: ({ groupDisplayOptions }, [name = '']) => markIf(!groupDisplayOptions.isGroupEnabled(name)),
  set: ({ groupDisplayOptions }, [name = ''], isDisabled) => groupDisplayOptions.setGroupEnabled(name, !isDisabled),
};
const collapsedGroups: Store<true> = {
  schema: kMark,
  entries: ({ groupDisplayOptions }) => markedIn(groupDisplayOptions.collapsed),
  get: ({ groupDisplayOptions }, [name = '']) => markIf(!groupDisplayOptions.isGroupExpanded(name)),
  set: ({ groupDisplayOptions }, [name = ''], isCollapsed) => groupDisplayOptions.setGroupExpanded(name, !isCollapsed),
};
const markedIn = (marks: ReadonlyMap<string, boolean>) =>
  [...marks].flatMap(([name, isMarked]) => (isMarked ? [[[name], true] as const] : []));

/** Of the user's own columns. */
const expressions: Store<string> = {
  schema: z.string(),
  entries: ({ calculatedColumns }) => calculatedColumns.map(column => [[column.id], column.calculationExpression]),
  get: ({ calculatedColumns }, [id]) => calculatedColumns.find(column => column.id === id)?.calculationExpression,
  set: ({ calculatedColumns }, [id], text = '') =>
    calculatedColumns.find(column => column.id === id)?.setCalculationExpression(text),
};

/** Their names are stored: never change one. */
const kStores = {
  excludedCells,
  calculations,
  detection,
  hiddenSignals,
  disabledRegionTypes,
  disabledGroups,
  collapsedGroups,
  expressions,
} as Readonly<Record<string, Store<unknown>>>;

/** Which of them are copied, and where in their keys the name stands. */
const kCopied = [
  { of: 'region type', place: 0, stores: ['calculations', 'detection', 'hiddenSignals', 'disabledRegionTypes'] },
  { of: 'signal', place: 1, stores: ['calculations', 'detection', 'hiddenSignals'] },
  { of: 'group', place: 0, stores: ['disabledGroups', 'collapsedGroups'] },
] as const;

const FormerSchema = z.array(z.object({ store: z.string(), key: z.array(z.string()), value: z.unknown().optional() }));
/** What was there before, in the order of the changes. */
type Former = z.infer<typeof FormerSchema>;

export const makeNameKeeper = (table: TableDataAccess): NameKeeper<Former> => ({
  key: 'table',
  schema: FormerSchema,
  follow: changes => {
    const former: Former = [];
    const write = (store: string, key: Key, value: unknown) => {
      const before = kStores[store]?.get(table, key);
      if (areEqual(before, value)) return;
      former.push({ store, key: [...key], value: before });
      kStores[store]?.set(table, key, value);
    };
    moveExclusions(
      table,
      changes.filter(change => change.of === 'signal'),
      write,
    );
    copyToNewNames(table, changes, write);
    copyToNewUnits(table, changes, write);
    for (const [key, text] of expressions.entries(table)) write('expressions', key, withNewNames(text, changes));
    table.onNamesFollowed();
    return former.length > 0 ? former : undefined;
  },
  putBack: former => {
    for (const { store, key, value } of former.toReversed()) {
      const kind = kStores[store];
      kind?.set(table, key, value === undefined ? undefined : kind.schema.parse(value));
    }
    table.onNamesFollowed();
  },
});

type Write = (store: string, key: Key, value: unknown) => void;

/** All are taken up before any is put down: signals may exchange their names. */
function moveExclusions(table: TableDataAccess, signals: readonly SignalNameChange[], write: Write): void {
  const keyOf = (recordingId: string, { subject, name }: SignalNameChange['from']) => [recordingId, subject, name];
  const moved = signals.map(({ recordingId, from, to }) => ({
    to: keyOf(recordingId, to),
    mark: excludedCells.get(table, keyOf(recordingId, from)),
  }));
  for (const { recordingId, from } of signals) write('excludedCells', keyOf(recordingId, from), undefined);
  for (const { to, mark } of moved) write('excludedCells', to, mark);
}

function copyToNewNames(table: TableDataAccess, changes: readonly NameChange[], write: Write): void {
  const names = changes.filter(change => change.of !== 'unit');
  for (const { of, place, stores } of kCopied) {
    const renamed = names.filter(change => change.of === of);
    for (const store of stores) {
      const entries = [...(kStores[store]?.entries(table) ?? [])];
      const hides = kStores[store]?.schema === kMark;
      for (const change of renamed) {
        // What hid the regions of the type must not hide those that had the name before.
        if (hides && change.of !== 'signal' && change.othersHave === 'to') continue;
        const [from, to] = namesOf(change);
        for (const [key, value] of entries) {
          const newKey = key.with(place, to);
          if (key[place] === from && kStores[store]?.get(table, newKey) === undefined) write(store, newKey, value);
        }
      }
    }
  }
}
const namesOf = ({ from, to }: Exclude<NameChange, { of: 'unit' }>): [string, string] =>
  typeof from === 'string' ? [from, to as string] : [from.name, (to as SignalNameChange['to']).name];

function copyToNewUnits(table: TableDataAccess, changes: readonly NameChange[], write: Write): void {
  for (const { signalName, from, to } of changes.filter(change => change.of === 'unit')) {
    for (const former of from) {
      const copy = <Value>(name: string, store: Store<Value>, convert: (value: Value) => Value | undefined) => {
        for (const [key, value] of [...store.entries(table)]) {
          const newKey = key.with(2, to.name);
          if (key[1] !== signalName || key[2] !== former.name || store.get(table, newKey) !== undefined) continue;
          write(name, newKey, convert(value));
        }
      };
      copy('calculations', calculations, columns => columns);
      copy('detection', detection, choice => convertDetection(choice, former, to));
    }
  }
}

/** A threshold stands for the same recorded value. Nothing where nobody knows what that is in the new unit. */
function convertDetection(choice: CyclicMeasurementsChoice, from: SignalUnit, to: SignalUnit) {
  const { activePreset, threshold } = choice;
  const isUsed = kThresholdPresets.includes(activePreset);
  if (!isUsed && threshold === 0) return choice;
  if (!from.line || !to.line) return isUsed ? undefined : { ...choice, threshold: 0 };
  const factor = to.line.factor / from.line.factor;
  const converted =
    activePreset === kHeightPreset
      ? threshold * Math.abs(factor)
      : (threshold - from.line.offset) * factor + to.line.offset;
  // Samples have no more digits.
  return { ...choice, threshold: Number(converted.toPrecision(7)) };
}

function withNewNames(text: string, changes: readonly NameChange[]): string {
  const signals = changes.filter(change => change.of === 'signal');
  const types = changes.filter(change => change.of === 'region type' && isOldNameGone(change));
  const holders = getProject()?.recordings.recordingHolders ?? [];
  const units = changes.filter(change => change.of === 'unit');
  return renameInExpression(text, (type, name, unit) => {
    const renamed = signals.find(({ from, to }) => from.name === name && to.name !== name);
    const newName = renamed && !othersMayHave(name, holders, signals) ? renamed.to.name : name;
    const converted = units.find(({ signalName, from }) => signalName === name && from.some(one => one.name === unit));
    const newUnit = converted && !someHaveUnit(name, unit, holders) ? converted.to.name : unit;
    return [String(types.find(({ from }) => from === type)?.to ?? type), newName, newUnit];
  });
}
