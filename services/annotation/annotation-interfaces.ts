/** The way to the project's annotations for other parts of the program, and what they may add to the list. */
import { register } from 'libs/factory/index';
import type { IdOf } from 'libs/utility/id-of';
import type { FullProject } from 'libs/varn-project/project-interfaces';
import type { ComponentType } from 'react';
import type { AnnotationsProjectModel } from './annotations-project-model';

export { kAnnotationPropertiesId } from 'libs/varn-state/ui-store';

/** Stored with projects: never change it. */
export const kAnnotationsModelId = 'Annotations' as IdOf<AnnotationsProjectModel>;
/** Names the last added annotation among the data of child windows. */
export const kEditAnnotationControlDataKey = 'edit-annotation-data';

export const getProjectAnnotationsModel = (
  project: Pick<FullProject, 'getProjectModelById'> | undefined,
): AnnotationsProjectModel | undefined => project?.getProjectModelById(kAnnotationsModelId);

/** Something to be told above the list. */
export interface AnnotationsListMessage {
  readonly Component: ComponentType;
  /** Lower first. */
  readonly priority: number;
}

export const IAnnotationsListMessage = register<AnnotationsListMessage>('IAnnotationsListMessage');
