/** The sampling control window as projects have it, and what opens it: menus, and the menu of the lanes. */
import './quick-annotations-widget';
import './sampling-control-message';
import { kMenuGroupPriorities } from 'app/support/menu-groups';
import { is } from 'libs/factory/index';
import { kCommonTxtMenuCommands, kCommonTxtMenuView } from 'libs/localisation/common-text-constants';
import { localise } from 'libs/localisation/localise';
import { type ContextMenuEntry, IContextMenuProvider, IMenuProvider, type MenuItemTemplate } from 'libs/ui/index';
import { requireExists } from 'libs/utility/assert';
import { handleErrorAsync } from 'libs/varn-errors/handle-error';
import { HelpContent } from 'libs/varn-help/index';
import { getProject } from 'libs/varn-project/project-access';
import type { FullProject } from 'libs/varn-project/project-interfaces';
import { IProjectWindow } from 'libs/window-manager/project-windows';
import { getChartViewAccess } from 'services/chart/models/chart-view-access';
import {
  kSamplingControlDescription,
  kSamplingControlTypeId,
  samplingControlWindowId,
} from '../sampling-control-constants';
import { SamplingControlModel } from '../sampling-control-model';
import { getSamplingControlWindow } from './sampling-control-access';

/**
 * Built once, when the module loads, and shared by whatever shows the help of this window.
 */
const kSamplingControlButtonHelp = (
  <HelpContent
    title={localise('sampling-control.help.title', 'Sampling control')}
    content={[
      {
        icon: 'click',
        content: localise(
          'sampling-control.help.content',
          'Click to open or close a small window from which you start and stop sampling and add annotations meanwhile.',
        ),
      },
    ]}
  />
);

/** The project's model is made when the window is first opened. */
function getModel(): SamplingControlModel {
  // Throws when no project is open, so this must not be called before there is one.
  const project = requireExists(getProject(), 'The sampling control window belongs to a project') as FullProject;
  // The model is stored with the project under this id, so a later opening finds the one made
  // earlier instead of starting over. The order matters: it is created from the project first,
  // then added to it.
  const existing = project.getProjectModelById(kSamplingControlTypeId);
  if (existing) return existing;
  const model = SamplingControlModel.create(project);
  project.addProjectModel(kSamplingControlTypeId, model);
  return model;
}

/**
 * Describes the window to the window manager. The description names its content by module path,
 * not by import, so moving or renaming the panel's file means changing that string as well.
 */
@is(IProjectWindow)
export class SamplingControlWindow {
  readonly id = samplingControlWindowId;
  readonly help = kSamplingControlButtonHelp;

  /**
   * A getter, not a field: reading it creates the project's model if there is none yet, which must
   * not happen when this class is merely instantiated.
   */
  get windowInfo() {
    return {
      componentPath: 'modules/sampling/sampling-control/sampling-control-panel',
      model: getModel(),
      // Below the least width the quick annotations shrink no more.
      nativeWindowOptions: { minWidth: 232, minHeight: 120, width: 520, height: 700 },
    };
  }
}

/**
 * Wrapped in an async function so that an exception thrown at once and a rejected promise both
 * reach the error handler. Without a project argument the window of the open project is meant, and
 * if there is no such window nothing happens.
 */
const toggle = (project?: FullProject): void =>
  void handleErrorAsync(async () => getSamplingControlWindow(project)?.toggle());

/**
 * Offers the window under two menus, Commands and View. The entries are worked out on each read,
 * so the check mark follows whether the window is open at that time.
 */
@is(IMenuProvider)
export class SamplingControlMenu {
  static get menuItems(): MenuItemTemplate[] {
    const window = getSamplingControlWindow();
    // No window, as when no project is open, means no entries at all rather than disabled ones.
    if (!window) return [];
    // Shared by both entries, so that state, shortcut and action can't drift apart. The click
    // handler calls toggle without arguments on purpose: passing toggle itself would let an
    // argument from the menu be taken for a project.
    const item = { enabled: true, checked: window.isOpen, accelerator: 'CmdOrCtrl+Shift+C', click: () => toggle() };
    return [
      {
        label: kCommonTxtMenuCommands,
        priority: kMenuGroupPriorities.kGroupCommands,
        submenu: [
          {
            ...item,
            label: localise('sampling-control-service.annotation.menu.item', 'A&nnotation While Sampling...'),
          },
        ],
      },
      {
        label: kCommonTxtMenuView,
        priority: kMenuGroupPriorities.kGroupView,
        submenu: [
          {
            ...item,
            // Does the same as the item above, and so shows the same.
            otherAccelerator: item.accelerator,
            type: 'checkbox',
            label: localise('sampling-control-service.sampling.menu.item', '&Sampling Control'),
          },
        ],
      },
    ];
  }
}

const kShowRegions = localise('sampling-control-service.show.regions', 'Show R&egions');
const kHideRegions = localise('sampling-control-service.hide.regions', 'Hide R&egions');

/**
 * A single entry that switches the regions of the chart on or off. It is left out when there is no
 * chart view.
 */
@is(IMenuProvider)
export class ShowHideRegionsMenu {
  static get menuItems(): MenuItemTemplate[] {
    const chart = getChartViewAccess(getProject() as FullProject | undefined);
    if (!chart) return [];
    // Decides both the label and the effect. If the regions are shown, the entry reads "Hide
    // Regions" and a click sets showRegions to false; if not, it reads "Show Regions" and sets it
    // to true.
    const isShown = chart.getDisplayConfig('showRegions');
    return [
      {
        label: kCommonTxtMenuView,
        priority: kMenuGroupPriorities.kGroupView,
        submenu: [
          {
            type: 'normal',
            label: isShown ? kHideRegions : kShowRegions,
            enabled: true,
            accelerator: 'CmdOrCtrl+Shift+E',
            otherAccelerator: 'CmdOrCtrl+Shift+G',
            priority: 30,
            // Sets the opposite of the value read when the menu was built, so the click does what
            // the label said.
            click: () => void chart.uaSetDisplayConfig('showRegions', !isShown),
          },
        ],
      },
    ];
  }
}

/**
 * Adds an entry that opens or closes the window to context menus whose context leads to a project
 * with that window.
 */
@is(IContextMenuProvider)
export class SamplingControlContextMenu {
  static contextMenuItems(context: object): ContextMenuEntry[] {
    // The context is typed as a plain object and may have no project. Then the lookup falls back
    // to the open one.
    const { project } = context as { project?: FullProject };
    if (!getSamplingControlWindow(project)) return [];
    return [
      {
        label: kSamplingControlDescription,
        ariaLabel: kSamplingControlDescription,
        enabled: true,
        // Passes on the project from the context, so that the window toggled is the one whose
        // existence was checked above.
        callback: () => toggle(project),
      },
    ];
  }
}
