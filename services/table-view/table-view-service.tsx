/** Puts the table into the program: the view of the values of all regions, its properties, and its commands. */
import { kExportMenuPriorities, kFileMenuPriorities, kMenuGroupPriorities } from 'app/support/menu-groups';
import { showLater } from 'libs/components/show-later';
import {
  kCommonTxtMenuFile,
  kCommonTxtMenuFileExport,
  kCommonTxtMenuView,
  kTableViewTitle,
} from 'libs/localisation/common-text-constants';
import { localise } from 'libs/localisation/localise';
import { defineService, ServiceBase } from 'libs/service-api/service-api';
import type { MenuItemTemplate } from 'libs/service-api/service-api-interfaces';
import { getProject } from 'libs/varn-project/project-access';
import type { FullProject } from 'libs/varn-project/project-interfaces';
import { getUIStore } from 'libs/varn-state/ui-store-access';
import { ToggleViewToolbarButton } from 'libs/varn-views/components/toggle-view-toolbar-button';
import { computed } from 'mobx';
import { showExportTableDataToFileDialog } from './export-table-dialog';
import { canExportTableData } from './table-data-export/export-table-data';
import { kTableExports, kTableExportText } from './table-data-export/table-exports';
import { createTableProperties, kTablePanels } from './table-panels';
import { TableProjectModel } from './table-project-model';
import { getTableViewAccess } from './table-view-access';
import { copySelectionToClipboard } from './table-view-copy-utils';
import { kTableViewId } from './table-view-interfaces';
import { supplyTableViewParts } from './table-view-parts';

/**
 * The dynamic import keeps the view's module out of the static imports of this one.
 */
const TableView = showLater(async () => (await import('./components/table-view')).TableView);

// Runs while this module loads and ahead of defineService at the end, so the parts are in place
// before the service can make a model.
supplyTableViewParts({
  // Each call returns a new component type bound to its model. React mounts a new type from
  // scratch, so the result has to be kept, not made again on every render.
  createViewComponent: model => () => <TableView model={model} />,
  createProperties: createTableProperties,
});

const ToggleTableViewButton = ({ project }: { project?: FullProject }) => (
  <ToggleViewToolbarButton
    project={project}
    getProjectModel={getTableViewAccess}
    viewName={kTableViewTitle.toLowerCase()}
    iconClass="vki-tableview"
  />
);

/**
 * Copying in a text field, or of text that is marked, goes on as everywhere. Otherwise the browser names as the target whatever
 * was clicked last.
 */
export function onDocumentCopy(event: Pick<ClipboardEvent, 'target' | 'preventDefault'>): void {
  const project = getProject();
  // An event target need not be an element, and `closest` exists on elements only. It also finds a
  // field further up, as when the target is a paragraph inside an editable area.
  const isInField = event.target instanceof Element && event.target.closest('input, textarea, [contenteditable]');
  // `isCollapsed` is false when a stretch of text is marked. A mere caret, or no selection object
  // at all, lets the table's copy go ahead.
  if (!project || isInField || getSelection()?.isCollapsed === false) return;
  // Has to happen before the asynchronous copy starts: the browser's own copy can be held back
  // only while the event is being dispatched.
  event.preventDefault();
  // Not awaited, as copySelectionToClipboard passes its errors to handleErrorAsync itself.
  void copySelectionToClipboard(project);
}

/**
 * The model, the copy handler and the service all go by kTableViewId, and getTableViewAccess finds
 * the model by the same id. The factory makes a new model on each call.
 */
export class ServiceImpl extends ServiceBase {
  readonly models = [{ id: kTableViewId, modelFactory: () => new TableProjectModel() }];
  readonly propertiesPanels = kTablePanels;
  readonly toolbarTools = [{ component: ToggleTableViewButton, order: 102 }];

  /** Followed by the menu. */
  @computed get canExportTableData(): boolean {
    return canExportTableData(getProject());
  }

  getMenu(project?: FullProject): MenuItemTemplate[] {
    const table = getTableViewAccess(project);
    // Covers a call without a project too, and lets the entries below rely on the model.
    if (!table) return [];
    return [
      {
        label: kCommonTxtMenuFile,
        priority: kMenuGroupPriorities.kGroupFile,
        submenu: [
          {
            label: kCommonTxtMenuFileExport,
            priority: kFileMenuPriorities.kExport,
            submenu: [
              {
                label: localise('table-view-service.menu.export', '&Table'),
                priority: kExportMenuPriorities.kExportTable,
                enabled: this.canExportTableData,
                submenu: kTableExports.map(structure => ({
                  label: kTableExportText[structure].short,
                  enabled: this.canExportTableData,
                  // The project and the kind of export are those for which the menu was built.
                  click: () => showExportTableDataToFileDialog(project, structure),
                })),
              },
            ],
          },
        ],
      },
      {
        label: kCommonTxtMenuView,
        priority: kMenuGroupPriorities.kGroupView,
        submenu: [
          {
            label: localise('table-view-service.menu.view', '&${0}', kTableViewTitle),
            type: 'checkbox',
            checked: table.viewVisible,
            priority: 10,
            enabled: table.canToggleViewVisible,
            // Visibility is read at the moment of the click, not when the menu was built, so the
            // click reverses the present state even if the check mark is older.
            click: () => table.uaSetViewVisible(!table.viewVisible),
          },
        ],
      },
    ];
  }

  init(): void {
    // Where there is no UI store, or it takes no copy handlers, nothing is registered and the
    // service starts all the same.
    getUIStore()?.registerCopyHandler?.(kTableViewId, onDocumentCopy);
  }
  uninit(): void {
    // The id must be the one used in init, since the handler itself is not passed here.
    getUIStore()?.deregisterCopyHandler?.(kTableViewId);
  }
}

defineService(new ServiceImpl(kTableViewId));
