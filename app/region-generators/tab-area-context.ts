import type { HierarchicalPanelAreaModel } from 'libs/varn-properties/models/panel-area-model';
import { createContext } from 'react';

interface TabArea {
  readonly tabs: HierarchicalPanelAreaModel;
  /** The editor, on a generator of the list or a new one. */
  open(index?: number): void;
}

/** For what stands in the tabs of the region generator view. */
export const TabAreaContext = createContext<TabArea | undefined>(undefined);
