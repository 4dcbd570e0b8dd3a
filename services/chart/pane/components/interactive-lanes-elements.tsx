import type { BlocksView } from 'libs/blocks-view/blocks-view';
import type { ScrollDirection } from 'libs/blocks-view/calc-scroll';
import { boundingClientRectOrEmpty } from 'libs/components/container-rect';
import { ContextMenu } from 'libs/components/context-menu/context-menu';
import { hasChannelsContextMenu } from 'libs/varn-channels/channels-menu';
import { makeChannelsMenuContext, makePreviewChannelsMenuContext } from 'libs/varn-channels/channels-menu-context';
import type { LaidOutChannels } from 'libs/varn-channels/interactivity/laid-out-channels';
import { hasChannelsInteractivity } from 'libs/varn-channels/interactivity/with-channels-interactivity';
import { setDragCursor } from 'libs/varn-channels/layout/drag-cursor';
import { clientPixelInMonitoringBlock } from 'libs/varn-channels/recorded-data';
import { HelpContent } from 'libs/varn-help';
import { Selection } from 'libs/varn-selection/selection';
import styled from 'libs/varn-styled-components';
import { observer } from 'mobx-react-lite';
import { type MouseEvent, type ReactNode, useRef } from 'react';
import { yIsInSeparatorHitzone } from './separator-hitzone-detection';
import { SignalsInfoPopover } from './signals-info/signals-info-popover';
import { useComputed } from './use-computed';
import { withLanesEvents } from './with-lanes-events';

/** Says what the gestures do where the pointer is. */
export const LaneHelpContent = observer(function LaneHelpContent({ lanes }: { lanes: LaidOutChannels }) {
  const opensRegion = useComputed(lanes, ({ blocksView: { cursorPosition } }) => {
    const { x, y } = cursorPosition;
    return hasChannelsInteractivity(lanes) && lanes.getRegionToOpen(x, y) !== undefined;
  });
  return (
    <HelpContent
      title="Chart View"
      content={[
        { icon: 'drag-horizontal', shortcut: 'ctrl', content: 'Drag to scroll through the data.' },
        { icon: 'scrollwheel-5', content: 'Mouse wheel to zoom around the data.' },
        {
          icon: 'doubleclick',
          content: opensRegion ? 'Double click to edit the region.' : 'Double click to add an annotation.',
        },
      ]}
    />
  );
});

interface InteractiveLanesElementsProps {
  channels: LaidOutChannels;
  /** Separators can be dragged. */
  interactiveLayout?: boolean;
  className?: string;
  children?: ReactNode;
}

/**
 * Lies over the traces, in the pixels of the lanes area, and hands what the pointer does there to the lanes. What is to hear of
 * the pointer as well, such as a separator, is given as a child.
 */
export const InteractiveLanesElements = observer(function InteractiveLanesElements(
  props: InteractiveLanesElementsProps,
) {
  const { channels: lanes, interactiveLayout = true, className, children } = props;
  const container = useRef<HTMLDivElement>(null);

  const openMenu = ({ clientX, clientY }: MouseEvent) => {
    if (!hasChannelsContextMenu(lanes)) return;
    const { left, top } = boundingClientRectOrEmpty(container.current);
    const makeContext = lanes.options.hasCompleteContextMenu ? makeChannelsMenuContext : makePreviewChannelsMenuContext;
    lanes.menu.open(makeContext(lanes, clientX - left, clientY - top));
  };

  return (
    <ContextMenu
      className={className}
      items={() => (hasChannelsContextMenu(lanes) ? (lanes.menu.items ?? []) : [])}
      onContextMenu={openMenu}
    >
      <Layer ref={container} data-testid="interactive-lane-elements-container">
        <InteractiveLanesElementsInner lanes={lanes} {...makeHandlers(lanes, interactiveLayout)}>
          {children}
        </InteractiveLanesElementsInner>
        <OpenSignalsInfo channels={lanes} />
      </Layer>
    </ContextMenu>
  );
});

const InteractiveLanesElementsInner = withLanesEvents()(() => null);

function makeHandlers(lanes: LaidOutChannels, interactiveLayout: boolean) {
  const interactive = hasChannelsInteractivity(lanes) ? lanes : undefined;
  const canSelect = lanes.options.showSelection && interactive?.interactivityOptions.allowSelection === true;
  const canBeTouched = (x: number, y: number) =>
    lanes.dataLaneAt(y) !== undefined && !clientPixelInMonitoringBlock(x, lanes.blocksView, lanes.dataset);

  const isAtSeparator = (y: number) => interactiveLayout && yIsInSeparatorHitzone(y, lanes.lanes);

  return {
    onDragStart(x: number, y: number): boolean {
      if (!interactive) return false;
      // Before all else, also in a block that is only monitored.
      const separator = isAtSeparator(y) ? lanes.layoutInteractivity.startDrag(y) : undefined;
      const actor = separator ?? (canBeTouched(x, y) ? interactive.beginDrag(x, y) : undefined);
      if (actor) setDragCursor(actor);
      return actor !== undefined;
    },
    onDrag: (x: number, y: number, event: unknown) => void interactive?.drag(x, y, event),
    onDragFinish(clickedAt?: { x: number; y: number }) {
      interactive?.endDrag(clickedAt);
      setDragCursor();
    },
    onAutoscroll: (direction: ScrollDirection) => interactive?.autoScroll(direction),

    onCombineSelect(x: number, y: number): boolean {
      const { selection, selections, dataset, collection } = lanes;
      if (!canSelect || !selection || !canBeTouched(x, y)) return false;
      const { leftTickPos, rightTickPos, channelsInSelection } = selections.adjustSelection(x, y, selection);
      const { descriptorsRef } = collection;
      lanes.setSelection(
        new Selection(dataset, descriptorsRef, leftTickPos, rightTickPos, channelsInSelection.slice()),
      );
      selections.forgetSelectionMaker(); // no drag follows
      return true;
    },

    onMouseMove(x: number, y: number) {
      interactive?.mouseMove(x, y);
      const { annotations } = lanes;
      if (lanes.dataLaneAt(y)) annotations?.setAnnotationHovered(annotations.annotationAtPosition(x), y);
    },
    onMouseLeave: () => lanes.annotations?.setAnnotationHovered(undefined, 0),
    onMouseClick(event: MouseEvent, x: number, y: number) {
      if (!event.altKey) {
        void interactive?.mouseClick(event, x, y);
        return;
      }
      const lane = lanes.dataLaneAt(y);
      const hasInfo = lane && !lane.empty && lanes.blocksView.hasData && lanes.options.hasCompleteContextMenu;
      if (hasInfo) lanes.setSignalsPanelChannelIndex(lane.index(lanes));
    },
    onDoubleClick(x: number, y: number) {
      // A lane without signals has nothing that could be annotated.
      if (lanes.dataLaneAt(y)?.empty) return;
      interactive?.doubleClick(x, y);
    },
  };
}

/** Apart from the layer, since it follows the pointer. */
const OpenSignalsInfo = observer(function OpenSignalsInfo({ channels }: { channels: LaidOutChannels }) {
  const { blocksView, lanes, signalsPanelChannelIndex: index } = channels;
  const signals = index === undefined ? [] : (lanes[index]?.signals ?? []);
  if (signals.length === 0) return null;
  const { x, y } = blocksView.cursorPosition;
  const blockIndex = blockIndexForClickX(x, blocksView);
  if (blockIndex >= blocksView.blockPixelMap.numberOfBlocks) return null;
  return (
    <SignalsInfoPopover
      key={index}
      signals={signals}
      blockIndex={blockIndex}
      xCoordinate={x}
      yCoordinate={y}
      popoverWasDismissed={() => channels.setSignalsPanelChannelIndex(undefined)}
    />
  );
});

/** The gap in front of a block belongs to it. */
export function blockIndexForClickX(x: number, { blockPixelMap, scrollable }: BlocksView): number {
  const virtualPixel = scrollable?.clientPixelToVirtualPixel(x) ?? x;
  for (let block = blockPixelMap.numberOfBlocks - 1; block > 0; block--) {
    if (blockPixelMap.getBlockLeftVirtualPixel(block) <= virtualPixel) return block;
  }
  return 0;
}

const Layer = styled.div`
  width: 100%;
  height: 100%;

  & > * {
    width: 100%;
    height: 100%;
  }
`;
