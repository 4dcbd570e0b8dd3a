/** Shows the values of the traces under the pointer, in every stack of lanes that draws them. */
import type { ExtensionEvent } from 'libs/service-api/api-base';
import { defineService, ServiceBase } from 'libs/service-api/service-api';
import type { Channels } from 'libs/varn-channels/channels';
import { kChannelsPaneTraceTrackersExtension } from 'libs/varn-channels-api/built-in-extensions';
import { TraceTrackers } from './trace-trackers';

export class ServiceImpl extends ServiceBase {
  readonly channelsPaneModelProviders = [
    (event: ExtensionEvent, channels: Channels): void => {
      if (event !== 'model instantiated') return;
      channels.addExtension(kChannelsPaneTraceTrackersExtension, new TraceTrackers(channels));
    },
  ];
}

defineService(new ServiceImpl('ChannelsPaneTraceTrackers'));
