/** Old actions on the table view. The steps of most still work; nothing in the program runs them. */
import { createSimpleSchema } from 'libs/serialiser/model-schema';
import { primitive } from 'libs/serialiser/primitive';
import { list, object } from 'libs/serialiser/prop-types';
import { actionRecord, type Field, flag, refersTo, text, texts } from './action-record';

/**
 * `activePreset` is tested for presence and never shown, so its type can stay unknown.
 */
interface TableSettings {
  activePreset?: unknown;
}
interface Column {
  name: string;
  description: string;
  unit: string;
  setName(name: string): void;
  setDescription(description: string): void;
  setUnit(unit: string): void;
}
interface Choices {
  setEnabled(name: string, enabled: boolean): void;
}
interface RegionChoices extends Choices {
  readonly disabledRegionsNames: readonly string[];
  showAll(): void;
  showNone(): void;
}
/**
 * `enabledGroups` gives each group with its flag and is the source of the snapshot taken before
 * all groups are switched at once.
 */
interface Groups {
  readonly enabledGroups: readonly { groupName: string; enabled: boolean }[];
  isGroupExpanded(name: string): boolean;
  setGroupExpanded(name: string, expanded: boolean): void;
  isGroupEnabled(name: string): boolean;
  setGroupEnabled(name: string, enabled: boolean): void;
  setAllGroupsEnabled(enabled: boolean): void;
}
interface RegionTypeOptions {
  setVisible(region: string, channel: string, visible: boolean): void;
  setAllVisible(region: string, visible: boolean): void;
}

export const SetTableCyclicMeasurementsPresetAction = actionRecord(
  'SetTableCyclicMeasurementsPresetAction',
  { actionSubject: refersTo<TableSettings>(), preset: text, original: text, targetDescription: text },
  {
    short: 'Update table calculation preset',
    // Passes the whole record on because `describeTarget` needs the subject as well as the
    // description. Preset 'A' after 'B' for target 'C' reads "to 'A' from 'B' for: C" while a
    // preset is active, and ends after 'B' otherwise.
    long: record => `to '${record.preset}' from '${record.original}'${describeTarget(record)}`,
  },
);

export const SetTableCalculationDetectionValueAction = actionRecord(
  'SetTableCalculationDetectionValueAction',
  { actionSubject: refersTo<TableSettings>(), value: text, original: text, targetDescription: text },
  {
    short: 'Update table calculation detection value',
    long: record => `to '${record.value}' from '${record.original}'${describeTarget(record)}`,
  },
);

export const SetCalculatedColumnNameAction = actionRecord(
  'SetCalculatedColumnNameAction',
  { actionSubject: refersTo<Column>(), newName: text, originalName: text },
  {
    short: 'Set calculated column name',
    long: ({ newName }) => newName,
    // Reads the old name from the column here, so this has to run before `do` changes it. Without
    // a column the result is undefined, not a record with gaps. The description and unit records
    // below follow the same pattern.
    make: (newName: string, column?: Column) => column && { actionSubject: column, newName, originalName: column.name },
    do: ({ actionSubject, newName }) => actionSubject.setName(newName),
    // Restores the name captured by `make`, whatever the column is called by then.
    undo: ({ actionSubject, originalName }) => actionSubject.setName(originalName),
  },
);

export const SetCalculatedColumnDescriptionAction = actionRecord(
  'SetCalculatedColumnDescriptionAction',
  { actionSubject: refersTo<Column>(), description: text, originalDescription: text },
  {
    short: 'Set calculated column description',
    long: ({ description }) => description,
    // The parameter shadows nothing on the column: `description` is the new text, and
    // `column.description` is the one to go back to.
    make: (description: string, column?: Column) =>
      column && { actionSubject: column, description, originalDescription: column.description },
    do: ({ actionSubject, description }) => actionSubject.setDescription(description),
    undo: ({ actionSubject, originalDescription }) => actionSubject.setDescription(originalDescription),
  },
);

export const SetCalculatedColumnUnitAction = actionRecord(
  'SetCalculatedColumnUnitAction',
  { actionSubject: refersTo<Column>(), unit: text, originalUnit: text },
  {
    short: 'Set calculated column unit',
    long: ({ unit }) => unit,
    make: (unit: string, column?: Column) => column && { actionSubject: column, unit, originalUnit: column.unit },
    // `do` and `undo` call the same setter and differ in the value they pass, so undoing does not
    // depend on `do` having run just before.
    do: ({ actionSubject, unit }) => actionSubject.setUnit(unit),
    undo: ({ actionSubject, originalUnit }) => actionSubject.setUnit(originalUnit),
  },
);

export const SetColumnCalculationAction = columnCalculation(
  'SetColumnCalculationAction',
  'Set table column calculation',
);
export const RemoveColumnCalculationAction = columnCalculation(
  'RemoveColumnCalculationAction',
  'Remove table column calculation',
);

interface TableDataAccess {
  summaryOptions: Choices;
}

export const SetSummaryCalculationAction = actionRecord(
  'SetSummaryCalculationAction',
  { actionSubject: refersTo<TableDataAccess>(), name: text, selected: flag },
  {
    short: ({ selected }) => `${selected ? 'Set' : 'Remove'} table summary calculation`,
    long: ({ name }) => name,
    // Unlike the column records, this always returns a record, even with no subject. `do` and
    // `undo` do need the subject, as they reach through it to the summary options.
    make: (name: string, selected: boolean, actionSubject?: TableDataAccess) => ({ name, selected, actionSubject }),
    do: ({ actionSubject, name, selected }) => actionSubject.summaryOptions.setEnabled(name, selected),
    // No earlier state is stored: undo takes the opposite of `selected`, which presumes that the
    // action really changed the choice.
    undo: ({ actionSubject, name, selected }) => actionSubject.summaryOptions.setEnabled(name, !selected),
  },
);

export const SetTableGroupExpandedAction = actionRecord(
  'SetTableGroupExpandedAction',
  { actionSubject: refersTo<Groups>(), groupName: text, expanded: flag, originallyExpanded: flag },
  {
    short: ({ expanded }) => `${expanded ? 'Expand' : 'Collapse'} table group`,
    long: ({ groupName }) => groupName,
    // Asks for the current state before anything changes. With no groups the result is undefined.
    make: (groups: Groups | undefined, groupName: string, expanded: boolean) =>
      groups && { actionSubject: groups, groupName, expanded, originallyExpanded: groups.isGroupExpanded(groupName) },
    do: ({ actionSubject, groupName, expanded }) => actionSubject.setGroupExpanded(groupName, expanded),
    // Goes back to the captured state and does not flip `expanded`. Expanding a group that was
    // already expanded and then undoing it leaves it expanded.
    undo: ({ actionSubject, groupName, originallyExpanded }) =>
      actionSubject.setGroupExpanded(groupName, originallyExpanded),
  },
);

export const SetTableGroupEnabledAction = actionRecord(
  'SetTableGroupEnabledAction',
  { actionSubject: refersTo<Groups>(), groupName: text, enabled: flag, originallyEnabled: flag },
  {
    short: ({ enabled }) => `${enabled ? 'Show' : 'Hide'} table group`,
    long: ({ groupName }) => groupName,
    make: (groups: Groups | undefined, groupName: string, enabled: boolean) =>
      groups && { actionSubject: groups, groupName, enabled, originallyEnabled: groups.isGroupEnabled(groupName) },
    do: ({ actionSubject, groupName, enabled }) => actionSubject.setGroupEnabled(groupName, enabled),
    // As with expansion, the captured flag is restored, so showing a group that was already shown
    // and undoing that does not hide it.
    undo: ({ actionSubject, groupName, originallyEnabled }) =>
      actionSubject.setGroupEnabled(groupName, originallyEnabled),
  },
);

/**
 * These two properties are what is stored for each group; they are also exactly what undo needs.
 */
const GroupStateSchema = createSimpleSchema({ groupName: primitive(), enabled: primitive() });
/**
 * `initial` makes a new array on each call, so records do not share one list.
 */
const groupStates: Field<Groups['enabledGroups']> = { form: () => list(object(GroupStateSchema)), initial: () => [] };

export const SetAllTableGroupsEnabledAction = actionRecord(
  'SetAllTableGroupsEnabledAction',
  { actionSubject: refersTo<Groups>(), enabled: flag, originallyEnabled: groupStates },
  {
    short: ({ enabled }) => `${enabled ? 'Show' : 'Hide'} all table groups`,
    // The spread copies the list but not its entries. Undo therefore relies on the entries keeping
    // their flags when groups are switched later.
    make: (groups: Groups | undefined, enabled: boolean) =>
      groups && { actionSubject: groups, enabled, originallyEnabled: [...groups.enabledGroups] },
    do: ({ actionSubject, enabled }) => actionSubject.setAllGroupsEnabled(enabled),
    // A single call cannot bring back a mixture, so each group gets its own old flag. The
    // `enabled` in the loop is that of the group, not the one stored on the record. Groups that
    // are not in the list are left as they are.
    undo: ({ actionSubject, originallyEnabled }) => {
      for (const { groupName, enabled } of originallyEnabled) actionSubject.setGroupEnabled(groupName, enabled);
    },
  },
);

interface Table {
  regionOptions: RegionChoices;
}

export const SetRegionAction = actionRecord(
  'SetRegionAction',
  { actionSubject: refersTo<Table>(), name: text, selected: flag },
  {
    short: ({ selected }) => `${selected ? 'Show' : 'Hide'} region in table view`,
    long: ({ name }) => name,
    // Returns a record even when there is no table; `do` and `undo` need one, since they go
    // through its region options.
    make: (name: string, selected: boolean, actionSubject?: Table) => ({ name, selected, actionSubject }),
    do: ({ actionSubject, name, selected }) => actionSubject.regionOptions.setEnabled(name, selected),
    undo: ({ actionSubject, name, selected }) => actionSubject.regionOptions.setEnabled(name, !selected),
  },
);

export const SetRegionButton = actionRecord(
  'SetRegionButton',
  { actionSubject: refersTo<RegionChoices>(), selected: flag, originalDisabledRegionTypes: texts },
  {
    short: ({ selected }) => `${selected ? 'Show' : 'Hide'} all regions in table view`,
    make: (actionSubject: RegionChoices | undefined, selected: boolean) => ({ actionSubject, selected }),
    // Copies the names into an array of the record's own, so later changes to the source list do
    // not reach it. `undo` reads this copy.
    preSerialize: record => {
      record.originalDisabledRegionTypes = [...record.actionSubject.disabledRegionsNames];
    },
    do: ({ actionSubject, selected }) => (selected ? actionSubject.showAll() : actionSubject.showNone()),
    // Showing everything first gives a known start, whichever way the button went. The stored
    // names are then switched off one by one: with ['A'] stored, everything but 'A' ends up
    // visible. In the reverse order `showAll` would bring the hidden ones back.
    undo: ({ actionSubject, originalDisabledRegionTypes }) => {
      actionSubject.showAll();
      for (const name of originalDisabledRegionTypes) actionSubject.setEnabled(name, false);
    },
  },
);

export const CreateCalculatedColumnAction = actionRecord(
  'CreateCalculatedColumnAction',
  { newCalculatedColumnName: text },
  {
    short: 'Create calculated column in table view',
    long: ({ newCalculatedColumnName }) => newCalculatedColumnName,
  },
);

export const RemoveCalculatedColumnAction = actionRecord(
  'RemoveCalculatedColumnAction',
  { column: refersTo<Column | undefined>(), removedColumnName: text },
  {
    short: 'Remove calculated column in table view',
    long: ({ removedColumnName }) => removedColumnName,
    // Keeps the name beside the column, so the text can be told without it. A missing column gives
    // an empty name.
    make: (column: Column | undefined, actionSubject?: object) => ({
      actionSubject,
      column,
      removedColumnName: column?.name ?? '',
    }),
  },
);

export const SetTableRegionChannelVisibleAction = actionRecord(
  'SetTableRegionChannelVisibleAction',
  { regionTypeOptions: refersTo<RegionTypeOptions>(), region: text, channel: text, visible: flag },
  {
    short: 'Set region type channel visibility',
    long: ({ region, channel, visible }) => `${region}: ${channel} ${visible ? 'visible' : 'hidden'}`,
    // The same options fill both `actionSubject` and `regionTypeOptions`; the steps below use the
    // second, which is the one declared among the fields.
    make: (options: RegionTypeOptions, region: string, channel: string, visible: boolean) => ({
      actionSubject: options,
      regionTypeOptions: options,
      region,
      channel,
      visible,
    }),
    do: ({ regionTypeOptions, region, channel, visible }) => regionTypeOptions.setVisible(region, channel, visible),
    // Flips `visible` for this one region and channel pair, so it presumes that the visibility was
    // the opposite before.
    undo: ({ regionTypeOptions, region, channel, visible }) => regionTypeOptions.setVisible(region, channel, !visible),
  },
);

export const SetAllTableRegionChannelVisibleAction = actionRecord(
  'SetAllTableRegionChannelVisibleAction',
  { regionTypeOptions: refersTo<RegionTypeOptions>(), region: text, visible: flag },
  {
    short: ({ visible, region }) => `${visible ? 'Show' : 'Hide'} all channels for table region ${region}`,
    // Takes no channel, as the change applies to all channels of the region. The options are again
    // stored under both names.
    make: (options: RegionTypeOptions, region: string, visible: boolean) => ({
      actionSubject: options,
      regionTypeOptions: options,
      region,
      visible,
    }),
    do: ({ regionTypeOptions, region, visible }) => regionTypeOptions.setAllVisible(region, visible),
    undo: ({ regionTypeOptions, region, visible }) => regionTypeOptions.setAllVisible(region, !visible),
  },
);

/**
 * Setting and removing a calculation share fields and behaviour; the name and the short text tell
 * them apart. It is called above its own line, which hoisting allows.
 */
function columnCalculation(name: string, short: string) {
  return actionRecord(
    name,
    { regionType: text, channelName: text, unit: text, className: text, displayName: text, group: text },
    {
      short,
      long: ({ className }) => className,
      // The first six arguments are all strings, so the type checker cannot notice two of them
      // swapped. Callers have to keep this order.
      make: (
        regionType: string,
        channelName: string,
        unit: string,
        className: string,
        displayName: string,
        group: string,
        actionSubject?: object,
      ) => ({ regionType, channelName, unit, className, displayName, group, actionSubject }),
      // Both steps are deliberately empty functions: running or undoing such a record leaves the
      // table unchanged, and its fields serve as a description.
      do: () => {},
      undo: () => {},
    },
  );
}

function describeTarget(record: { actionSubject: TableSettings; targetDescription: string }): string {
  // The target is named just while the settings have an active preset. That is read from the
  // subject when the text is asked for, so the same record can read differently later. The leading
  // space belongs to the suffix, and without a preset nothing is added.
  return record.actionSubject.activePreset ? ` for: ${record.targetDescription}` : '';
}
