/** Keeps calculations in channels: every list of channels knows which ones it shows. */
import type { ExtensionEvent } from 'libs/service-api/api-base';
import { defineService, ServiceBase } from 'libs/service-api/service-api';
import { defineSignalCalculation } from 'libs/signal-calculation-api/signal-calculation-builder';
import type { ChannelDescriptors } from 'libs/varn-channels/channel-descriptors';
import type { DatasetChannelDescriptors } from 'libs/varn-channels/dataset-channel-descriptors';
import { AppliedCalculations } from './applied-calculations';
import { kAppliedCalculations } from './applied-calculations-of-chart';

/**
 * Both kinds of list carry the same extension.
 */
type Channels = ChannelDescriptors | DatasetChannelDescriptors;

function extendWithAppliedCalculations(event: ExtensionEvent, channels: Channels): void {
  // A first created list gets a new extension. An upgraded list gets an empty one if it has none,
  // and otherwise keeps the one it has. Other events change nothing.
  const isThere = channels.hasExtension(kAppliedCalculations);
  // Recordings from before the service have none.
  if (event === 'model first created' || (event === 'model upgraded' && !isThere)) {
    // The channels go in through the constructor, so this instance needs no setDependencies().
    channels.addExtension(kAppliedCalculations, new AppliedCalculations(channels));
  } else if (event === 'model upgraded') {
    // An extension that was read from a recording does not know its channels until this call.
    channels.accessExtension(kAppliedCalculations).setDependencies(channels);
  }
}

export class ServiceImpl extends ServiceBase {
  readonly apis = [{ name: 'defineSignalCalculation', api: defineSignalCalculation }];
  /**
   * Called with the event and the list of channels that it concerns.
   */
  readonly channelDescriptorsModelProviders = [extendWithAppliedCalculations];
}

// Runs when the module is loaded, so importing it is enough to define the service.
defineService(new ServiceImpl('ChannelSignalCalculations'));
