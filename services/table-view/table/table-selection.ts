import type { Deserialize } from 'libs/persistence/load';
import type { Serialize } from 'libs/persistence/save';
import type { ReadonlyRegion } from 'libs/varn-regions/readonly-region';
import { type AnyUIStore, getUIStore } from 'libs/varn-state/ui-store-access';
import { action, observable, observableRef } from 'mobx';
import { z } from 'zod';
import { kTableViewProperties, TablePanelIds } from '../table-view-interfaces';
import type { TableCalculatedColumn, TableOfColumn } from './calculated-column';
import { RectangularSelectionDescriptor, type TableWithGrid } from './rectangular-selection';
import type { RegionTypeInfo } from './table-channel';
import type { TableDatasetSubject } from './table-dataset-subject';
import type { TableGroup } from './table-definitions';
import {
  CellDescriptor,
  CellDescriptorVersions,
  TableChannelDescriptor,
  TableRegionDescriptor,
} from './table-descriptors';

/** Stored numbers: never change one. */
export enum TableSelectionVersions {
  First = 1,
}

const TableSelectionSchema = z.object({
  active: z.object({ type: z.string(), obj: z.unknown() }).optional(),
  version: z.number().optional(),
});

/** What the selection asks of the table. */
export interface TableOfSelection extends TableOfColumn {
  readonly data: TableOfColumn['data'] & TableWithGrid['data'];
  cellsAreIncluded(recordingId: string, subjectName: string, signalName: string): boolean;
}

/** Each kind has a panel in the sidebar, and counts only while that is shown. The names are stored. */
interface Kinds {
  cell: CellDescriptor;
  region: TableRegionDescriptor;
  channel: TableChannelDescriptor;
  'calculated-column': TableCalculatedColumn;
  'rectangular-selection': RectangularSelectionDescriptor;
}
type Kind = keyof Kinds;
type Active = { [K in Kind]: { readonly type: K; readonly obj: Kinds[K] } }[Kind];

const kPanels: Readonly<Record<Kind, string>> = {
  cell: TablePanelIds.cell,
  region: TablePanelIds.region,
  channel: TablePanelIds.channel,
  'calculated-column': TablePanelIds.calculatedColumn,
  'rectangular-selection': TablePanelIds.rectangularSelection,
};

/**
 * What is selected in the table: a cell, a block of cells, or the columns of a region type, a signal or the user. Selecting
 * shows the panel on it; when the sidebar goes on to something else, nothing in the table counts as selected.
 */
export class TableSelection {
  @observableRef accessor active: Active | undefined;
  /** The button is held since it was pressed on a cell. */
  @observable accessor dragging = false;

  constructor(
    private dataAccess?: TableOfSelection,
    private readonly uiStore: AnyUIStore | undefined = getUIStore(),
  ) {
    this.contains = this.contains.bind(this);
  }

  static read(record: unknown, deserialize: Deserialize): TableSelection {
    const selection = new TableSelection();
    const { active } = TableSelectionSchema.parse(record);
    if (active) selection.active = readActive(active.type, active.obj, deserialize);
    return selection;
  }
  write(serialize: Serialize): object {
    const { active } = this;
    if (!active) return { version: TableSelectionVersions.First };
    const { type, obj } = active;
    const hasOwnRecord = obj instanceof CellDescriptor || obj instanceof RectangularSelectionDescriptor;
    const stored = hasOwnRecord ? obj.write(serialize) : serialize(obj);
    return { active: { type, obj: stored }, version: TableSelectionVersions.First };
  }
  setDependencies(dataAccess: TableOfSelection): void {
    this.dataAccess = dataAccess;
    const { active } = this;
    if (active?.type === 'rectangular-selection') active.obj.init(dataAccess);
    if (active?.type === 'calculated-column') active.obj.dataAccess = dataAccess;
  }
  /** A recording's file has another name now. */
  @action onDatasetIdChanged(change: (cell: CellDescriptor) => CellDescriptor): void {
    const { active } = this;
    if (active?.type === 'cell') this.active = { type: 'cell', obj: change(active.obj) };
    if (active?.type !== 'rectangular-selection') return;
    const { start, end } = active.obj;
    const obj = RectangularSelectionDescriptor.create(change(start), change(end), this.dataAccess);
    this.active = { type: 'rectangular-selection', obj };
  }

  // What is selected

  private get<K extends Kind>(type: K): Kinds[K] | undefined {
    const { active } = this;
    if (active?.type !== type || this.uiStore?.idOfActiveProperties !== kPanels[type]) return undefined;
    return active.obj as Kinds[K];
  }
  get activeRegion(): TableRegionDescriptor | undefined {
    return this.get('region');
  }
  get activeChannel(): TableChannelDescriptor | undefined {
    return this.get('channel');
  }
  get activeCalculatedColumn(): TableCalculatedColumn | undefined {
    return this.get('calculated-column');
  }
  get activeRectangularSelection(): RectangularSelectionDescriptor | undefined {
    return this.get('rectangular-selection');
  }
  /** Not one that was taken out of the table. */
  get activeCell(): CellDescriptor | undefined {
    const cell = this.get('cell');
    if (!cell) return undefined;
    const { subject, channel } = cell;
    const isIncluded = this.dataAccess?.cellsAreIncluded(subject.recordingId, subject.name, channel.title);
    return isIncluded ? cell : undefined;
  }
  contains(
    subject: TableDatasetSubject,
    regionId: string,
    channelName: string,
    calculationIndex: number,
    groupId: string,
  ): boolean {
    const { activeCell } = this;
    if (activeCell) return activeCell.matches(subject, regionId, channelName, calculationIndex, groupId);
    const rectangle = this.activeRectangularSelection;
    if (!rectangle) return false;
    return rectangle.contains({
      type: 'standard',
      subject,
      regionId,
      regionType: '',
      channel: channelName,
      unit: '',
      calcClassName: '',
      index: calculationIndex,
      groupId,
    });
  }

  // Selecting

  @action private select(active: Active): void {
    this.active = active;
    this.uiStore?.persistentStore?.activeProperties.set(kPanels[active.type]);
  }
  setCell(
    group: TableGroup,
    subject: TableDatasetSubject,
    region: ReadonlyRegion,
    title: string,
    units: string,
    calculationIndex: number,
  ): void {
    this.select({ type: 'cell', obj: describeCell(group, subject, region, title, units, calculationIndex) });
  }
  setChannel(channel: TableChannelDescriptor): void {
    if (this.activeChannel?.equals(channel)) return;
    const { regionType, title, unit } = channel;
    this.select({ type: 'channel', obj: new TableChannelDescriptor(regionType, title, unit) });
  }
  setCalculatedColumn(columnId: string): void {
    if (this.activeCalculatedColumn?.id === columnId) return;
    const column = this.dataAccess?.calculatedColumns.find(({ id }) => id === columnId);
    if (column) this.select({ type: 'calculated-column', obj: column.copyState() });
  }
  setRegionType({ regionType, allChannelsList }: Pick<RegionTypeInfo, 'regionType' | 'allChannelsList'>): void {
    if (this.activeRegion?.regionType === regionType) return;
    const titles = allChannelsList.map(({ title }) => title);
    this.select({ type: 'region', obj: new TableRegionDescriptor(regionType, titles) });
  }
  /** For when what was selected is gone: an empty panel would stay. */
  @action selectTable(): void {
    this.active = undefined;
    this.uiStore?.persistentStore?.activeProperties.set(kTableViewProperties);
  }
  @action clearSelection(): void {
    this.uiStore?.showEmptyPropertiesInSidebar?.();
    this.active = undefined;
  }

  // Dragging

  @action startDragSelection(): void {
    this.dragging = true;
  }
  @action endDragSelection(): void {
    this.dragging = false;
  }
  onMouseMove(
    group: TableGroup,
    subject: TableDatasetSubject,
    region: ReadonlyRegion,
    title: string,
    units: string,
    calculationIndex: number,
  ): void {
    if (!this.dragging) return;
    const cell = describeCell(group, subject, region, title, units, calculationIndex);
    const { active } = this;
    if (active?.type === 'rectangular-selection') this.setRectangularSelection(active.obj.start, cell);
    else this.setRectangularSelection(active?.type === 'cell' ? active.obj : cell, cell);
  }
  setRectangularSelection(start: CellDescriptor, end: CellDescriptor): void {
    const { active } = this;
    if (start.equals(end)) {
      if (active?.type !== 'cell' || !active.obj.equals(start)) this.select({ type: 'cell', obj: start });
      return;
    }
    const shown = this.activeRectangularSelection;
    if (shown?.start.equals(start) && shown.end.equals(end)) return;
    const obj = RectangularSelectionDescriptor.create(start, end, this.dataAccess);
    this.select({ type: 'rectangular-selection', obj });
  }
}

function describeCell(
  group: TableGroup,
  subject: TableDatasetSubject,
  region: ReadonlyRegion,
  title: string,
  units: string,
  calculationIndex: number,
): CellDescriptor {
  const channel = new TableChannelDescriptor(region.type, title, units);
  return new CellDescriptor(group.id, subject, region.id, channel, calculationIndex);
}

function readActive(type: string, obj: unknown, deserialize: Deserialize): Active | undefined {
  switch (type) {
    case 'cell': {
      const isCurrent = (obj as { version?: unknown }).version === CellDescriptorVersions.AddGroup;
      return isCurrent ? { type, obj: CellDescriptor.read(obj, deserialize) } : undefined;
    }
    case 'rectangular-selection':
      return { type, obj: RectangularSelectionDescriptor.read(obj, deserialize) };
    case 'region':
    case 'channel':
    case 'calculated-column':
      return { type, obj: deserialize(obj) } as Active;
    default:
      return undefined;
  }
}
