/** What stands in the gaps in front of blocks: a line, and a scale for each lane that has another one from there on. */
import type { BlockPixelMap } from 'libs/block-pixel-map/block-pixel-map';
import type { ScrollableBlocksViewBase } from 'libs/blocks-view/scrollable-blocks-view-base';
import { getScaleWidthPixels } from 'libs/channel-header/channel-header-constants';
import type { ChannelView } from 'libs/varn-channels/channel-view';
import type { Channels } from 'libs/varn-channels/channels';
import styled from 'libs/varn-styled-components';
import { observer } from 'mobx-react-lite';
import { ChartScale } from '../header/chart-scale';
import { placedBy } from '../placed-by';
import { useComputed } from '../use-computed';
import { LaneFrame } from './lane-frame';

const kHeaderLeftGapPix = 1;
const kHeaderRightGapPix = 1;

/** Those of the blocks in view. */
export const BlockHeaders = observer(function BlockHeaders({ channels: lanes }: { channels: Channels }) {
  const { scrollable } = lanes;
  const blocks = useComputed(scrollable, view => (view ? getBlocksThatBeginInView(view) : []));
  if (!scrollable || lanes.layoutInteractivity.channelsHeightPixels <= 0) return null;
  return blocks.map(block => (
    <BlockHeader key={block} blockIndex={block} scrollable={scrollable} allChannels={lanes} />
  ));
});

function getBlocksThatBeginInView({ blockPixelMap, leftEdgeVirtualPixel, width }: ScrollableBlocksViewBase): number[] {
  const blocks: number[] = [];
  const last = Math.min(
    blockPixelMap.virtualPixelToBlock(leftEdgeVirtualPixel + width),
    blockPixelMap.numberOfBlocks - 1,
  );
  for (let block = Math.max(1, blockPixelMap.virtualPixelToBlock(leftEdgeVirtualPixel)); block <= last; block++) {
    if (blockPixelMap.getBlockDataStartPix(block) > leftEdgeVirtualPixel) blocks.push(block);
  }
  return blocks;
}

interface BlockHeaderProps {
  blockIndex: number;
  scrollable: ScrollableBlocksViewBase;
  allChannels: Channels;
}

const BlockHeader = observer(function BlockHeader({ blockIndex, scrollable, allChannels }: BlockHeaderProps) {
  const { blockPixelMap } = scrollable;
  const { partitionedChannelsBySubject: groups, options } = allChannels;
  const isPlain = options.hideBlockUnitsChanges === true;
  const [leftGap, rightGap] = isPlain ? [0, 0] : [kHeaderLeftGapPix, kHeaderRightGapPix];
  const width = Math.max(0, blockPixelMap.getBlockHeaderWidthPixels(blockIndex) - leftGap - rightGap);
  const isThick = !isPlain && getChannelHasUnitChange(blockIndex, allChannels.lanes, blockPixelMap);
  return (
    <Column
      ref={placedBy<HTMLDivElement>(({ style }) => {
        style.transform = `translateX(${Math.round(scrollable.getBlockLeftClientPixel(blockIndex)) + leftGap}px)`;
      })}
      $isThick={isThick}
      style={{ width }}
    >
      {!isPlain &&
        blockPixelMap.blockScaleChanged(blockIndex) &&
        groups.map(({ channels }) => (
          <SubjectChannelGroupBlockHeader
            key={channels[0]?.descriptorId}
            channelGroup={channels}
            blockIndex={blockIndex}
            allChannels={allChannels}
          />
        ))}
    </Column>
  );
});

/** The scales line up with their lanes. */
const SubjectChannelGroupBlockHeader = observer(function SubjectChannelGroupBlockHeader(props: {
  channelGroup: readonly ChannelView[];
  blockIndex: number;
  allChannels: Channels;
}) {
  const { channelGroup, blockIndex, allChannels } = props;
  return (
    <Group style={{ top: channelGroup[0]?.topPixel }}>
      {channelGroup.map(lane => (
        <LaneFrame key={lane.descriptorId} lane={lane}>
          {lane.scaleChanged(blockIndex) && (
            <AtRight>
              <ChartScale
                scale={lane.scale}
                blockIndex={blockIndex}
                dataset={allChannels.dataset}
                width={getScaleWidthPixels()}
                closerIndicators={lane.shortChannelMode}
              />
            </AtRight>
          )}
        </LaneFrame>
      ))}
    </Group>
  );
});

/** Some lane shows other units from this block on. */
export const getChannelHasUnitChange = (
  blockIndex: number,
  lanes: readonly ChannelView[],
  blockPixelMap: BlockPixelMap,
): boolean =>
  blockPixelMap.blockScaleChanged(blockIndex) &&
  lanes.some(({ scale }) => scale.getUnitName(blockIndex) !== scale.getUnitName(blockIndex - 1));

const Column = styled.div<{ $isThick: boolean }>`
  position: absolute;
  top: 0;
  left: 0;
  height: 100%;
  box-sizing: border-box;
  border: solid ${({ theme }) => theme.uiColor(3)};
  border-width: 0 ${({ $isThick }) => ($isThick ? 2 : 1)}px;
  background: ${({ theme }) => theme.backgroundColor(2)};
`;

const Group = styled.div`
  position: absolute;
  right: 0;
  left: 0;
`;

const AtRight = styled.div`
  display: flex;
  justify-content: flex-end;
  height: 100%;
`;
