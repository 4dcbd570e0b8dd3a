/*
 * Draws one lane as a row: the header with its scale, then a data area over the remaining width.
 * The data area takes drops of the delta reference, turns the pointer position into a tick
 * position and hands it to the delta together with the lane's descriptor. It also holds the button
 * that toggles the maximum height, whose state comes from the layout of the channels.
 */
import type { Dataset } from 'libs/chart-dataset/dataset';
import { boundingClientRectOrEmpty } from 'libs/components/container-rect';
import type { DragOperation } from 'libs/components/hoc/drag-drop-store';
import { type DropTargetHandlers, dropTarget } from 'libs/components/hoc/drop-target';
import { ResizableContext } from 'libs/components/hoc/resizable';
import type { ChannelView } from 'libs/varn-channels/channel-view';
import type { Channels } from 'libs/varn-channels/channels';
import type { ChannelsOptions } from 'libs/varn-channels/channels-interfaces';
import { DeltaPreview } from 'libs/varn-delta/components/delta-preview';
import { deltaDropSupport } from 'libs/varn-delta/delta-drag-item';
import styled from 'libs/varn-styled-components';
import { observer } from 'mobx-react-lite';
import { type DragEvent, useContext } from 'react';
import { ChannelHeader } from '../header/channel-header';
import { MaximizeChannelButton } from '../header/maximize-channel-button';
import { LeftChartScale } from './left-chart-scale';

interface LaneProps {
  lane?: ChannelView | undefined;
  channels: Channels;
  channelsOptions: ChannelsOptions;
  dataset: Dataset;
  /** In pixels. */
  headerWidth: number;
}

/** The frame of a lane: its header, and the area over its traces, on which the delta reference can be dropped. */
export const Lane = observer(function Lane({ lane, channels, channelsOptions, dataset, headerWidth }: LaneProps) {
  // Read before the early return, since React needs the same hooks in the same order at each
  // render, also while there is no lane. During a resize the scale is left out of the header.
  const isResizing = useContext(ResizableContext);
  if (!lane) return null;
  const { layoutInteractivity: layout } = channels;
  const isMaximised = layout.channelAtMaximumHeight === lane;
  const { header } = lane.options;
  return (
    <Row data-testid="Lane">
      {header !== 'none' && (
        <ChannelHeader channel={lane} headerWidth={headerWidth} display={header} channelOptions={channelsOptions}>
          {!isResizing && <LeftChartScale lane={lane} dataset={dataset} />}
        </ChannelHeader>
      )}
      <DataArea
        supportsDropForItem={deltaDropSupport}
        getDragOverPrompt={(drag, mouseX) =>
          deltaDropSupport(drag) && <DeltaPreview blocksView={drag.item.blocksView} channel={lane} mouseX={mouseX} />
        }
        dragDrop={(event, drag) => dropDelta(event, drag, lane)}
      >
        <Restore
          channel={lane}
          containerHovered={isMaximised}
          inMaxMode={isMaximised}
          toggleMaxChannel={maximised => layout.uaToggleMaximumHeightForChannel(maximised)}
        />
      </DataArea>
    </Row>
  );
});

/**
 * The pointer is measured from currentTarget, the element with the handler, because the event's
 * target may be something inside it. With clientX 350 and a left edge at 120, x is 230, which the
 * view of the dragged item converts to ticks.
 */
function dropDelta({ clientX, currentTarget }: DragEvent, drag: DragOperation, { descriptor }: ChannelView): void {
  if (!deltaDropSupport(drag)) return;
  const { delta, blocksView } = drag.item;
  const x = clientX - boundingClientRectOrEmpty(currentTarget).left;
  void delta.uaSetPosition(blocksView.clientPixToTickPos(x), descriptor);
}

const Row = styled.div`
  display: flex;
  height: 100%;
`;

/**
 * The relative position anchors the absolutely placed button, and without the zero min-width wide
 * content could keep the area from shrinking beside the header.
 */
const Data = styled.div`
  position: relative;
  flex: 1;
  min-width: 0;
`;

const DataArea = dropTarget()((handlers: DropTargetHandlers) => (
  <Data {...(handlers as React.ComponentProps<typeof Data>)} />
));

/** Above the layer that takes the pointer. */
const Restore = styled(MaximizeChannelButton)`
  position: absolute;
  top: 4px;
  right: 4px;
  z-index: 4;
`;
