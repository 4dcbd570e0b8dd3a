/** The context menu of the column headers. */
import type { ContextMenuItem } from 'libs/components/context-menu/context-menu-item';
import { localise } from 'libs/localisation/localise';
import type { TableDataAccess } from './table-data-access';

const item = (label: string, callback: () => unknown, checked?: boolean): ContextMenuItem => ({
  label,
  ariaLabel: label,
  enabled: true,
  checked,
  callback: () => void callback(),
});

/** Acts on what the pointer was over when the menu was opened. */
export function makeColumnMenu(dataAccess: TableDataAccess | undefined): ContextMenuItem[] {
  if (!dataAccess) return [];
  const { uiState, calcDescriptors, regionTypeOptions } = dataAccess;
  const { hoveredCalculatedColumn: column, hoveredCalculation: calculation, hoveredChannel } = uiState;
  if (column) {
    const remove = localise('table-column-menu.remove-column', 'Remove column');
    return [item(remove, () => dataAccess.uaRemoveCalculatedColumn(column))];
  }
  const channel = calculation?.channel ?? hoveredChannel;
  const regionType = channel?.regionType ?? uiState.hoveredRegionType?.regionType;
  const info = dataAccess.regionTypeInfos.find(other => other.regionType === regionType);
  if (!info) return [];
  const items: ContextMenuItem[] = [];
  if (calculation) {
    const { title, unit } = calculation.channel;
    const shown = calcDescriptors.getArray(info.regionType, title, unit);
    const descriptor = shown[calculation.calculationIndex];
    // A signal keeps one calculation.
    if (descriptor && shown.length > 1) {
      const remove = localise('table-column-menu.remove-calculation', 'Remove ${0}', descriptor.displayName);
      items.push(item(remove, () => calcDescriptors.uaRemove(info.regionType, title, unit, descriptor.className)));
    }
  }
  if (channel) {
    const hide = localise('table-column-menu.hide-signal', 'Hide ${0}', channel.title);
    items.push(item(hide, () => regionTypeOptions.uaSetVisible(info.regionType, channel.title, false)));
  }
  const hideType = localise('table-column-menu.hide-region-type', 'Hide ${0}', info.regionType);
  items.push(item(hideType, () => dataAccess.uaSetEnabledRegion(info.regionType, false)));
  const titles = [...new Set(info.allChannelsList.map(({ title }) => title))];
  const signals = localise('table-column-menu.signals', 'Signals');
  items.push({
    label: signals,
    ariaLabel: signals,
    enabled: true,
    expandChildren: true,
    childrenItems: titles.map(title => {
      const isHidden = regionTypeOptions.isChannelHidden(info.regionType, title);
      return item(title, () => regionTypeOptions.uaSetVisible(info.regionType, title, isHidden), !isHidden);
    }),
  });
  return items;
}
