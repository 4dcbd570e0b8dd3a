/** Keeps calculations in channels: every list of channels knows which ones it shows. */
import type { ExtensionEvent } from 'libs/service-api/api-base';
import { defineService, ServiceBase } from 'libs/service-api/service-api';
import { defineSignalCalculation } from 'libs/signal-calculation-api/signal-calculation-builder';
import type { ChannelDescriptors } from 'libs/varn-channels/channel-descriptors';
import type { DatasetChannelDescriptors } from 'libs/varn-channels/dataset-channel-descriptors';
import { kChannelSignalCalculationsExtension } from 'libs/varn-channels-api/channel-extensions';
import { AppliedCalculations } from './applied-calculations';

type Channels = ChannelDescriptors | DatasetChannelDescriptors;

function extendWithAppliedCalculations(event: ExtensionEvent, channels: Channels): void {
  const isThere = channels.hasExtension(kChannelSignalCalculationsExtension);
  // Recordings from before the service have none.
  if (event === 'model first created' || (event === 'model upgraded' && !isThere)) {
    channels.addExtension(kChannelSignalCalculationsExtension, new AppliedCalculations(channels));
  } else if (event === 'model upgraded') {
    channels.accessExtension<AppliedCalculations>(kChannelSignalCalculationsExtension).setDependencies(channels);
  }
}

export class ServiceImpl extends ServiceBase {
  readonly apis = [{ name: 'defineSignalCalculation', api: defineSignalCalculation }];
  readonly channelDescriptorsModelProviders = [extendWithAppliedCalculations];
}

defineService(new ServiceImpl('ChannelSignalCalculations'));
