import type { FullProject } from 'libs/varn-project/project-interfaces';
import { getTableViewAccess } from '../table-view-interfaces';
import type { TableDataAccess } from './table-data-access';

/** For actions, which look the table up each time they run: they may act in another session. */
export function getTableOfAction(project: FullProject): TableDataAccess {
  const dataAccess = getTableViewAccess(project)?.dataAccess;
  if (!dataAccess) throw new Error('TableDataAccess is not available');
  // What hides or shows all of something must find all of it, also where the table is not open: after a crash, actions are
  // done again before any view is.
  if (!dataAccess.isFollowingRegions) dataAccess.updateRegionTypes();
  return dataAccess;
}
