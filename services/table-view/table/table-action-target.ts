import type { FullProject } from 'libs/varn-project/project-interfaces';
import { getTableViewAccess } from '../table-view-interfaces';
import type { TableDataAccess } from './table-data-access';

/** For actions, which look the table up each time they run: they may act in another session. */
export function getTableOfAction(project: FullProject): TableDataAccess {
  const dataAccess = getTableViewAccess(project)?.dataAccess;
  if (!dataAccess) throw new Error('TableDataAccess is not available');
  // Actions must find the table as it was when they were first done, also where it is not open: after a crash they are done
  // again before any view is. All of something is then hidden or shown, and a column has its default calculation.
  if (!dataAccess.isFollowingRegions) {
    dataAccess.updateRegionTypes();
    dataAccess.calcDescriptors.update();
  }
  return dataAccess;
}
