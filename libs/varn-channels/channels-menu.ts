/** The context menu of the lanes area. What it offers follows from what lay under the pointer. */
import {
  assembleMenu,
  type ContextMenuItem,
  isContextMenu,
  menuSeparator,
} from 'libs/components/context-menu/context-menu-item';
import { all } from 'libs/factory/index';
import { localise } from 'libs/localisation/localise';
import { IContextMenuProvider } from 'libs/ui/index';
import { allServiceContextMenus } from 'libs/varn-context-menus/all-service-context-menus';
import type { Constructor } from 'libs/varn-mixins/constructor';
import { kChannelLimitMax } from './channels-constants';
import type { ChannelsMenuContext } from './channels-interfaces';

export const kMaximizeChannelHeightText = localise('channels.maximize-channel-height', 'Maximize channel height');
export const kRestoreChannelHeightsText = localise('channels.restore-channel-heights', 'Restore channel heights');

/**
 * What a caller passes is spread last and so wins over the defaults, as the aria label of
 * Autoscale and the `enabled` of the add and remove rows do.
 */
const row = (label: string, callback: () => void, more: Partial<ContextMenuItem> = {}): ContextMenuItem => ({
  label,
  ariaLabel: label,
  enabled: true,
  callback,
  ...more,
});

/**
 * The one builder here that does not ask for `include`, so its row is all that a preview context
 * can get.
 */
export function makeChannelDisplayMenuItems({ channelUnderCursor: lane }: ChannelsMenuContext): ContextMenuItem[] {
  if (!lane || lane.empty) return [];
  return [row('Autoscale', () => lane.uaAutoScale(), { ariaLabel: 'Autoscale channel' })];
}

export function makeResizeChannelHeightsMenuItems(context: ChannelsMenuContext): ContextMenuItem[] {
  const { include, channels: lanes, channelUnderCursor: lane } = context;
  if (include !== 'all' || !lane) return [];
  const layout = lanes.layoutInteractivity;
  return [
    row('Reset channel heights', () => layout.uaResetChannelHeights()),
    row('Maximize channel height', () => layout.uaToggleMaximumHeightForChannel(lane), {
      checked: layout.channelAtMaximumHeight === lane,
    }),
  ];
}

export function makeAddRemoveChannelMenuItems(context: ChannelsMenuContext): ContextMenuItem[] {
  const { include, channels: lanes, channelUnderCursor: lane } = context;
  if (include !== 'all') return [];
  const { items, descriptorsRef } = lanes.collection;
  // Counted in the whole collection, even when the view shows only some of its lanes. This is the
  // place that the callbacks hand to descriptorsRef.
  const index = lane ? items.indexOf(lane) : -1;
  const isAnyMaximised = lanes.layoutInteractivity.channelAtMaximumHeight !== undefined;
  // Nothing is added at the limit, while a lane is maximised, or where the view would not show the
  // new lane. Without a view only the first two count.
  const canAdd = items.length < kChannelLimitMax && !isAnyMaximised && (lanes.view?.showsAddedLanes ?? true);
  // The last lane of the collection stays. Lanes that the view leaves out count as well, so the
  // only one shown may still go.
  const canRemove = lane !== undefined && items.length > 1 && !isAnyMaximised;
  // The place is fixed when the row is made. For the lane at index 2, above adds at 2, which moves
  // that lane down, and below adds at 3.
  const addAt = (place: number) => () => {
    if (lane) descriptorsRef.uaAdd(place);
  };
  const remove = () => {
    if (lane?.descriptor) descriptorsRef.uaRemoveAt(lane.descriptor, index);
  };
  return [
    row('Add channel above', addAt(index), { enabled: canAdd }),
    row('Add channel below', addAt(index + 1), { enabled: canAdd }),
    row('Remove channel', remove, { enabled: canRemove }),
  ];
}

export const makeServicesItems = (context: ChannelsMenuContext): ContextMenuItem[] =>
  context.include === 'all' ? joinLists(allServiceContextMenus(context)) : [];

export const makeFactoryItems = (context: ChannelsMenuContext): ContextMenuItem[] =>
  context.include === 'all'
    ? joinLists(all(IContextMenuProvider).map(provider => provider.contextMenuItems(context)))
    : [];

/**
 * Empty lists are dropped first, so no separator is put at the start, at the end or beside
 * another. Lists of 2, 0 and 3 rows give 2 rows, a separator made from '3' and 3 rows, 6 items in
 * all.
 */
function joinLists(lists: readonly (readonly ContextMenuItem[])[]): ContextMenuItem[] {
  const [first = [], ...others] = lists.filter(({ length }) => length > 0);
  return [...first, ...others.flatMap(rows => [menuSeparator(String(rows.length)), ...rows])];
}

export const makeChannelItems = ({ include, channelUnderCursor }: ChannelsMenuContext): readonly ContextMenuItem[] =>
  include === 'all' && isContextMenu(channelUnderCursor) ? channelUnderCursor.items : [];

/**
 * The order of the builders is the order of their groups in the menu.
 */
const assemble = assembleMenu<ChannelsMenuContext>(
  makeChannelDisplayMenuItems,
  makeResizeChannelHeightsMenuItems,
  makeAddRemoveChannelMenuItems,
  makeServicesItems,
  makeFactoryItems,
  makeChannelItems,
);

/**
 * Without a context the answer is undefined and not an empty list. A menu that was never opened
 * gives the same.
 */
export const channelsItemsForContext = (context?: ChannelsMenuContext): ContextMenuItem[] | undefined =>
  context && assemble(context);

/** Its rows are made anew at each read, for the context with which it was opened last. */
export class ChannelsMenu {
  private context: ChannelsMenuContext | undefined;

  open(context: ChannelsMenuContext): void {
    this.context = context;
  }
  get items(): ContextMenuItem[] | undefined {
    return channelsItemsForContext(this.context);
  }
}

export const withChannelsMenu =
  () =>
  <Base extends Constructor>(BaseClass: Base) =>
    class WithChannelsMenu extends BaseClass {
      readonly menu = new ChannelsMenu();
    };

/**
 * A lane may pass isContextMenu too, as makeChannelItems expects, so an `open` method is asked for
 * as well.
 */
export const isChannelsContextMenu = (menu: unknown): menu is ChannelsMenu =>
  isContextMenu(menu) && typeof (menu as Partial<ChannelsMenu>).open === 'function';

export const hasChannelsContextMenu = (channels: object): channels is { readonly menu: ChannelsMenu } =>
  isChannelsContextMenu((channels as { menu?: unknown }).menu);

/** For services, which are asked about all kinds of menus. */
export const isChannelsContextMenuOptions = (options: object): options is ChannelsMenuContext =>
  (options as Partial<ChannelsMenuContext>).type === 'channels';
