/** What the kit's lists show. The owner builds and keeps these records; the lists only read them and report clicks. */
import type { RGB } from 'libs/color/utility';

export interface ListItem {
  id: string;
  name: string;
  selected: boolean;
  /** The others are for flat lists only. */
  subtitle?: string;
  /** The owner's current entry; it is outlined. */
  active?: boolean;
  /** Of a signal. */
  swatchColor?: RGB;
  disabled?: boolean;
  assignedElsewhere?: boolean;
}

export interface ListDisplayOptions {
  /** "checklist" has tick boxes; "basic-with-select" fills the chosen entry. */
  type: 'basic' | 'checklist' | 'basic-with-select';
  /** Pixels. */
  maxHeight?: number;
  minHeight?: number;
  /** An entry's hover text is its name. */
  showTooltip?: boolean;
}

/** A list without options is one, too. */
export const isChecklist = (options?: ListDisplayOptions): boolean => !options || options.type === 'checklist';

export interface FlatListModel {
  items: readonly ListItem[];
  options?: ListDisplayOptions;
  onItemClicked(item: ListItem): void;
}

export interface MultiColumnListModel {
  /** Titles are distinct. */
  columns: readonly { title: string; list: FlatListModel }[];
}

export interface ListItemGroup {
  name: string;
  subtitle?: string;
  /** The owner's current group. */
  active?: boolean;
  items: readonly ListItem[];
}

export interface GroupedListModel {
  groups: readonly ListItemGroup[];
  /** By the group's index; expanded when missing. */
  collapsed: ReadonlyMap<number, boolean>;
  options?: ListDisplayOptions;
  onItemClicked?(item: ListItem, group: ListItemGroup): void;
  onGroupClicked(index: number): void;
}
