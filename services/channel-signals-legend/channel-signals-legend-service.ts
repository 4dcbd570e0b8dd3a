import { defineService, ServiceBase } from 'libs/service-api/service-api';
import type { ChannelDescriptor } from 'libs/varn-channels/channel-descriptor';
import { kChannelSignalsLegendExtension } from 'libs/varn-channels-api/built-in-extensions';
import { ChannelSignalsLegend } from './channel-signals-legend';

/** Gives every new channel its mark; a stored one comes back with the channel. */
export class ServiceImpl extends ServiceBase {
  readonly channelDescriptorModelProviders = [
    (event: string, channel: ChannelDescriptor) => {
      if (event === 'model first created') {
        channel.addExtension(kChannelSignalsLegendExtension, new ChannelSignalsLegend());
      }
    },
  ];
}

defineService(new ServiceImpl('Channel Signals Legend'));
