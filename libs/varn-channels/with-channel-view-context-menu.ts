/*
 * Builds the context menu of a lane, with a submenu for each signal followed by entries for the
 * whole channel. The menu is put together at each read of items, from the signals and data the
 * lane has then. Its entries act later: on a click they look up the lane's channel and open popups
 * in the store, or point the signals panel at the lane. Entries from services are merged into each
 * signal's submenu.
 */
import type { Signal } from 'libs/chart-dataset/signal';
import { appendItemsToMenu, type ContextMenuItem, menuSeparator } from 'libs/components/context-menu/context-menu-item';
import { localise } from 'libs/localisation/localise';
import { allServiceContextMenus } from 'libs/varn-context-menus/all-service-context-menus';
import type { Constructor } from 'libs/varn-mixins/constructor';
import { getProject } from 'libs/varn-project/project-access';
import { getUIStore } from 'libs/varn-state/ui-store-access';
import type { OwnsPopup } from 'libs/varn-state/ui-store-mixins';
import { ownsPopup } from 'libs/varn-state/varn-state-interfaces';
import type { ChannelViewBase } from './channel-view-base';

type Lane = Pick<ChannelViewBase, 'signals' | 'descriptor' | 'dataset' | 'blocksView' | 'channelsRef'> & object;

/** Gives a lane a context menu: one submenu for each signal, and what concerns the channel. */
export function withChannelViewContextMenu(getStore: () => object | undefined = getUIStore) {
  return <Base extends Constructor<ChannelViewBase>>(BaseClass: Base) =>
    class WithChannelViewContextMenu extends BaseClass {
      get items(): readonly ContextMenuItem[] {
        // The store is asked at each read and not when the class is made. Without one that can own
        // popups the menu is empty, since nearly all entries would have nothing to open.
        const popups = ownsPopup(getStore());
        if (!popups) return [];
        const { signals } = this;
        const items: ContextMenuItem[] = signals.map(signal => signalItem(popups, this, signal));
        // The separator needs something above it. A channel without signals gets just the entry
        // for its properties.
        if (signals.length > 0) {
          items.push(menuSeparator('channel properties separator'));
          if (this.blocksView.hasData) items.push(signalPanelContextMenuItem(this));
        }
        return [...items, editSignalsContextMenuItem(popups, this)];
      }
    };
}

export const editSignalsContextMenuItem = (popups: OwnsPopup, lane: Lane): ContextMenuItem => ({
  label: 'Channel properties...',
  ariaLabel: 'Edit channel properties',
  enabled: true,
  callback: () => {
    // Read on the click and not when the menu is built; a lane that has no channel by then opens
    // nothing.
    const { descriptor: channel } = lane;
    if (channel) popups.setActivePopup({ type: 'signals', channel, dismissibleByOverlay: true });
  },
});

export function signalPanelContextMenuItem(lane: Lane): ContextMenuItem {
  const text = localise('channel-view-mixins.show-signal-info', 'Show signal information');
  return {
    label: `${text}...`,
    ariaLabel: text,
    enabled: true,
    callback: () => {
      const { channelsRef } = lane;
      // The position is worked out on the click, as lanes may have been added or moved while the
      // menu was open.
      channelsRef.setSignalsPanelChannelIndex(channelsRef.lanes.findIndex(other => Object.is(other, lane)));
    },
  };
}

function signalItem(popups: OwnsPopup, lane: Lane, signal: Signal): ContextMenuItem {
  // The name is asked for with all signals of the lane at hand, so that it can tell this one from
  // its neighbours.
  const name = signal.getUniqueDisplayName(lane.signals);
  return {
    label: name,
    ariaLabel: `Edit ${name}`,
    enabled: true,
    expandChildren: true,
    childrenItems: signalItems(popups, lane, signal),
  };
}

function signalItems(popups: OwnsPopup, lane: Lane, signal: Signal): ContextMenuItem[] {
  /** The properties of the signal, with a page of them on top. */
  const open = (page?: string) => () => {
    const { descriptor: channel } = lane;
    if (!channel) return;
    // The order counts: for 'units' the signal's properties are pushed first and the units page
    // after them, so the page lies on top. Only the properties can be dismissed by the overlay.
    popups.pushActivePopup({ type: 'signal', signal, channel, dismissibleByOverlay: true });
    if (page) popups.pushActivePopup({ type: page, signal, channel, dismissibleByOverlay: false });
  };
  const item = (label: string, ariaLabel: string, page?: string): ContextMenuItem => ({
    label,
    ariaLabel,
    enabled: true,
    callback: open(page),
  });

  const items: ContextMenuItem[] = [];
  const canBeSampled = signal.streamSettings?.isValid ?? false;
  // A calculated signal gets its calculation to edit, and neither units nor sampling. Another one
  // gets units if it has data or valid stream settings, and sampling only with the latter. A
  // recorded signal with data but no stream settings thus shows units alone, and one with neither
  // goes straight to 'Add calculation...'.
  if (signal.isCalculated) items.push(item('Edit calculation...', 'Edit signal calculation', 'edit calculation'));
  else if (canBeSampled || lane.dataset.channelHasData(signal.id)) {
    items.push(item('Units conversion...', 'Edit signal units', 'units'));
    if (canBeSampled) items.push(item('Sampling...', 'Configure input sampling', 'sampling'));
  }
  items.push(item('Add calculation...', 'Add signal calculation', 'add calculation'));

  const ofServices = allServiceContextMenus({ project: getProject(), signal, type: 'signal' });
  // The rows of each service are appended in turn to the signal's own, so the properties stay
  // last, below the separator.
  return [
    ...ofServices.reduce((menu, rows) => appendItemsToMenu(menu, rows, true), items),
    menuSeparator(signal.displayName),
    item('Signal Properties...', 'Edit signal properties'),
  ];
}
