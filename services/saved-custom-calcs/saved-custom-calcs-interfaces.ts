/*
 * Names the service, the project model and the popup of the saved calculations, and finds the
 * library of a project. The model is imported as a type only, because its module imports this one.
 */
import { type FileFilter, kTarvixCalcExportExtension } from 'libs/services-interfaces/files-interfaces';
import type { IdOf } from 'libs/utility/id-of';
import type { FullProject } from 'libs/varn-project/project-interfaces';
import type { SavedCustomCalcsProjectModel } from './saved-custom-calcs-project-model';

export const kSavedCustomCalcsService = 'SavedCustomCalcsService';
/** Stored: never change it. */
export const kSavedCustomCalcsProjectModel = 'SavedCustomCalcsProjectModel' as IdOf<SavedCustomCalcsProjectModel>;
export const kSaveCustomCalcPopup = 'Save Custom Calculation';

export const kCalculationFileFilters: FileFilter[] = [
  { name: 'Varnel Tarvix Calculation File', extensions: [kTarvixCalcExportExtension] },
];

/**
 * Accepts any object, but it must be a full project at run time. Throws when there is no library,
 * so callers need not check the result.
 */
export function getSavedCustomCalcsProjectModel(project: object): SavedCustomCalcsProjectModel {
  const model = (project as FullProject).getProjectModelById(kSavedCustomCalcsProjectModel);
  if (!model) throw new Error('The project has no library of saved calculations');
  return model;
}
