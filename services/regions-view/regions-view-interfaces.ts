/** Names of the regions view and of the panels on regions, and the way to the project's model of regions. */

import type { IdOf } from 'libs/utility/id-of';
import type { FullProject } from 'libs/varn-project/project-interfaces';
import { kRegionsViewModelId } from 'libs/varn-regions/region-types-access';
import type { RegionsProjectModel } from './regions-project-model';

export { kRegionPropertiesId as kRegionPropertiesViewId } from 'libs/varn-state/ui-store';

/** Names the service and its model in stored projects: never change it. */
export const kRegionsViewService = kRegionsViewModelId as IdOf<RegionsProjectModel>;
export const kRegionsViewViewId = 'Regions View';
export const kRegionsViewPropertiesId = 'RegionsView';
export const kRegionTypePropertiesId = 'Region Type Properties';

export const getRegionsViewAccess = (
  project: Pick<FullProject, 'getProjectModelById'> | undefined,
): RegionsProjectModel | undefined => project?.getProjectModelById(kRegionsViewService);
