/** The way to the region types of a project, which belong to a model of a service. */
import type { IdOf } from 'libs/utility/id-of';
import type { FullProject } from 'libs/varn-project/project-interfaces';
import type { PrototypeRegion } from './prototype-region';

/** Of the project model that holds the types. Stored with projects: never change it. */
export const kRegionsViewModelId = 'Regions View' as IdOf<{ readonly prototypes: RegionTypes }>;

export interface RegionTypes {
  readonly items: readonly PrototypeRegion[];
  /** For menus and pickers: "No type" comes last. */
  readonly types: readonly RegionTypeEntry[];
  /** By its exact name. */
  item(name: string): PrototypeRegion | undefined;
  get(id: string): PrototypeRegion | undefined;
  /** Does nothing for a type that is gone. */
  change(id: string, change: (type: PrototypeRegion) => void): void;
  uaCreate(newTypeId: string, name: string): unknown;
  uaDelete(typeId: string): unknown;
  /** The first type becomes the other one. */
  uaMerge(typeId: string, intoId: string): unknown;
}

export interface RegionTypeEntry {
  readonly id: string;
  /** Its name. */
  readonly type: string;
}

export const getRegionTypes = (
  project: Pick<FullProject, 'getProjectModelById'> | undefined,
): RegionTypes | undefined => project?.getProjectModelById(kRegionsViewModelId)?.prototypes;
