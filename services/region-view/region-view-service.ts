/*
 * Registers two properties panels on load, one for a region and one for the type of a region. Both
 * use the same provider, which makes a new `RegionPropertiesModel` on each call, so state such as
 * a refused time belongs to one model and is not shared through this service.
 */
import { defineService, ServiceBase } from 'libs/service-api/service-api';
import { queryFullProject } from 'libs/varn-project/project-interfaces';
import { ReadonlyRegion } from 'libs/varn-regions/readonly-region';
import {
  getRegionsViewAccess,
  kRegionPropertiesViewId,
  kRegionTypePropertiesId,
} from 'services/regions-view/regions-view-interfaces';
import { RegionPropertiesModel } from './region-properties-model';
import { RegionTypeProperties } from './region-type-properties';
import { RegionView } from './region-view';

export const kRegionViewService = 'Region Properties';
const kTitle = 'Region';

/**
 * Gives undefined when the project offers no access to its regions; there is no model then.
 */
function makeModel(openProject: unknown): RegionPropertiesModel | undefined {
  const regionAccess = getRegionsViewAccess(queryFullProject(openProject));
  return regionAccess && new RegionPropertiesModel(regionAccess);
}

/** Opened from the panel of the region, which is then given, or as the first panel of the project. */
function getTypeName(subject: unknown): string {
  // Undefined for a project without an active region. The title then falls back to the panel's id,
  // as it does for a type that is itself named 'Region'.
  const region =
    subject instanceof ReadonlyRegion ? subject : getRegionsViewAccess(queryFullProject(subject))?.activeEditRegion;
  // Two tabs of one title could not be told apart.
  return region && region.type !== kTitle ? region.type : kRegionTypePropertiesId;
}

export class ServiceImpl extends ServiceBase {
  readonly propertiesPanels = [
    { id: kRegionPropertiesViewId, title: kTitle, component: RegionView, modelProvider: makeModel },
    {
      id: kRegionTypePropertiesId,
      title: getTypeName,
      component: RegionTypeProperties,
      modelProvider: makeModel,
    },
  ];
}

defineService(new ServiceImpl(kRegionViewService));
