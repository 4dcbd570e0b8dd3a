/** Names and types of regions that need nothing of the regions themselves. */
import type { Dataset } from 'libs/chart-dataset/dataset';
import type { LeftOutRegions } from 'libs/chart-dataset/dataset-parts';
import type { TickPositionRecord } from 'libs/chart-dataset/types';
import { UnitCreator } from 'libs/chart-dataset/unit-creator';
import { type InterfaceToken, register } from 'libs/factory';
import { generateUUID } from 'libs/utility/uuid';
import { UnitSysImpl } from 'libs/zorbel/index';
import type { InterfaceMarker } from 'libs/zorbel-sys/zorbel-interfaces';
import { z } from 'zod';
import type { ReadonlyRegion } from './readonly-region';

export const RegionIdSchema = z.string().brand('RegionId');
export type RegionId = z.infer<typeof RegionIdSchema>;
export const generateRegionId = (): RegionId => RegionIdSchema.parse(generateUUID());

export const RegionPrototypeIdSchema = z.string().brand('PrototypeId');

/** Id and name of the type of regions that have no type of their own. Stored. */
export const kNoType = 'No type';
/** The type id of a region while the user types the name of its new type. */
export const kNewType = 'New type';

/** Under which a region answers `queryCast`. */
export const IReadonlyRegion: InterfaceMarker<ReadonlyRegion> = { iid: '162debe8-8928-4eaa-9426-522f4616e5ac' };
export const IRegionAction: InterfaceMarker<object> = { iid: '90bdb41b-1108-4b23-af88-234ba2bcb6c7' };

/** Makes regions of a dataset anew whenever it is asked for them. They are not stored, and cannot be edited. */
export interface RegionProvider {
  readonly allRegions: readonly ReadonlyRegion[];
  readonly hasRegions: boolean;
  getRegion(id: string): ReadonlyRegion | undefined;
  findRegionsInRange(left: TickPositionRecord, right: TickPositionRecord): readonly ReadonlyRegion[];
  findRegionsAtPosition(position: TickPositionRecord): readonly ReadonlyRegion[];
  /** Of its regions in this dataset, those that the user removed or replaced. */
  readonly leftOut?: LeftOutRegions;
  restoreLeftOut?(leftOut: LeftOutRegions): void;
  dispose?(): void;
}

/** A class that declares it gives each dataset a provider. When regions change, the provider tells `onProviderChange`. */
export const IRegionProviderFactory: InterfaceToken<object, { createProvider(dataset: Dataset): RegionProvider }> =
  register('IRegionProviderFactory');

/** Stands for the units of a signal that has several in a region. */
export const kMultipleUnitsUnit = (() => {
  const creator = new UnitCreator(new UnitSysImpl());
  creator.setUnprefixedUnitName('Multiple units');
  creator.setIsOn(true); // it is the name that is shown
  return creator.createUnit();
})();
