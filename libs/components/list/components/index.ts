export { FlatList } from './flat-list';
export { List } from './list';
export { ListItemTick } from './list-item-tick';
export { MultiColumnDropdownList, MultiColumnDropdownSelector } from './multi-column-dropdown';
export { MultiColumnList } from './multi-column-list';
