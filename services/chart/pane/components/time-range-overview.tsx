import type { BlocksView } from 'libs/blocks-view/blocks-view';
import { maybeBoundingClientRect } from 'libs/components/container-rect';
import { localise } from 'libs/localisation/localise';
import type { OverviewChannelsModel } from 'libs/varn-channels/interactivity/standard-channels-model';
import { LaneDatas } from 'libs/varn-channels/lane-datas';
import { HelpContent, hoverHelp } from 'libs/varn-help';
import styled from 'libs/varn-styled-components';
import { observer } from 'mobx-react-lite';
import { type ComponentProps, useEffect, useRef, useState } from 'react';
import { getPortLeftPosition, getPortWidthPixels, PORT_BORDER_PIXELS } from '../../models/overview-port';
import { withScrollZoom } from '../drag/with-scroll-zoom';
import { LaneAnnotations } from './annotations/lane-annotations';
import { placedBy } from './placed-by';
import { LaneRegions } from './regions';

export { kOverviewHeight } from '../chart-pane-constants';

const kClusterPadPixels = 2;
/** The port keeps its colour between drags that follow each other. */
const kPortFadesAfterMs = 500;

const kHelp = (
  <HelpContent
    title={localise('time-range-overview.help.title', 'Overview of the First Four Channels')}
    content={[
      {
        icon: 'drag-vertical',
        content: localise('time-range-overview.help.drag-vertical', 'Drag up and down to change the x axis scale.'),
      },
      {
        icon: 'drag-horizontal',
        content: localise('time-range-overview.help.drag-horizontal', 'Drag left and right to scroll.'),
      },
      {
        icon: 'scrollwheel-5',
        content: localise('time-range-overview.help.scrollwheel', 'Mouse wheel to zoom around the data.'),
      },
    ]}
  />
);

/** Places are in pixels of the strip. */
export interface TimeRangeOverviewProps {
  lanes: OverviewChannelsModel;
  mainBlocksView: BlocksView;
  /** The window is laid out anew. */
  resizing: boolean;
  onMouseWheel(deltaY: number, x: number, portWidth: number): void;
  onOverviewDrag(deltaX: number, deltaY: number, portWidth: number): void;
  /** Beside the port. */
  onOverviewClick(x: number): void;
  setIsDragging(isDragging: boolean): void;
}

/** The whole recording in a strip, with a box around what the lanes below show. It only tells what the user does with it. */
export const TimeRangeOverview = observer(function TimeRangeOverview(props: TimeRangeOverviewProps) {
  const { lanes, mainBlocksView, resizing } = props;
  const strip = useRef<HTMLDivElement>(null);
  const [isPortHeld, setIsPortHeld] = useState(false);
  const fading = useRef<ReturnType<typeof setTimeout>>(undefined);
  useEffect(() => () => clearTimeout(fading.current), []);

  const getPortWidth = () => getPortWidthPixels(mainBlocksView, lanes.widthPixels);
  const xOf = ({ clientX }: { clientX: number }) =>
    maybeBoundingClientRect(strip.current)
      .map(({ left }) => clientX - left)
      .unwrapOrUndefined();

  return (
    <DragStrip
      stripRef={strip}
      onMouseDown={event => {
        const x = xOf(event);
        if (x === undefined) return;
        const left = getPortLeftPosition(mainBlocksView, lanes.widthPixels);
        if (x < left || x > left + getPortWidth()) props.onOverviewClick(x);
      }}
      onWheel={event => {
        const x = xOf(event);
        if (x !== undefined) props.onMouseWheel(event.deltaY, x, getPortWidth());
      }}
      onVarnDragStart={() => {
        clearTimeout(fading.current);
        setIsPortHeld(true);
        props.setIsDragging(true);
      }}
      onVarnDragEnd={() => {
        fading.current = setTimeout(() => setIsPortHeld(false), kPortFadesAfterMs);
        props.setIsDragging(false);
      }}
      onVarnDragScroll={movement => props.onOverviewDrag(movement, 0, getPortWidth())}
      onVarnDragZoom={movement => props.onOverviewDrag(0, movement, getPortWidth())}
    >
      {!resizing && <LaneRegions lanes={lanes} />}
      {lanes.data && <LaneDatas lanesData={lanes.data} />}
      {!resizing && lanes.annotations && (
        <LaneAnnotations
          model={lanes.annotations}
          showAnnotations={lanes.displayConfig.showAnnotations}
          clusterPadPix={kClusterPadPixels}
        />
      )}
      {!resizing && <Port lanes={lanes} mainBlocksView={mainBlocksView} isHeld={isPortHeld} />}
    </DragStrip>
  );
});

interface PortProps {
  lanes: OverviewChannelsModel;
  mainBlocksView: BlocksView;
  isHeld: boolean;
}

/** Moves with the main view. */
const Port = ({ lanes, mainBlocksView, isHeld }: PortProps) => (
  <PortBox
    data-testid="overview-port"
    $isHeld={isHeld}
    ref={placedBy<HTMLDivElement>(({ style }) => {
      const { widthPixels } = lanes;
      const width = getPortWidthPixels(mainBlocksView, widthPixels);
      style.width = `${width}px`;
      style.transform = `translateX(${getPortLeftPosition(mainBlocksView, widthPixels) - 1}px)`;
      style.opacity = width < widthPixels ? '1' : '0.2';
    })}
  />
);

type StripProps = ComponentProps<typeof Strip> & { stripRef: React.Ref<HTMLDivElement> };

const DragStrip = withScrollZoom('horizontal')(({ stripRef, ...rest }: StripProps) => (
  <Strip {...rest} ref={stripRef} {...hoverHelp(kHelp)} />
));

const Strip = styled.div`
  position: relative;
  overflow: hidden;
  background: ${({ theme }) => theme.background};
  cursor: all-scroll;
`;

const PortBox = styled.div<{ $isHeld: boolean }>`
  position: absolute;
  top: 0;
  left: 0;
  box-sizing: border-box;
  height: 100%;
  border: ${PORT_BORDER_PIXELS}px solid
    ${({ theme, $isHeld }) => ($isHeld ? theme.starkAccentColor : theme.otherColor('accent'))};
  border-radius: 3px;
  background: ${({ theme }) => theme.backgroundColor(0, 0.4)};
`;
