/** How a caller reaches what an engine object offers beyond its own methods: by the id of an interface. */
import { kChannelCalcsId, kDatasetServicesId, kISetDatasetSamplingFakeSysId } from 'engine/protocol/interface-ids';
import type * as Sys from 'engine/protocol/types';
import { type AssertOptions, requireExists } from 'libs/utility/assert';

export { SpecialSegmentLengths, SpecialTrainParams } from 'engine/protocol/enums';
export { kISetDatasetSamplingFakeSysId };

/** Names an interface. `interfaceType` is never there: it only tells the compiler what a query answers. */
export interface InterfaceMarker<Interface = unknown> {
  readonly iid: string;
  readonly interfaceType?: Interface;
}

/** Nothing when the object does not have the interface. Asks anew every time, since an object may come to have it. */
export function queryCast<Interface>(
  marker: InterfaceMarker<Interface> | undefined,
  object: unknown,
): Interface | undefined {
  if (!marker || !object) return undefined;
  const { queryInterface } = object as { queryInterface?: (iid: string) => unknown };
  return typeof queryInterface === 'function'
    ? (queryInterface.call(object, marker.iid) as Interface | undefined)
    : undefined;
}

/** Throws when the object does not have the interface. */
export function requireCast<Interface>(
  marker: InterfaceMarker<Interface> | undefined,
  object: unknown,
  message?: string,
  options?: AssertOptions,
): NonNullable<Interface> {
  return requireExists(queryCast(marker, object), message, options);
}

/** Every dataset: removes its data, holds its events back until the page has drawn. */
export type IDatasetServices = Sys.IDatasetServices;
export const IDatasetServices: InterfaceMarker<IDatasetServices> = { iid: kDatasetServicesId };

/** Datasets without a device: samples are generated on request. */
export type ISetDatasetSamplingFakeSys = Sys.ISetDatasetSamplingFakeSys;
export const ISetDatasetSamplingFakeSys: InterfaceMarker<ISetDatasetSamplingFakeSys> = {
  iid: kISetDatasetSamplingFakeSysId,
};

/** Datasets without a file: gives a channel its calculation. */
export type IChannelCalcs = Sys.IChannelCalcs;
export const IChannelCalcs: InterfaceMarker<IChannelCalcs> = { iid: kChannelCalcsId };

// Nobody asks for these two yet.

/** How a dataset with devices samples. */
export const kISetDatasetSamplingSysId = '30b491d4-6f9c-11ed-a1eb-0242ac120002';

/** The segments of a stimulus sequence. */
export const ISequenceInfoSys: InterfaceMarker = { iid: 'A6C57E87-D96B-4dcf-9A7C-5D30A83B4A03' };
