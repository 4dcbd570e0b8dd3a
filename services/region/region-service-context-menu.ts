/*
 * Turns the options of a context menu into at most two entries: one removes the region under the
 * pointer, the other comes from `regionMenu` and is for the selection. Options of another kind, or
 * without a dataset, give an empty list.
 */
import type { ContextMenuItem } from 'libs/components/context-menu/context-menu-item';
import { isChannelsContextMenuOptions } from 'libs/varn-channels/channels-menu';
import { getDatasetRegions } from 'libs/varn-regions/dataset-regions-access';
import type { ReadonlyRegion } from 'libs/varn-regions/readonly-region';
import { regionMenu } from 'services/chart/pane/components/selection/region-type-menu';

/** For the region and for the selection on which the menu of the lanes was opened. */
export function getRegionServiceContextMenu(options: object): ContextMenuItem[] {
  if (!isChannelsContextMenuOptions(options) || !options.channels?.dataset) return [];
  const { channels, regionUnderCursor, selectionUnderCursor: selection } = options;
  const items: ContextMenuItem[] = [];
  // A region that has no editable form gets no entry for removal.
  const region = (regionUnderCursor as ReadonlyRegion | undefined)?.editable;
  if (region) {
    items.push({
      label: 'Remove region',
      ariaLabel: 'Remove the selected region',
      enabled: true,
      callback: () => void getDatasetRegions(channels.dataset).uaDeleteRegion(region),
    });
  }
  // A selection whose ends are equal, such as 300 to 300, has no width to make a region of.
  const create =
    selection && !selection.leftTickPos.isEqualTo(selection.rightTickPos) ? regionMenu(channels) : undefined;
  return create ? [...items, create] : items;
}
