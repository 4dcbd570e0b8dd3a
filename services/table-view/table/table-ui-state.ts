import type { Deserialize } from 'libs/persistence/load';
import type { Serialize } from 'libs/persistence/save';
import { action, observable, observableRef } from 'mobx';
import { z } from 'zod';
import type { TableCalculatedColumn } from './calculated-column';
import type { RegionTypeInfo } from './table-channel';
import type { CalculationDescriptor, TableChannelDescriptor } from './table-descriptors';
import { type TableOfSelection, TableSelection } from './table-selection';

/** Stored numbers: never change one. */
export enum TableUIStateVersions {
  First = 1,
  RemoveObjectOrRef = 2,
}

const TableUIStateSchema = z.object({ selection: z.unknown() });

interface Hovered {
  regionType?: RegionTypeInfo | undefined;
  channel?: TableChannelDescriptor | undefined;
  calculatedColumn?: TableCalculatedColumn | undefined;
  calculation?: CalculationDescriptor | undefined;
}

/** What the user does with the table at the moment. The pointer is over one thing at a time, which stays while a menu is open. */
export class TableUIState {
  selection: TableSelection;
  @observableRef private accessor hovered: Hovered = {};
  @observable accessor contextMenuOpen = false;

  constructor(dataAccess?: TableOfSelection) {
    this.selection = new TableSelection(dataAccess);
  }
  static read(record: unknown, deserialize: Deserialize): TableUIState {
    const state = new TableUIState();
    state.selection = TableSelection.read(TableUIStateSchema.parse(record).selection, deserialize);
    return state;
  }
  write(serialize: Serialize): object {
    return { selection: this.selection.write(serialize), version: TableUIStateVersions.RemoveObjectOrRef };
  }
  setDependencies(dataAccess: TableOfSelection): void {
    this.selection.setDependencies(dataAccess);
  }

  get hoveredRegionType(): RegionTypeInfo | undefined {
    return this.hovered.regionType;
  }
  get hoveredChannel(): TableChannelDescriptor | undefined {
    return this.hovered.channel;
  }
  get hoveredCalculatedColumn(): TableCalculatedColumn | undefined {
    return this.hovered.calculatedColumn;
  }
  get hoveredCalculation(): CalculationDescriptor | undefined {
    return this.hovered.calculation;
  }
  setHoveredRegionType(regionType: RegionTypeInfo | undefined): void {
    this.setHovered({ regionType });
  }
  setHoveredChannel(channel: TableChannelDescriptor | undefined): void {
    this.setHovered({ channel });
  }
  setHoveredCalculatedColumn(calculatedColumn: TableCalculatedColumn | undefined): void {
    this.setHovered({ calculatedColumn });
  }
  setHoveredCalculation(calculation: CalculationDescriptor | undefined): void {
    this.setHovered({ calculation });
  }
  @action private setHovered(hovered: Hovered): void {
    if (!this.contextMenuOpen) this.hovered = hovered;
  }
  @action setContextMenuOpen(isOpen: boolean): void {
    if (this.contextMenuOpen && !isOpen) this.hovered = {};
    this.contextMenuOpen = isOpen;
  }
}
