/**
 * What the table's views give its model: the component that draws it and the models of its properties panels. They stand above
 * the model, and hand this over as they load.
 */
import type { ComponentType } from 'react';
import type { RegionPreview } from './table/table-cells';
import type { TableProjectModel } from './table-project-model';

interface Disposable {
  dispose(): void;
}

/** Made whenever the table gets its project. */
export interface TablePropertiesModels {
  readonly cellProperties: Disposable;
  readonly channelProperties: Disposable & RegionPreview;
  readonly regionProperties: object;
  readonly rectangularSelectionProperties: object;
  readonly viewProperties: Disposable;
  readonly calculatedColumnProperties: Disposable;
}

export interface TableViewParts {
  createViewComponent(model: TableProjectModel): ComponentType;
  createProperties(model: TableProjectModel): TablePropertiesModels;
}

let parts: TableViewParts | undefined;

export function supplyTableViewParts(supplied: TableViewParts): void {
  parts = supplied;
}
/** Absent where the table is used without a window. */
export const getTableViewParts = (): TableViewParts | undefined => parts;
