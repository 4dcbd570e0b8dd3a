import { kMenuGroupPriorities } from 'app/support/menu-groups';
import type { Signal } from 'libs/chart-dataset/signal';
import type { ContextMenuItem } from 'libs/components/context-menu/context-menu-item';
import { kCommonTxtMenuView, kCommonTxtUnknownSignal } from 'libs/localisation/common-text-constants';
import { localise } from 'libs/localisation/localise';
import type { MenuItemTemplate } from 'libs/service-api/service-api-interfaces';
import type { ChannelView } from 'libs/varn-channels/channel-view';
import type { ProjectReadouts } from './project-readouts';

export const kSignalReadoutDescription = localise('project-readouts-service.signal', 'Show readout');

export const channelReadoutsDescription = ({ signals }: Pick<ChannelView, 'signals'>): string =>
  signals.length === 1 ? kSignalReadoutDescription : localise('project-readouts-service.channel', 'Show readouts');

const item = (label: string, callback: () => void): ContextMenuItem => ({
  label,
  ariaLabel: label,
  enabled: true,
  callback,
});

interface ReadoutMenuOptions {
  type?: string;
  channelUnderCursor?: ChannelView;
  signal?: Signal;
}

export function getReadoutServiceContextMenu(
  readouts: Pick<ProjectReadouts, 'createReadout'>,
  { type, channelUnderCursor: lane, signal }: ReadoutMenuOptions,
): ContextMenuItem[] {
  const open = ({ dataset, id }: Signal) => readouts.createReadout(dataset, id);
  if (type === 'channels' && lane && lane.signals.length > 0) {
    return [item(channelReadoutsDescription(lane), () => lane.signals.forEach(open))];
  }
  return type === 'signal' && signal ? [item(kSignalReadoutDescription, () => open(signal))] : [];
}

export function getReadoutsMenu(readouts: ProjectReadouts): MenuItemTemplate[] {
  const open = readouts.getOpenReadouts();
  const timeReadout = readouts.getTimeReadout();
  const enabled = readouts.areAnyOpen;
  const signals = open.flatMap(({ signal }) => signal ?? []);
  const submenu: MenuItemTemplate[] = [
    {
      label: localise('project-readouts-service.view.readouts.close', '&Close All Readouts'),
      priority: 1,
      type: 'normal',
      enabled,
      click: () => readouts.closeAllReadoutWindows(true),
    },
    { type: 'separator', priority: 2, enabled },
  ];
  if (timeReadout) {
    submenu.push({
      label: localise('project-readouts-service.view.timereadout', 'Time Readout'),
      type: 'checkbox',
      checked: timeReadout.isOpen,
      click: () => (timeReadout.isOpen ? timeReadout.closeTimeReadoutWindow(false) : timeReadout.createTimeReadout()),
    });
  }
  for (const { signal, signalName, focusWindow } of open) {
    const ownName = signal?.getUniqueDisplayName(signals) ?? kCommonTxtUnknownSignal;
    submenu.push({ label: readouts.areOfSeveralRecordings ? signalName : ownName, click: focusWindow });
  }
  return [
    {
      label: kCommonTxtMenuView,
      priority: kMenuGroupPriorities.kGroupView,
      submenu: [
        { type: 'separator', priority: 20 },
        { label: localise('project-readouts-service.view.readouts', '&Readouts'), priority: 21, submenu },
      ],
    },
  ];
}
