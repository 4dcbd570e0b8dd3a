/**
 * The parts of the table, from the recordings to the screen:
 * - `table-recording.ts` finds which regions have which signals, `table-channel.ts` makes the columns of them.
 * - `table-calc-descriptors.ts` has what each column calculates, `table-data.ts` has it worked out, recordings in sight first.
 * - `table-summary-data.ts` has the summaries of groups, `calculated-column.ts` works out the user's own columns of them.
 * - `table-structure.ts` says what stands where, also for exports and copies; `table-cells-2d.ts` makes one grid of it.
 * - `table-model.ts` hands that to the view.
 *
 * Subjects stand everywhere in the order of `subjectsContainingRegions`.
 */
import type { Dataset } from 'libs/chart-dataset/dataset';
import type { RGB } from 'libs/color/utility';
import { arraysContainSameObjects } from 'libs/observable-extensions/custom-comparers';
import type { Deserialize } from 'libs/persistence/load';
import type { Serialize } from 'libs/persistence/save';
import type { RangeGroup } from 'libs/range-calc/range-calc-interfaces';
import { userAction } from 'libs/undohistory/index';
import { compareNames } from 'libs/utility/compare-names';
import { generateUUID } from 'libs/utility/uuid';
import { type Groups, kNoGroup } from 'libs/varn-groups/groups';
import type { FullProject } from 'libs/varn-project/project-interfaces';
import { getShownRecording } from 'libs/varn-recordings/active-recording';
import type { ReadonlyRegion } from 'libs/varn-regions/readonly-region';
import { action, compareStructural, computed, type IComputedValue, observableRef, reaction } from 'mobx';
import type { Recordings } from 'services/device-recording/recordings';
import { recordingsOf } from 'services/device-recording/recordings-of';
import { z } from 'zod';
import type { TableCalculatedColumn } from './calculated-column';
import { CreateCalculatedColumnAction, RemoveCalculatedColumnAction } from './calculated-column-actions';
import {
  type IncludedCells,
  IncludedCellsSchema,
  readIncludedCells,
  type StoredIncludedCells,
  setIncluded,
  writeIncludedCells,
} from './cell-inclusion';
import { IncludeAllCellsAction, SetCellInclusionAction } from './cell-inclusion-actions';
import { GroupDisplayOptions } from './group-display-options';
import type { TableOfActions } from './table-action-target';
import { TableCalcDescriptors } from './table-calc-descriptors';
import type { TableCell } from './table-cells';
import { RegionTypeInfo, type TableChannel } from './table-channel';
import type { TableContents } from './table-contents';
import { TableDataImpl } from './table-data';
import { TableDatasetSubject } from './table-dataset-subject';
import type { TableGroup } from './table-definitions';
import { CellDescriptor, type TableChannelDescriptor } from './table-descriptors';
import { SetEnabledRegionAction, SetSummaryCalculationAction } from './table-display-actions';
import { type RegionsOfCells, type RegionsOfType, TableRecording } from './table-recording';
import { TableRegionOptions, TableRegionTypeOptions } from './table-region-options';
import { TableSummaryOptions } from './table-summary-options';
import { TableUIState } from './table-ui-state';

/** Stored number: never change it. */
const kVersion = 1;

const TableDataAccessSchema = z.object({
  calcDescriptors: z.unknown(),
  summaryOptions: z.unknown(),
  regionOptions: z.unknown(),
  groupDisplayOptions: z.unknown(),
  calculatedColumns: z.array(z.unknown()).optional(),
  regionTypeOptions: z.unknown(),
  uiState: z.unknown(),
  includedCells: IncludedCellsSchema.optional(),
});

/**
 * What the table is made of: the region types with their signals, the subjects in their groups, and what the user chose to
 * see of them. It follows the regions of the project from `init` until `dispose`, after which it can be set up again.
 */
export class TableDataAccess implements TableContents, TableOfActions {
  /** One for each region type. Replaced as a whole. */
  @observableRef accessor regionTypeInfos: readonly RegionTypeInfo[] = [];
  @observableRef accessor includedCells: IncludedCells = readIncludedCells();
  /** Replaced as a whole. */
  @observableRef accessor calculatedColumns: readonly TableCalculatedColumn[] = [];
  /** What is worked out. Made anew whenever the table is shown. */
  @observableRef private accessor liveData: TableDataImpl | undefined;
  @observableRef accessor project: FullProject | undefined;
  summaryOptions = new TableSummaryOptions();
  regionOptions = new TableRegionOptions();
  groupDisplayOptions = new GroupDisplayOptions();
  regionTypeOptions = new TableRegionTypeOptions();
  uiState = new TableUIState();
  calcDescriptors = new TableCalcDescriptors();
  /** Of the subjects that are in no group. It is one object, by which calculations know it. */
  private readonly ungrouped: TableGroup = {
    id: kNoGroup,
    name: kNoGroup,
    hasSubject: name => !this.savedGroups.some(group => group.hasSubject(name)),
  };
  /** By which `tableRecordings` keeps those that stay. */
  private readonly known = new WeakMap<Dataset, TableRecording>();
  private readonly foundById = new Map<string, IComputedValue<TableRecording | undefined>>();
  private stopFollowing: (() => void) | undefined;

  /** Without a project the table is about to be read. */
  constructor(project?: FullProject) {
    if (project) this.setDependencies(project);
  }

  static read(record: unknown, deserialize: Deserialize): TableDataAccess {
    const stored = TableDataAccessSchema.parse(record);
    const dataAccess = new TableDataAccess();
    if (stored.calcDescriptors) {
      dataAccess.calcDescriptors = TableCalcDescriptors.read(stored.calcDescriptors, deserialize);
    }
    if (stored.summaryOptions) dataAccess.summaryOptions = deserialize(stored.summaryOptions);
    if (stored.regionOptions) dataAccess.regionOptions = deserialize(stored.regionOptions);
    if (stored.groupDisplayOptions) dataAccess.groupDisplayOptions = deserialize(stored.groupDisplayOptions);
    if (stored.regionTypeOptions) dataAccess.regionTypeOptions = deserialize(stored.regionTypeOptions);
    dataAccess.calculatedColumns = deserialize(stored.calculatedColumns ?? []);
    if (stored.uiState) dataAccess.uiState = TableUIState.read(stored.uiState, deserialize);
    dataAccess.includedCells = readIncludedCells(stored.includedCells);
    return dataAccess;
  }
  write(serialize: Serialize): object {
    return {
      calcDescriptors: this.calcDescriptors.write(serialize),
      summaryOptions: serialize(this.summaryOptions),
      regionOptions: serialize(this.regionOptions),
      groupDisplayOptions: serialize(this.groupDisplayOptions),
      calculatedColumns: serialize([...this.calculatedColumns]),
      regionTypeOptions: serialize(this.regionTypeOptions),
      uiState: this.uiState.write(serialize),
      includedCells: writeIncludedCells(this.includedCells),
      version: kVersion,
    };
  }

  // Life

  @action setDependencies(
    project: FullProject,
    makeData = (access: TableDataAccess) => new TableDataImpl(access),
  ): void {
    this.project = project;
    this.liveData?.dispose();
    this.liveData = makeData(this);
    this.regionOptions.setDependencies(project, this);
    this.groupDisplayOptions.setDependencies(project, this);
    this.regionTypeOptions.setDependencies(project, this);
    this.calcDescriptors.setDependencies(project, this);
    this.uiState.setDependencies(this);
    for (const column of this.calculatedColumns) column.setDependencies(project, this);
  }
  init(world: readonly (readonly TableCell[])[]): void {
    this.stopFollowing?.();
    // First: what it finds in the recordings, which takes a while, stays known to all that follows.
    this.stopFollowing = reaction(
      () => this.regionTypes,
      () => this.updateRegionTypes(),
      { equals: compareStructural, fireImmediately: true },
    );
    this.data.init(world);
    this.calcDescriptors.init();
    for (const column of this.calculatedColumns) column.init();
    // Its cells are made for the calculations that the columns have by now.
    this.data.summaryData.init();
  }
  @action dispose(): void {
    this.stopFollowing?.();
    this.stopFollowing = undefined;
    this.liveData?.dispose();
    this.calcDescriptors.dispose();
    for (const column of this.calculatedColumns) column.dispose();
    this.regionTypeInfos = [];
  }
  get isFollowingRegions(): boolean {
    return this.stopFollowing !== undefined;
  }
  get data(): TableDataImpl {
    if (this.liveData) return this.liveData;
    throw new Error('The table is used before it has its project');
  }

  /** In the order of character codes. A type that stays keeps its object. */
  @action updateRegionTypes(): void {
    this.regionTypeInfos = this.regionTypes.map(
      type => this.regionTypeInfos.find(({ regionType }) => regionType === type) ?? new RegionTypeInfo(this, type),
    );
  }

  // Regions

  get recordings(): Recordings {
    if (!this.project) throw new Error('The table is used before it has its project');
    return recordingsOf(this.project);
  }
  get allRegions(): readonly ReadonlyRegion[] {
    return this.recordings.allRegions;
  }
  @computed get tableRecordings(): ReadonlyMap<Dataset, TableRecording> {
    return new Map(
      this.recordings.datasets.map(dataset => {
        const recording = this.known.get(dataset) ?? new TableRecording(dataset, this);
        this.known.set(dataset, recording);
        return [dataset, recording];
      }),
    );
  }
  private get regionTypes(): string[] {
    return [...new Set([...this.tableRecordings.values()].flatMap(({ types }) => [...types.keys()]))].sort();
  }
  getRegionsOfType(regionType: string): readonly ReadonlyRegion[] {
    return [...this.tableRecordings.values()].flatMap(({ types }) => [...(types.get(regionType)?.states.keys() ?? [])]);
  }
  /** Copies of a recording have regions of the same ids. */
  getRegion(regionId: string, recordingId?: string): ReadonlyRegion | undefined {
    return this.allRegions.find(
      ({ id, dataset }) => id === regionId && (recordingId === undefined || dataset.id === recordingId),
    );
  }
  isRegionSelected(region: ReadonlyRegion): boolean {
    const { dataset } = getShownRecording(this.project) ?? {};
    return (dataset?.regions as { currentRegion?: object } | undefined)?.currentRegion === region;
  }

  // Region types and signals

  @computed get enabledRegionTypeInfos(): readonly RegionTypeInfo[] {
    const { disabledRegionsNames } = this.regionOptions;
    return this.regionTypeInfos.filter(({ regionType }) => !disabledRegionsNames.includes(regionType));
  }
  @computed get enabledTypes(): ReadonlySet<string> {
    return new Set(this.enabledRegionTypeInfos.map(({ regionType }) => regionType));
  }
  getTableChannel(title: string, regionType: string): TableChannel | undefined {
    const info = this.regionTypeInfos.find(other => other.regionType === regionType);
    return info?.allChannelsList.find(channel => channel.title === title);
  }
  /** Of all region types that are shown. */
  @computed get visibleTitles(): ReadonlySet<string> {
    return new Set(this.enabledRegionTypeInfos.flatMap(({ visibleTitles }) => [...visibleTitles]));
  }

  // Subjects and groups

  @computed({ equals: arraysContainSameObjects }) get subjectsContainingRegions(): readonly TableDatasetSubject[] {
    const subjects = [...this.tableRecordings.values()].flatMap(recording => recording.subjects);
    return subjects.sort((a, b) => compareNames(a.name, b.name));
  }
  @computed private get recordingsById(): ReadonlyMap<string, TableRecording> {
    return new Map([...this.tableRecordings].map(([{ id }, recording]) => [id, recording]));
  }
  /** Whoever has looked for one need not look again when others come. */
  private getTableRecording(id: string): TableRecording | undefined {
    const found = this.foundById.get(id) ?? computed(() => this.recordingsById.get(id));
    this.foundById.set(id, found);
    return found.get();
  }
  getRegionsForSubject({ recordingId, name }: TableDatasetSubject): readonly ReadonlyRegion[] {
    return this.getTableRecording(recordingId)?.getRegionsOfSubject(name) ?? [];
  }
  /** Those of one type, with the signals that each has. */
  getStatesOfRegions({ recordingId }: TableDatasetSubject, regionType: string): RegionsOfType['states'] {
    return this.getTableRecording(recordingId)?.types.get(regionType)?.states ?? new Map();
  }
  subjectHasRegions(subject: TableDatasetSubject): boolean {
    return this.getRegionsForSubject(subject).length > 0;
  }
  /** Of one type: the rows that the subject takes in every column. */
  getMaximumRegionsOfSameTypeInSubject({ recordingId, name }: TableDatasetSubject): number {
    return this.getTableRecording(recordingId)?.rows.get(name) ?? 0;
  }
  getSignalsForTableDatasetSubject(subject: TableDatasetSubject): { name: string; color: RGB }[] {
    const colors = new Map<string, RGB>();
    // Most regions have the same list.
    const lists = new Set(this.getRegionsForSubject(subject).map(({ signalSet }) => signalSet.signals));
    for (const signals of lists) {
      for (const signal of signals) {
        if (signal.matchesSubject(subject) && !colors.has(signal.displayName)) {
          colors.set(signal.displayName, signal.color);
        }
      }
    }
    return [...colors].map(([name, color]) => ({ name, color }));
  }

  private get savedGroups(): readonly TableGroup[] {
    return (this.project as { groups?: Groups } | undefined)?.groups?.savedGroups ?? [];
  }
  /** Those with rows, in the order of the project, and last that of the subjects in no group. */
  @computed({ equals: arraysContainSameObjects }) get nonEmptyGroups(): readonly TableGroup[] {
    return [...this.savedGroups, this.ungrouped].filter(group => this.getSubjectsInGroup(group).length > 0);
  }
  get enabledGroups(): readonly TableGroup[] {
    return this.nonEmptyGroups.filter(({ name }) => this.groupDisplayOptions.isGroupEnabled(name));
  }
  getSubjectsInGroup(group: RangeGroup): readonly TableDatasetSubject[] {
    return this.subjectsContainingRegions.filter(({ name }) => group.hasSubject(name));
  }
  get ungroupedSubjectsWithRegions(): readonly TableDatasetSubject[] {
    return this.getSubjectsInGroup(this.ungrouped);
  }

  // Regions of columns

  getRegionsForColumnAsRefs(
    regionType: string,
    group: RangeGroup,
    channel: Pick<TableChannelDescriptor, 'title' | 'unit'>,
  ): ReadonlyRegion[] {
    const isOfColumn = this.makeColumnTest(group, channel.title, channel.unit);
    return this.getRegionsOfType(regionType).filter(isOfColumn);
  }
  getRegionsForColumn(
    regionType: string,
    group: RangeGroup,
    channel: Pick<TableChannelDescriptor, 'title' | 'unit'>,
  ): string[] {
    return this.getRegionsForColumnAsRefs(regionType, group, channel).map(({ id }) => id);
  }
  /** The first one, whose units label the column. */
  getUnitsSourceRegionForColumn(
    regionType: string,
    group: RangeGroup,
    title: string,
    unit: string,
    dataset?: Dataset,
  ): ReadonlyRegion | undefined {
    const isOfColumn = this.makeColumnTest(group, title, unit);
    const regions = this.getRegionsOfType(regionType);
    return regions.find(region => (!dataset || region.dataset === dataset) && isOfColumn(region));
  }
  private makeColumnTest(group: RangeGroup, title: string, unit: string): (region: ReadonlyRegion) => boolean {
    const subjects = this.getSubjectsInGroup(group);
    return ({ signalSet, blocks }) =>
      signalSet.signals.some(
        signal =>
          signal.displayName === title &&
          signal.getUnprefixedUnitName(blocks.first) === unit &&
          subjects.some(subject => subject.equals(signal.subject)),
      );
  }
  /** For each recording and subject those whose cells in the column have a value. */
  getRegionsOfCells({ regionType, title, unit }: TableChannelDescriptor): readonly RegionsOfCells[] {
    const info = this.regionTypeInfos.find(other => other.regionType === regionType);
    const regions = info?.getRegionsOfCells(title, unit) ?? [];
    return regions.filter(({ dataset, subjectName }) => this.cellsAreIncluded(dataset.id, subjectName, title));
  }
  /** Whether they are shown or left out. */
  getOwnRegions(
    { regionType, title, unit }: Pick<TableChannelDescriptor, 'regionType' | 'title' | 'unit'>,
    dataset: Dataset,
    subjectName: string,
  ): readonly ReadonlyRegion[] {
    const info = this.regionTypeInfos.find(other => other.regionType === regionType);
    return info?.getOwnRegions(title, unit, dataset, subjectName) ?? [];
  }
  /** Whatever the unit of the signal. */
  getRegionsForChannelAsRefs({ regionType, title }: TableChannelDescriptor): ReadonlyRegion[] {
    return this.getRegionsOfType(regionType).filter(({ signalSet }) => signalSet.hasMatching(title));
  }
  getRegionsForChannel(channel: TableChannelDescriptor): string[] {
    return this.getRegionsForChannelAsRefs(channel).map(({ id }) => id);
  }

  // Cells that are left out

  cellsAreIncluded(recordingId: string, subjectName: string, signalName: string): boolean {
    return this.includedCells.get(recordingId)?.get(subjectName)?.get(signalName) !== false;
  }
  get hasExcludedCells(): boolean {
    for (const subjects of this.includedCells.values()) {
      for (const signals of subjects.values()) for (const isIncluded of signals.values()) if (!isIncluded) return true;
    }
    return false;
  }
  @action setCellInclusion(
    { recordingId, name: subjectName }: TableDatasetSubject,
    signalNames: readonly string[],
    isIncluded: boolean,
  ): void {
    setIncluded(this.includedCells, { recordingId, subjectName }, signalNames, isIncluded);
  }
  @action restoreCellInclusion(cells: StoredIncludedCells): void {
    this.includedCells = readIncludedCells(cells);
  }
  @userAction uaSetCellInclusion(
    subject: TableDatasetSubject,
    signalNames: string | readonly string[],
    included: boolean,
  ) {
    const inputs = { subject, signalNames: [signalNames].flat(), included };
    return new SetCellInclusionAction({ project: this.openProject, inputs });
  }
  @userAction uaIncludeAllCells() {
    return new IncludeAllCellsAction({ project: this.openProject, inputs: {} });
  }

  /** Else values of a new recording that gets the name of a deleted one would be left out from the start. */
  @action forgetGoneRecordings(): void {
    for (const id of [...this.includedCells.keys()]) {
      if (!this.openProject.mayHaveRecording(id)) this.includedCells.delete(id);
    }
  }

  /** The columns that are shown take up what was kept for them. */
  onNamesFollowed(): void {
    if (this.isFollowingRegions) this.calcDescriptors.update();
  }

  /** The file of a recording has another name. */
  @action onDatasetIdChanged({ oldId, newId }: { oldId: string; newId: string }): void {
    const cells = this.includedCells.get(oldId);
    if (cells) {
      this.includedCells.set(newId, cells);
      this.includedCells.delete(oldId);
    }
    this.uiState.selection.onDatasetIdChanged(cell => {
      const { groupId, subject, regionId, channel, calculationIndex } = cell;
      if (subject.recordingId !== oldId) return cell;
      return new CellDescriptor(
        groupId,
        new TableDatasetSubject(subject.name, newId),
        regionId,
        channel,
        calculationIndex,
      );
    });
  }

  // Calculated columns

  @action addCalculatedColumn(column: TableCalculatedColumn, place = this.calculatedColumns.length): void {
    this.calculatedColumns = this.calculatedColumns.toSpliced(place, 0, column);
  }
  @action removeCalculatedColumn(columnId: string): void {
    const { selection } = this.uiState;
    if (selection.activeCalculatedColumn?.id === columnId) selection.selectTable();
    for (const column of this.calculatedColumns) if (column.id === columnId) column.dispose();
    this.calculatedColumns = this.calculatedColumns.filter(({ id }) => id !== columnId);
  }
  @userAction uaCreateCalculatedColumn() {
    return new CreateCalculatedColumnAction({ project: this.openProject, inputs: { id: generateUUID() } });
  }
  @userAction uaRemoveCalculatedColumn(column: TableCalculatedColumn) {
    return new RemoveCalculatedColumnAction({ project: this.openProject, inputs: { column } });
  }

  // What is shown

  @userAction uaSetEnabledRegion(name: string, selected: boolean) {
    return new SetEnabledRegionAction({ project: this.openProject, inputs: { name, selected } });
  }
  @userAction uaSetEnabledItem(name: string, selected: boolean) {
    return new SetSummaryCalculationAction({ project: this.openProject, inputs: { name, selected } });
  }
  private get openProject(): FullProject {
    if (this.project) return this.project;
    throw new Error('The table is used before it has its project');
  }
}
