/** How services extend channels: one descriptor, a list of descriptors, or a stack of lanes. */
import type { Extender } from 'libs/service-api/api-base';

/** The applied calculations of a list of descriptors. */
export const kChannelSignalCalculationsExtension = 'channel signal calculations extension';
/** Of a single descriptor. */
export const kChannelSignalsLegendExtension = 'channel signals legend extension';
/** Of a stack of lanes. The id ends unlike the others. */
export const kChannelsPaneTraceTrackersExtension = 'channels pane trace trackers extensions';

const hasList = (object: unknown, member: string): boolean =>
  Array.isArray((object as Record<string, unknown> | null | undefined)?.[member]);
const hasOperation = (object: unknown, member: string): boolean =>
  typeof (object as Record<string, unknown> | null | undefined)?.[member] === 'function';

export const isChannelServiceExtension = (
  object: unknown,
): object is { readonly channelDescriptorModelProviders: readonly Extender[] } =>
  hasList(object, 'channelDescriptorModelProviders');

export const isChannelDescriptorsServiceExtension = (
  object: unknown,
): object is { readonly channelDescriptorsModelProviders: readonly Extender[] } =>
  hasList(object, 'channelDescriptorsModelProviders');

export const isChannelsPaneServiceExtension = (
  object: unknown,
): object is { readonly channelsPaneModelProviders: readonly Extender[] } =>
  hasList(object, 'channelsPaneModelProviders');

export interface ItemVisibility {
  isItemVisible(item: unknown): boolean;
  setItemVisible(item: unknown, isVisible: boolean): void;
}

export const hasItemVisibility = (object: unknown): object is ItemVisibility =>
  hasOperation(object, 'isItemVisible') && hasOperation(object, 'setItemVisible');
