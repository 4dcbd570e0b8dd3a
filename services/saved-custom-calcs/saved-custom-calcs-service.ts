/** Saved calculations: each project has a library of them, and files bring further ones. */
import { kFileMenuPriorities, kImportMenuPriorities, kMenuGroupPriorities } from 'app/support/menu-groups';
import { kCommonTxtMenuFile, kCommonTxtMenuFileImport } from 'libs/localisation/common-text-constants';
import { localise } from 'libs/localisation/localise';
import { isExtensible } from 'libs/service-api/api-base';
import { defineService, ServiceBase } from 'libs/service-api/service-api';
import type { MenuItemTemplate } from 'libs/service-api/service-api-interfaces';
import { isCalcExportPath } from 'libs/services-interfaces/files-interfaces';
import { setSavedCalculationsLookup } from 'libs/signal-calculation-definition/used-saved-calculations';
import { getProject } from 'libs/varn-project/project-access';
import type { FullProject } from 'libs/varn-project/project-interfaces';
import { getAppModalAccess } from 'libs/varn-state/app-modal-access';
import type { Path } from 'shell/host/host';
import { getShell } from 'shell/page/current-shell';
import {
  getSavedCustomCalcsProjectModel,
  kCalculationFileFilters,
  kSavedCustomCalcsProjectModel,
  kSavedCustomCalcsService,
} from './saved-custom-calcs-interfaces';
import { kImportNotifications } from './saved-custom-calcs-notifications';
import { SavedCustomCalcsProjectModel } from './saved-custom-calcs-project-model';

/**
 * Takes the first chosen path and ignores others; an empty list of paths ends it quietly. The
 * import is started but not awaited, so this promise can resolve before the calculations are in
 * the project.
 */
export async function showImportCalculationDialog(project: FullProject): Promise<void> {
  const { filePaths } = await getShell().dialogs.openFile({ filters: kCalculationFileFilters });
  const [filePath] = filePaths;
  if (filePath !== undefined) getSavedCustomCalcsProjectModel(project).readAndImport(filePath);
}

/**
 * For the API calls, which get no project from their caller. They throw where there is none, so
 * that a script learns that nothing was done.
 */
function requireProject(): FullProject {
  const project = getProject();
  if (!project) throw new Error('No current project');
  return project;
}

interface HasExportPopup {
  readonly exportCalcPopup?: { exportToFilePath(filePath: Path): void };
}

/** Writes the calculation that is being built. */
function exportCalculation(filePath: Path): void {
  // Called for its error alone: without a project the export stops here, before the open modal is
  // looked at.
  requireProject();
  const model = getAppModalAccess().active?.activeModel;
  // Looks at the first extension of the modal's model and at no other. A missing modal, a model
  // that takes no extensions and an empty list all leave `builder` undefined, which ends in the
  // error below.
  const [builder] = isExtensible(model) ? (model.extensions as readonly HasExportPopup[]) : [];
  if (!builder?.exportCalcPopup) throw new Error('No current calculation builder open');
  builder.exportCalcPopup.exportToFilePath(filePath);
}

export class ServiceImpl extends ServiceBase {
  readonly models = [{ id: kSavedCustomCalcsProjectModel, modelFactory: () => new SavedCustomCalcsProjectModel() }];
  readonly lightNotifications = kImportNotifications;
  readonly apis = [
    { name: 'calculationExport', api: { export: exportCalculation } },
    {
      name: 'calculationImport',
      api: {
        import: (filePath: Path) => getSavedCustomCalcsProjectModel(requireProject()).readAndImport(filePath),
      },
    },
  ];

  getMenu(project?: FullProject): MenuItemTemplate[] {
    return [
      {
        label: kCommonTxtMenuFile,
        priority: kMenuGroupPriorities.kGroupFile,
        submenu: [
          {
            label: kCommonTxtMenuFileImport,
            priority: kFileMenuPriorities.kImport,
            submenu: [
              {
                label: localise('saved-custom-calcs-service.import.calc', 'Import &Calculation...'),
                priority: kImportMenuPriorities.kImportCalculation,
                enabled: project !== undefined,
                // `enabled` only greys the item out. The check here also narrows the type, as
                // `project` may be undefined.
                click: () => project && showImportCalculationDialog(project),
              },
            ],
          },
        ],
      },
    ];
  }

  fileImportHandler(project: FullProject, filePath: Path, extension: string): 'handled' | 'not handled' {
    // The check wants a path, so the extension gets a made-up name in front: '.vtxcalc' is looked
    // at as 'file.vtxcalc'.
    if (!isCalcExportPath(`file${extension}`)) return 'not handled';
    // Only starts the import. 'handled' means that the file is of this kind, not that its
    // calculations were taken over; a failure shows later, in the task and its notification.
    getSavedCustomCalcsProjectModel(project).readAndImport(filePath);
    return 'handled';
  }
}

// A function rather than the model itself, so that each lookup asks for the project that is open
// at that moment and gives undefined where there is none.
setSavedCalculationsLookup(() => getProject()?.getProjectModelById(kSavedCustomCalcsProjectModel));
defineService(new ServiceImpl(kSavedCustomCalcsService));
