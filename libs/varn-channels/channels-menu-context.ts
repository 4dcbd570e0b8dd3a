/** What a right click finds in the lanes area. In the chart it also selects, as a click does. Places are in pixels. */
import type { ChannelView } from './channel-view';
import type { Channels } from './channels';
import type { ChannelsMenuContext } from './channels-interfaces';
import { clientPixelInMonitoringBlock } from './recorded-data';

export function makeChannelsMenuContext(lanes: Channels, x: number, y: number): ChannelsMenuContext {
  const { selections, regions, annotations, blocksView, dataset } = lanes;
  const regionUnderCursor = regions?.getAnyRegionAt(x, y);
  let hasJustSelected = false;
  if (!selections.isWithinSelection(x, y) && !clientPixelInMonitoringBlock(x, blocksView, dataset)) {
    if (regions && regionUnderCursor) regions.regions.setActiveRegion(regionUnderCursor.id);
    else {
      selections.startMakingSelection(x, y);
      selections.finishMakingSelection();
      hasJustSelected = true;
    }
  }

  const selectionUnderCursor = selections.selectionUnderMouse(y);
  const annotationUnderCursor = annotations?.getAnnotationAt(x, y);
  // The point that this click has selected does not keep it from an annotation that is there.
  if (!selectionUnderCursor || hasJustSelected) {
    if (annotationUnderCursor) annotations?.selectAnnotation(x, y);
    else if (regionUnderCursor) regions?.onEditRegion(y);
  }
  return {
    type: 'channels',
    channels: lanes,
    include: 'all',
    channelUnderCursor: lanes.dataLaneAt(y),
    selectionUnderCursor,
    annotationUnderCursor,
    regionUnderCursor,
  };
}

export const makePreviewChannelsMenuContext = (lanes: Channels, _x: number, y: number): ChannelsMenuContext => ({
  type: 'channels',
  channels: lanes,
  include: 'display',
  channelUnderCursor: lanes.dataLaneAt(y),
});

export const makeChannelHeaderMenuContext = (lanes: Channels, lane: ChannelView): ChannelsMenuContext => ({
  type: 'channels',
  channels: lanes,
  include: 'all',
  channelUnderCursor: lane,
});

export const makeChannelHeaderPreviewMenuContext = (lanes: Channels, lane: ChannelView): ChannelsMenuContext => ({
  type: 'channels',
  channels: lanes,
  include: 'display',
  channelUnderCursor: lane,
});
