/*
 * Stacks the lanes of one subject and, if the options ask for it, puts a strip with the subject's
 * name at their left. Each lane sits in a drop target for signals, which decides whether a drag is
 * welcome, shows a prompt while it hovers, and changes the channel descriptors on the drop. A drag
 * in copy mode adds the signal to the lane; in another mode the signal is moved there.
 */
import type { DragOperation } from 'libs/components/hoc/drag-drop-store';
import { type DropTargetHandlers, dropTarget } from 'libs/components/hoc/drop-target';
import type { ChannelDescriptors } from 'libs/varn-channels/channel-descriptors';
import type { ChannelView } from 'libs/varn-channels/channel-view';
import type { Channels } from 'libs/varn-channels/channels';
import { kSubjectStripWidth } from 'libs/varn-channels/channels-constants';
import styled from 'libs/varn-styled-components';
import { observer } from 'mobx-react-lite';
import type { ComponentProps } from 'react';
import type { SignalDragItem } from '../header/channel-header-signals';
import { UprightText } from '../header/chart-scale';
import { Lane } from './lane';
import { LaneFrame } from './lane-frame';

interface SubjectChannelGroupProps {
  allChannels: Channels;
  /**
   * From top to bottom. The lanes follow each other in normal flow at their own heights, so the
   * order must be that of the layout: heights of 100, 60 and 40 begin at 0, 100 and 160 within the
   * group.
   */
  groupedChannels: readonly ChannelView[];
  /**
   * Empty if there is no subject. The strip is drawn all the same, but its title becomes
   * undefined, so it has no tooltip.
   */
  subjectDisplayName: string;
}

/** The lanes of one subject. Signals can be dragged from lane to lane, or copied with the Ctrl key. */
export const SubjectChannelGroup = observer(function SubjectChannelGroup(props: SubjectChannelGroupProps) {
  const { allChannels, groupedChannels, subjectDisplayName } = props;
  // The header width goes to each lane and is also the left margin of the prompt, which thus
  // leaves that much of the lane uncovered.
  const { options, dataset, headerWidth } = allChannels;
  return (
    <Row>
      {options.showSubjectName && (
        <SubjectName title={subjectDisplayName || undefined}>
          <UprightText>{subjectDisplayName}</UprightText>
        </SubjectName>
      )}
      <Stack>
        {groupedChannels.map(lane => (
          <DropLane
            key={lane.descriptorId}
            lane={lane}
            supportsDropForItem={drag => isSignalDrag(drag) && !lane.signals.includes(drag.item.signal)}
            getDragOverPrompt={drag =>
              isSignalDrag(drag) && (
                <ChannelDropPrompt style={{ marginLeft: headerWidth }}>{getPromptText(drag, lane)}</ChannelDropPrompt>
              )
            }
            dragDrop={(_event, drag) => dropSignal(drag, lane)}
          >
            <Lane
              lane={lane}
              channels={allChannels}
              channelsOptions={options}
              dataset={dataset}
              headerWidth={headerWidth}
            />
          </DropLane>
        ))}
      </Stack>
    </Row>
  );
});

/**
 * Narrows the type for the prompt and the drop. The optional access makes a drag without an item
 * answer false instead of throwing.
 */
export const isSignalDrag = (operation: DragOperation): operation is DragOperation<SignalDragItem> =>
  (operation.item as Partial<SignalDragItem> | undefined)?.type === 'signal';

function getPromptText({ mode, item: { signal } }: DragOperation<SignalDragItem>, { dataset }: ChannelView): string {
  const name = signal.getUniqueDisplayName(dataset.signals.all);
  return `${mode === 'copy' ? 'Add' : 'Move'} the ${name} signal to this channel`;
}

/**
 * Whether the lane already shows the signal is not asked here; that test stands in
 * supportsDropForItem. A lane without a descriptor ignores the drop.
 */
function dropSignal(drag: DragOperation, { descriptor, descriptorsRef }: ChannelView): void {
  if (!descriptor || !isSignalDrag(drag)) return;
  const { signal, channel } = drag.item;
  // Copying touches the descriptor of this lane alone, while moving also needs the channel that
  // came with the dragged item.
  if (drag.mode === 'copy') descriptor.uaAdd(signal);
  // Only the channels of a recording, which alone can be changed, are asked for it.
  else (descriptorsRef as ChannelDescriptors).uaMoveSignal(signal, channel, descriptor);
}

/**
 * The lane is taken out of the props because LaneFrame needs it, and the rest ends up on its div.
 * LaneFrame sets its own style after them, so a style passed here would be lost.
 */
const DropLane = dropTarget()(
  observer(({ lane, ...handlers }: DropTargetHandlers & { lane: ChannelView }) => (
    <LaneFrame lane={lane} {...(handlers as ComponentProps<'div'>)} />
  )),
);

const Row = styled.div`
  display: flex;
  height: 100%;
`;

/**
 * As a flex item the strip obeys z-index without being positioned. Its width includes the border
 * and does not shrink.
 */
const SubjectName = styled.div`
  z-index: 3;
  display: flex;
  flex: none;
  align-items: center;
  justify-content: center;
  box-sizing: border-box;
  width: ${kSubjectStripWidth}px;
  border-right: 1px solid ${({ theme }) => theme.backgroundColor(6)};
  background: ${({ theme }) => theme.backgroundColor(3)};

  & > ${UprightText} {
    color: ${({ theme }) => theme.textColor(2)};
    font-family: UIFontmedium, sans-serif;
    font-size: 12px;
    text-overflow: ellipsis;
  }
`;

const Stack = styled.div`
  flex: 1;
  min-width: 0;
`;

const ChannelDropPrompt = styled.div`
  display: flex;
  align-items: center;
  justify-content: center;
  height: 100%;
  border: 1px solid ${({ theme }) => theme.accentColor};
  background: ${({ theme }) => theme.selectionFill};
  color: ${({ theme }) => theme.textColor(4)};
  font-family: UIFontmedium, sans-serif;
`;
