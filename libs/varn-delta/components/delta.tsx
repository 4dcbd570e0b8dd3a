/*
 * Draws the delta reference as a dotted line below a head that can be dragged and has a menu to
 * clear it. The position comes from the dataset's DeltaStart and becomes a pixel through the
 * blocks view, while getExtent decides whether the marker spans one lane or all of them. As an
 * observer, Delta renders again when observable values it has read change. It changes nothing
 * itself: a drag carries the item to a drop target, and the menu calls uaClear.
 */
import type { BlocksView } from 'libs/blocks-view/blocks-view';
import { ContextMenu } from 'libs/components/context-menu/context-menu';
import type { ContextMenuItem } from 'libs/components/context-menu/context-menu-item';
import { HelpContent, hoverHelp } from 'libs/varn-help/index';
import { observer } from 'mobx-react-lite';
import type { DeltaDragItem } from '../delta-drag-item';
import { DeltaStart } from '../delta-start';
import { DeltaHead, DeltaSymbol, kDeltaHeaderHeight, kDeltaHeaderWidth } from './delta-head';
import { DeltaLine } from './delta-line';
import { type DeltaLanes, getExtentOfAllLanes, type LanesExtent } from './lanes-extent';

interface DeltaProps {
  channels: DeltaLanes;
  blocksView: BlocksView;
}

const kHeadCentre = kDeltaHeaderWidth / 2;
const kTitle = 'Delta reference';
const kClear = 'Clear delta reference';

/** The marker of a recording's delta reference over its lanes. It shows only while its whole head is in view. */
export const Delta = observer(function Delta({ channels, blocksView }: DeltaProps) {
  const { deltaStart: delta } = channels.dataset;
  if (!(delta instanceof DeltaStart) || !delta.position) return null;
  // The left edge of the head, whose middle stands on the tick: for pixel 50 it is 50 - 8 = 42.
  const left = blocksView.tickPosToClientPix(delta.position) - kHeadCentre;
  // In a view 100 pixels wide, left may run from 0 to 84.
  if (left < 0 || left + kDeltaHeaderWidth > blocksView.width) return null;
  const extent = getExtent(delta, channels);
  if (!extent) return null;

  const { top, height } = extent;
  const item: DeltaDragItem = { type: 'delta', delta, blocksView };
  const menu = (): ContextMenuItem[] => [
    { label: kClear, ariaLabel: kClear, enabled: true, callback: () => void delta.uaClear() },
  ];
  // In a lane lower than the head the line gets height 0, since a negative height is not valid
  // CSS.
  return (
    <>
      <DeltaLine
        style={{
          left: left + kHeadCentre,
          top: top + kDeltaHeaderHeight,
          height: Math.max(0, height - kDeltaHeaderHeight),
        }}
      />
      <DeltaHead
        item={item}
        // Nothing of the lanes is to hang on the pointer.
        dragWidth={0}
        dragHeight={0}
        aria-label={kTitle}
        style={{ left, top }}
        {...hoverHelp(<DeltaHelp />)}
      >
        <ContextMenu items={menu}>
          <DeltaSymbol />
        </ContextMenu>
      </DeltaHead>
    </>
  );
});

/** None for a channel that the chart does not show. */
function getExtent(delta: DeltaStart, channels: DeltaLanes): LanesExtent | undefined {
  if (delta.channelId === undefined) return getExtentOfAllLanes(channels);
  const { channel } = delta;
  // An id may be set while no channel answers to it, for instance after the channel was removed.
  // Another collection may also lack the channel.
  if (!channel || !channels.collection.descriptorsRef.all.includes(channel)) return undefined;
  // A channel of the collection can be without a lane here, and then the result is undefined and
  // no marker is drawn.
  const lane = channels.lanes.find(({ descriptorId }) => descriptorId === channel.id);
  return lane && { top: lane.internalTopPixel, height: lane.internalDataHeight };
}

const DeltaHelp = () => (
  <HelpContent
    title={kTitle}
    content={[
      { icon: 'drag-horizontal', content: 'Drag horizontally to reposition along the time axis.' },
      { icon: 'drag-vertical', content: 'Move to channel, drag to timeline for all channels.' },
      { icon: 'rightclick', content: 'Right click to clear the delta reference.' },
    ]}
  />
);
