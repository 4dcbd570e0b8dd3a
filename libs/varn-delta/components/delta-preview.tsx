import type { BlocksView } from 'libs/blocks-view/blocks-view';
import { type ChannelView, isChannelView } from 'libs/varn-channels/channel-view';
import { observer } from 'mobx-react-lite';
import { getWholeTickInData } from '../tick-positions';
import { DeltaLine } from './delta-line';
import { type AllLanes, getExtentOfAllLanes } from './lanes-extent';

interface DeltaPreviewProps {
  blocksView: BlocksView;
  /** The lane under the pointer, or all lanes. */
  channel: ChannelView | AllLanes;
  /** In pixels of the view. */
  mouseX: number;
  offsetX?: number;
  offsetY?: number;
}

/** Shows where a drop would put the delta reference. */
export const DeltaPreview = observer(function DeltaPreview({
  blocksView,
  channel,
  mouseX,
  offsetX = 0,
  offsetY = 0,
}: DeltaPreviewProps) {
  const position = getWholeTickInData(blocksView.clientPixToTickPos(mouseX), channel.dataset);
  if (!position) return null;
  const { top, height } = isChannelView(channel)
    ? { top: 0, height: channel.internalHeight }
    : getExtentOfAllLanes(channel);
  const left = blocksView.tickPosToClientPix(position) + offsetX;
  return <DeltaLine style={{ left, top: top + offsetY, height, opacity: 0.8 }} />;
});
