/*
 * Builds the entries of the time axis menu from the workspace project as it is at the call;
 * without a full project there are none. Three entries set the project's time display mode, and
 * the one in force is checked. A model with a mode of its own does not follow that choice. Once
 * access to the readout window has been set, an entry that toggles the window comes first.
 */
import { SysTimeMode } from 'engine/protocol/enums/time';
import { type ContextMenuItem, menuSeparator } from 'libs/components/context-menu/context-menu-item';
import { localise } from 'libs/localisation/localise';
import { queryFullProject } from 'libs/varn-project/project-interfaces';
import { getProjectManager } from 'libs/varn-projects/project-manager-access';
import { getTimeReadoutWindowAccess } from './time-readout-window';

/** The menu of the time axis, as things are at the moment. */
export function getContextMenuItems(): ContextMenuItem[] {
  const project = queryFullProject(getProjectManager()?.workspaceProject?.projectModel);
  if (!project) return [];
  const item = (label: string, checked: boolean | undefined, callback: () => void): ContextMenuItem => ({
    label,
    ariaLabel: label,
    enabled: true,
    checked,
    callback,
  });
  // The check mark is settled here, while the callback keeps this project for a later click.
  const mode = (label: string, timeMode: SysTimeMode) =>
    item(label, project.timeDisplayMode === timeMode, () => void project.uaSetTimeMode(timeMode));

  const items = [
    mode(localise('time-axis.menu.startofblock', 'Show time from start of block'), SysTimeMode.kFromStartOfBlock),
    mode(localise('time-axis.menu.startoffile', 'Show time from start of file'), SysTimeMode.kFromStartOfFile),
    mode(localise('time-axis.menu.timeofday', 'Show time of day'), SysTimeMode.kTimeOfDay),
  ];
  const findReadout = getTimeReadoutWindowAccess();
  if (!findReadout) return items;
  const readout = findReadout(project);
  // Reads isOpen again at the click, as the window may have opened or closed since the menu was
  // built.
  const toggle = () => {
    if (readout?.isOpen) readout.closeTimeReadoutWindow(false);
    else readout?.createTimeReadout();
  };
  const label = localise('time-axis.menu.timereadout', 'Time readout');
  return [item(label, readout?.isOpen, toggle), menuSeparator('time modes'), ...items];
}
