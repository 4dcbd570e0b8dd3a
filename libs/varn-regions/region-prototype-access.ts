import { getProject } from 'libs/varn-project/project-access';
import { kDefaultRegionPrototype, type PrototypeRegion } from './prototype-region';
import { getRegionTypes } from './region-types-access';

/** The default type for an id that the project does not know, as after the type was deleted. */
export const getRegionPrototype = (typeId: string): PrototypeRegion =>
  getRegionTypes(getProject())?.get(typeId) ?? kDefaultRegionPrototype;
