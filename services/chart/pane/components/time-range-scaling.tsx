import { getUserPreferencesStore } from 'app/user-preferences/user-preferences-store';
import type { BlocksView } from 'libs/blocks-view/blocks-view';
import { ScrollOrigin } from 'libs/blocks-view/scroll-origin';
import { observesResize } from 'libs/components/hoc/observes-resize';
import { ResizableContext } from 'libs/components/hoc/resizable';
import type { Size2d } from 'libs/geometry';
import type { OverviewChannelsModel } from 'libs/varn-channels/interactivity/standard-channels-model';
import styled from 'libs/varn-styled-components';
import { observer } from 'mobx-react-lite';
import { useContext, useEffect, useRef } from 'react';
import { TimeRangeOverview } from './time-range-overview';

const ZOOM_VALUE_WIDTH_PIXELS = 60;
const kZoomValuePadding = 3;

interface TimeRangeScalingProps {
  lanes: OverviewChannelsModel;
  /** That of the lanes below. */
  mainBlocksView: BlocksView;
  /** In pixels. */
  heightPix: number;
  overviewIsDraggingChanged?(isDragging: boolean): void;
  size?: Size2d;
  className?: string;
}

/** The overview as a control of the main view, with the main view's zoom beside it for those who want to see it. */
export const TimeRangeScaling = observer(function TimeRangeScaling(props: TimeRangeScalingProps) {
  const { lanes, mainBlocksView, heightPix, overviewIsDraggingChanged, size } = props;
  const resizing = useContext(ResizableContext);
  const showsZoom = getUserPreferencesStore().getUserPreference('showChartZoomReadout') === true;
  const beside = showsZoom ? ZOOM_VALUE_WIDTH_PIXELS + 2 * kZoomValuePadding : 0;
  const stripWidth = size ? Math.max(1, size.w - beside) : 1;

  // The chart gives the overview the whole width. Beside the zoom it has less, and must show the whole recording there; once
  // the zoom is gone, it takes the room back.
  const { widthPixels } = lanes;
  const wasNarrowed = useRef(false);
  useEffect(() => {
    const isOurs = showsZoom || wasNarrowed.current;
    wasNarrowed.current = showsZoom;
    if (isOurs && size && Math.abs(widthPixels - stripWidth) >= 1) lanes.resize(stripWidth, heightPix);
  }, [showsZoom, size, widthPixels, stripWidth, lanes, heightPix]);

  return (
    <Band style={{ height: heightPix }}>
      <StripPlace>
        <TimeRangeOverview
          lanes={lanes}
          mainBlocksView={mainBlocksView}
          resizing={resizing}
          setIsDragging={isDragging => overviewIsDraggingChanged?.(isDragging)}
          {...makeOverviewHandlers(lanes.blocksView, mainBlocksView, stripWidth)}
        />
      </StripPlace>
      {showsZoom && <ZoomValue mainBlocksView={mainBlocksView} />}
    </Band>
  );
});

/** Turns what is done in the strip into steps of the main view. Lengths are in pixels of the strip. */
export const makeOverviewHandlers = (
  overview: Pick<BlocksView, 'blockPixelMap'>,
  { scrollable, width }: Pick<BlocksView, 'scrollable' | 'width'>,
  stripWidth: number,
) => ({
  onMouseWheel(delta: number, x: number): void {
    scrollable?.uaMouseWheelZoomAboutPoint(delta, overview.blockPixelMap.virtualPixToTickPos(x));
  },
  onOverviewClick(x: number): void {
    if (!scrollable) return;
    const worldLength = scrollable.blockPixelMap.getWorldLengthInVirtualPixels();
    scrollable.uaSetLeftEdge((x / stripWidth) * worldLength - width / 2, ScrollOrigin.UserDriven);
  },
  /** A drag along the whole strip scrolls by one width of the main view. */
  onOverviewDrag(deltaX: number, deltaY: number): void {
    scrollable?.uaDragZoomScrollAboutPoint((deltaX * width) / stripWidth, deltaY, Math.floor(width / 2));
  },
});

const ZoomValue = observer(function ZoomValue({ mainBlocksView }: { mainBlocksView: BlocksView }) {
  return <ZoomBox>{getZoomFactorText(mainBlocksView.blockPixelMap.ticksPerPixel)}</ZoomBox>;
});

export function getZoomFactorText(ticksPerPixel: number): string {
  const decimals = Number.isInteger(ticksPerPixel) ? 0 : 2;
  if (ticksPerPixel < 1) return `x${(1 / ticksPerPixel).toFixed(decimals)}`;
  if (ticksPerPixel < 1000) return `${ticksPerPixel.toFixed(decimals)}:1`;
  return `${(ticksPerPixel / 1000).toFixed(decimals)}k:1`;
}

export const SizedTimeRangeScaling = observesResize<TimeRangeScalingProps>()(TimeRangeScaling);

const Band = styled.div`
  display: flex;
  width: 100%;
`;

const StripPlace = styled.div`
  flex: 1;
  min-width: 0;
`;

const ZoomBox = styled.div`
  display: flex;
  flex: none;
  align-items: center;
  justify-content: center;
  width: ${ZOOM_VALUE_WIDTH_PIXELS}px;
  padding: 0 ${kZoomValuePadding}px;
  background: ${({ theme }) => theme.backgroundColor(8)};
  color: ${({ theme }) => theme.foreground};
  font-variant-numeric: tabular-nums;
`;
