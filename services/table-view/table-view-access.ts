/*
 * Finds the table's model in a project by the id under which the table service registers it.
 * Without a project the result is undefined.
 */
import type { IdOf } from 'libs/utility/id-of';
import type { FullProject } from 'libs/varn-project/project-interfaces';
import type { TableProjectModel } from './table-project-model';
import { kTableViewId } from './table-view-interfaces';

const kModelId = kTableViewId as IdOf<TableProjectModel>;

/** The way to the project's table. */
export const getTableViewAccess = (
  project: Pick<FullProject, 'getProjectModelById'> | undefined,
): TableProjectModel | undefined => project?.getProjectModelById(kModelId);
