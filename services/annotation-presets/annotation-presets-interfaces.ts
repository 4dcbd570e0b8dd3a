/** The way to the project's preset annotations for other parts of the program, also in other windows. */
import type { IdOf } from 'libs/utility/id-of';
import type { FullProject } from 'libs/varn-project/project-interfaces';
import type { AnnotationPresetsProjectModel } from './annotation-presets-project-model';

/** Stored with projects: never change it. */
export const kAnnotationPresetsModelId = 'Annotation Presets Service Manager' as IdOf<AnnotationPresetsProjectModel>;

export const getAnnotationPresetsModel = (
  project: Pick<FullProject, 'getProjectModelById'> | undefined,
): AnnotationPresetsProjectModel | undefined => project?.getProjectModelById(kAnnotationPresetsModelId);
