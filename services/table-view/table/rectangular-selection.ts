/*
 * Turns two corner descriptors into the rectangle of table cells between them. No positions are
 * stored: the corners are looked up in the current grid, and from them follow the cells, then the
 * value cells, then the key sets that `contains` asks. Only the corners are written out, so a
 * selection that was read back has no cells until `init` hands it the table.
 */
import type { Deserialize } from 'libs/persistence/load';
import type { Serialize } from 'libs/persistence/save';
import { computed, observableRef } from 'mobx';
import { kTableRectangularSelectionProperties, TablePanelIds } from '../table-view-interfaces';
import type { TableCell, ValueCell } from './table-cells';
import type { TableDatasetSubject } from './table-dataset-subject';
import type { StandardCellId } from './table-definitions';
import { CellDescriptor, isSameSubject } from './table-descriptors';

export interface TableWithGrid {
  readonly data: { readonly world: readonly (readonly TableCell[])[] | undefined };
}

interface GridPosition {
  readonly row: number;
  readonly column: number;
}

/** Of the cells of one subject. */
export const createTableCellKeyWithinSubject = (
  regionId: string,
  channelName: string,
  groupId: string,
  calculationIndex: number,
): string => JSON.stringify([regionId, channelName, groupId, calculationIndex]);

/**
 * The subject is not part of the key, so keys may only be compared within the set of one subject.
 */
const keyOf = ({ regionId, channel, groupId, index }: StandardCellId): string =>
  createTableCellKeyWithinSubject(regionId, channel, groupId, index);

const isStandard = (cell: TableCell | undefined): cell is ValueCell => cell?.type === 'value';

/** The cells between two, wherever these stand in the grid at the moment. While one of them is not there, none. */
export class RectangularSelectionDescriptor {
  readonly propertiesId = TablePanelIds.rectangularSelection;
  readonly propertiesTitle = kTableRectangularSelectionProperties;
  /**
   * Observable, so that results computed before `init` are worked out again once the table is
   * there.
   */
  @observableRef private accessor dataAccess: TableWithGrid | undefined;

  constructor(
    readonly start: CellDescriptor,
    readonly end: CellDescriptor,
  ) {}

  static create(
    start: CellDescriptor,
    end: CellDescriptor,
    dataAccess: TableWithGrid | undefined,
  ): RectangularSelectionDescriptor {
    const selection = new RectangularSelectionDescriptor(start, end);
    if (dataAccess) selection.init(dataAccess);
    return selection;
  }
  static read(record: unknown, deserialize: Deserialize): RectangularSelectionDescriptor {
    const { start, end } = record as { start: unknown; end: unknown };
    return new RectangularSelectionDescriptor(
      CellDescriptor.read(start, deserialize),
      CellDescriptor.read(end, deserialize),
    );
  }
  write(serialize: Serialize): object {
    return { start: this.start.write(serialize), end: this.end.write(serialize) };
  }
  init(dataAccess: TableWithGrid): void {
    this.dataAccess = dataAccess;
  }

  private get grid(): readonly (readonly TableCell[])[] {
    // Without a table, or while it has no cells yet, the grid counts as empty and neither corner
    // is found.
    return this.dataAccess?.data.world ?? [];
  }
  @computed get indices(): { start: GridPosition | undefined; end: GridPosition | undefined } {
    const { start, end } = this;
    const places: { start: GridPosition | undefined; end: GridPosition | undefined } = {
      start: undefined,
      end: undefined,
    };
    // The whole grid is searched, and a later match replaces an earlier one. Both corners are
    // tested on each value cell, since a selection of a single cell has the same one for start and
    // end.
    this.grid.forEach((cells, row) => {
      cells.forEach((cell, column) => {
        if (!isStandard(cell)) return;
        const { subject, regionId, channel, index, groupId } = cell.id;
        if (start.matches(subject, regionId, channel, index, groupId)) places.start = { row, column };
        if (end.matches(subject, regionId, channel, index, groupId)) places.end = { row, column };
      });
    });
    return places;
  }
  @computed get allCellsInSelection(): readonly (readonly TableCell[])[] {
    const { start, end } = this.indices;
    if (!start || !end) return [];
    const left = Math.min(start.column, end.column);
    const right = Math.max(start.column, end.column);
    // The end corner may lie above or left of the start, hence the minimum and maximum; `slice`
    // leaves out its end, hence the + 1. From row 5, column 4 to row 2, column 1 this takes rows 2
    // to 5 and columns 1 to 4.
    const rows = this.grid.slice(Math.min(start.row, end.row), Math.max(start.row, end.row) + 1);
    return rows.map(cells => cells.slice(left, right + 1));
  }
  /** The same shape, with holes where there is no value of a region. */
  @computed get sparseValueCellsInSelection(): readonly (readonly (ValueCell | undefined)[])[] {
    // Other cells become `undefined` and are not dropped, so that the remaining ones keep their
    // row and column.
    return this.allCellsInSelection.map(cells => cells.map(cell => (isStandard(cell) ? cell : undefined)));
  }
  @computed get keysOfCellsContainedInSelectionSets(): readonly {
    readonly subject: TableDatasetSubject;
    readonly keys: ReadonlySet<string>;
  }[] {
    const sets: { subject: TableDatasetSubject; keys: Set<string> }[] = [];
    for (const cells of this.sparseValueCellsInSelection) {
      for (const cell of cells) {
        if (!cell) continue;
        const { subject } = cell.id;
        // Subjects are compared with `isSameSubject` and not by identity, which is why this is a
        // searched list and not a map keyed by subject.
        let ofSubject = sets.find(other => isSameSubject(other.subject, subject));
        if (!ofSubject) {
          ofSubject = { subject, keys: new Set() };
          sets.push(ofSubject);
        }
        ofSubject.keys.add(keyOf(cell.id));
      }
    }
    return sets;
  }
  contains(id: StandardCellId): boolean {
    // Finds the set of the subject first, then the key in it. A subject with no value cell in the
    // rectangle has no set, and the answer is `false`.
    const ofSubject = this.keysOfCellsContainedInSelectionSets.find(({ subject }) =>
      isSameSubject(subject, id.subject),
    );
    return ofSubject?.keys.has(keyOf(id)) ?? false;
  }
}
