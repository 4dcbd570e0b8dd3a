/*
 * Creates the objects that a preview is put together from; a preview takes another set of them
 * through its constructor. The main lanes and the overview share one set of options. Lanes,
 * scrollers and autoscalers are new at each call and nothing here keeps them, so whoever asked for
 * them has to dispose of them.
 */
import type { SysTimeMode } from 'engine/protocol/enums';
import type { ChannelsOptions } from 'libs/varn-channels/channels-interfaces';
import type { LaidOutChannels } from 'libs/varn-channels/interactivity/laid-out-channels';
import { ContinuousAutoscalerImpl } from './continuous-autoscaler';
import {
  definePreviewChannelsModel,
  definePreviewOverviewChannelsModel,
  kDefaultPreviewChannelsOptions,
  type PreviewChannelsModel,
} from './preview-channels-model';
import { PreviewLanesScrollerImpl } from './preview-lanes-scroller';
import { getPreviewParts } from './preview-parts';

/** Makes the parts of previews. Those with lanes of their own derive from it. */
export class DataPreviewDependenciesAccessImpl {
  constructor(readonly channelsOptions: Partial<ChannelsOptions> = kDefaultPreviewChannelsOptions) {}

  makeChannels(): PreviewChannelsModel {
    const Model = definePreviewChannelsModel(this.channelsOptions);
    return new Model();
  }
  makeOverviewChannels(): PreviewChannelsModel {
    // Written after the spread so that it wins: the strip has no headers, whatever the main lanes
    // show.
    const Model = definePreviewOverviewChannelsModel({ ...this.channelsOptions, laneHeaders: 'none' });
    return new Model();
  }
  makeTimeAxis(lanes: LaidOutChannels, timeMode?: SysTimeMode): object | undefined {
    return getPreviewParts()?.makeTimeAxis(lanes, timeMode);
  }
  makeLanesScroller(lanes: LaidOutChannels): PreviewLanesScrollerImpl {
    return new PreviewLanesScrollerImpl(lanes);
  }
  makeContinuousAutoscaler(lanes: LaidOutChannels, doAutoscale: () => void): ContinuousAutoscalerImpl {
    return new ContinuousAutoscalerImpl(lanes, doAutoscale);
  }
}
