/** Offers what the engine can write for other programs. */
import { kExportMenuPriorities, kFileMenuPriorities, kMenuGroupPriorities } from 'app/support/menu-groups';
import { kCommonTxtMenuFile, kCommonTxtMenuFileExport } from 'libs/localisation/common-text-constants';
import { localise } from 'libs/localisation/localise';
import { defineService, ServiceBase } from 'libs/service-api/service-api';
import type { MenuItemTemplate } from 'libs/service-api/service-api-interfaces';
import { type FullProject, queryFullProject } from 'libs/varn-project/project-interfaces';
import { computed } from 'mobx';
import { getChartViewAccess } from 'services/chart/models/chart-view-access';
import { showExportAllRegionsDialog, showExportSelectionDialog } from 'services/files/export-dialogs';
import { AllRegionExporters, getAllRegions, SelectionExporters } from './engine-exporters';
import { getEngineExporters, getHDF5Exporter } from './engine-formats';

/**
 * The exporters are made once, when the service is constructed, and the menu asks for the formats
 * anew each time. The order of the fields matters: `fileExporters` is put together from the two
 * before it.
 */
export class ServiceImpl extends ServiceBase {
  readonly recordingExporters = getEngineExporters().map(exporter => new SelectionExporters(exporter));
  /**
   * A missing exporter becomes an empty list that `flat` removes, so this holds one exporter or
   * none and never `undefined`.
   */
  readonly projectExporters = [getHDF5Exporter() ?? []].flat().map(exporter => new AllRegionExporters(exporter));
  readonly fileExporters = [...this.recordingExporters, ...this.projectExporters];

  getMenu(openProject?: FullProject): MenuItemTemplate[] {
    const project = queryFullProject(openProject);
    const exporters = getEngineExporters();
    // Without a full project or any format there is no export menu at all, rather than one with
    // disabled items.
    if (!project || exporters.length === 0) return [];
    // Menus are built again with what they read, which must not be each step of a drag.
    const hasSelection = computed(() => {
      const selection = getChartViewAccess(project)?.chartView?.main.shownSelection;
      // A selection of a single point has no extent to export, so it leaves the item disabled.
      return selection !== undefined && !selection.isSinglePoint;
    }).get();
    // Puts HDF5 first: if only `b` is HDF5 the result is 1 and `b` moves ahead. The other formats
    // compare as 0 and keep the engine's order, as the sort is stable. It must come before the
    // filters are made, which take over this order.
    exporters.sort((a, b) => Number(b.ext === 'HDF5') - Number(a.ext === 'HDF5'));
    const filters = exporters.map(({ ext, extDescription }) => ({ name: extDescription, extensions: [ext] }));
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
                label: localise('export-service.export-selection', 'Export Selection...'),
                priority: kExportMenuPriorities.kExportSelection,
                enabled: hasSelection,
                click: () => void showExportSelectionDialog(project, filters),
              },
              {
                label: localise('export-service.export-all-regions', 'Export All Regions...'),
                priority: kExportMenuPriorities.kExportAllRegions,
                enabled: getAllRegions(project).length > 0,
                click: () => void showExportAllRegionsDialog(project, filters),
              },
            ],
          },
        ],
      },
    ];
  }
}

// Importing this module is what registers the service, and it already asks the engine for its
// formats then.
defineService(new ServiceImpl('Zorbel Exporters Service'));
