/** The ways into the undo history: two buttons, the Edit menu, and a list in the sidebar. */
import { kMenuGroupPriorities } from 'app/support/menu-groups';
import {
  kCommonTxtMenuEdit,
  kCommonTxtMenuRedo,
  kCommonTxtMenuUndo,
  kCommonTxtMenuView,
} from 'libs/localisation/common-text-constants';
import { localise } from 'libs/localisation/localise';
import { defineService, ServiceBase } from 'libs/service-api';
import type { MenuItemTemplate, SidebarPanel, ToolbarTool } from 'libs/service-api/service-api-interfaces';
import {
  getUndoHistory,
  invokeAsyncUserAction,
  tempUndoHistoryIsActive,
  undoHistoryExists,
} from 'libs/undohistory/undo-history-access';
import type { AnyUserAction } from 'libs/undohistory/user-action';
import { type FullProject, queryFullProject } from 'libs/varn-project/project-interfaces';
import { makeSidebarTabItem } from 'libs/varn-sidebar/sidebar-tab-item';
import { getAppModalAccess } from 'libs/varn-state/app-modal-access';
import { tellThatNothingHappened } from 'libs/varn-state/light-notification-store';
import { HistoryControls } from './history-controls';
import { HistoryNavigation } from './history-navigation';
import { getWorkspaceProject } from './project-history';

/**
 * Shared by the panel and the menu item that leads to it, so that the two name the same thing.
 */
const kHistoryPanelTitle = 'History';

/** Who presses the key does not see why the button is disabled. */
async function stepOrTell(step: () => unknown, action: AnyUserAction | undefined): Promise<void> {
  // Read when the item is chosen, so a block that came or went since the menu was built is
  // respected. Without an action there is no reason, and the step is simply tried.
  const reason = action?.blockUndoRedo;
  if (!reason) return invokeAsyncUserAction(step);
  tellThatNothingHappened('history/NOTHING_CHANGED', localise('history.nothing', 'Nothing was changed'), reason);
}

/**
 * Buttons, menu and list do not always mean the same history: the buttons and the list take that
 * of the workspace project, the Edit menu the one that is active now.
 */
export class ServiceImpl extends ServiceBase {
  readonly sidebarPanels: SidebarPanel[] = [
    { id: 'History', title: kHistoryPanelTitle, component: HistoryNavigation, priority: 70 },
  ];
  readonly toolbarTools: ToolbarTool[] = [{ component: HistoryControls, order: 10 }];

  /**
   * The parameter serves the sidebar item alone; whether there is a menu at all depends on the
   * workspace project having a model and on an undo history being there.
   */
  getMenu(project?: FullProject): MenuItemTemplate[] {
    if (!getWorkspaceProject()?.projectModel || !undoHistoryExists()) return [];
    // That of a dialog, while one is open that has its own.
    const history = getUndoHistory();
    // These values are read once, so labels and enabled states are those of the moment. The menu
    // must be built again after a step to show the next one.
    const { undoDescription, redoDescription, canUndo, canRedo, isNextUndoBlocking, isNextRedoBlocking } = history;
    // Nobody would see what changes behind the list of projects.
    const isCovered = getAppModalAccess().active !== undefined && !tempUndoHistoryIsActive();
    // A blocked step leaves its item enabled, since a disabled one would ignore the shortcut and
    // stepOrTell could not give the reason. A modal without a history of its own disables both
    // items; one that has its own leaves them to the state of that history.
    return [
      {
        label: kCommonTxtMenuEdit,
        priority: kMenuGroupPriorities.kGroupEdit,
        submenu: [
          {
            id: 'undo',
            label: `${kCommonTxtMenuUndo} ${undoDescription}`,
            accelerator: 'CmdOrCtrl+Z',
            enabled: (canUndo || isNextUndoBlocking) && !isCovered,
            priority: 15,
            // The candidate must fit the step: it is the action whose block is looked up before
            // undo is called.
            click: () => stepOrTell(history.undo, history.nextUndoCandidate),
          },
          {
            id: 'redo',
            label: `${kCommonTxtMenuRedo} ${redoDescription}`,
            accelerator: 'CmdOrCtrl+Shift+Z',
            enabled: (canRedo || isNextRedoBlocking) && !isCovered,
            priority: 15,
            // Looks at the next action to be redone, not at the last one done, which may be
            // blocked independently.
            click: () => stepOrTell(history.redo, history.nextRedoCandidate),
          },
        ],
      },
      {
        label: kCommonTxtMenuView,
        priority: kMenuGroupPriorities.kGroupView,
        submenu: [
          makeSidebarTabItem(queryFullProject(project), kHistoryPanelTitle, {
            label: localise('history-service.view.history', 'Hist&ory'),
            accelerator: 'CmdOrCtrl+H',
          }),
        ],
      },
    ];
  }
}

// Importing the module is enough to register the service.
defineService(new ServiceImpl('History'));
