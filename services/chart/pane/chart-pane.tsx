/*
 * Stacks the layers of the lanes over one another and sets the scroll and zoom controls around
 * them. Size comes from outside: followSize measures the wrapper and gives the lanes what the
 * headers leave. The vertical place is kept in layoutInteractivity, to which wheel, scrollbar and
 * browser scrolls report and from which the content and the readouts are placed. Time is kept in
 * blocksView, which the buttons and the bar at the bottom move. Places that change with a scroll
 * are read in callbacks or small observers, so that the pane itself need not be drawn again.
 */
import { kDefaultThemedScrollbarWidth } from 'app/theme/theme-common';
import type { BlocksViewScrollbar } from 'libs/blocks-view/blocks-view-scrollbar';
import DetachedScrollbar from 'libs/components/detached-scrollbar';
import type { DragOperation } from 'libs/components/hoc/drag-drop-store';
import type { ChannelsAnnotations } from 'libs/varn-channels/annotations/channels-annotations';
import type { StandardChannelsModel } from 'libs/varn-channels/interactivity/standard-channels-model';
import { LaneDatas } from 'libs/varn-channels/lane-datas';
import { Delta } from 'libs/varn-delta/components/delta';
import { deltaDropSupport } from 'libs/varn-delta/delta-drag-item';
import { hoverHelp } from 'libs/varn-help';
import styled from 'libs/varn-styled-components';
import { observer } from 'mobx-react-lite';
import { type CSSProperties, type MouseEvent, type ReactNode, type UIEvent, useCallback } from 'react';
import { ChannelTrackers } from 'services/trace-trackers/channel-trackers';
import type { Box } from 'services/trace-trackers/label-places';
import { ActiveRegionLegends, hasLegends } from './active-region-legends';
import { ChannelSeparators } from './channel-separators';
import { getNamesBesideLine } from './components/annotations/annotation-label';
import { getHangingNames } from './components/annotations/label-space';
import { LaneAnnotations } from './components/annotations/lane-annotations';
import { type EventsModel, EventsRenderer } from './components/events/channel-events';
import { InteractiveLanesElements, LaneHelpContent } from './components/interactive-lanes-elements';
import { BlockHeaders } from './components/lanes/block-headers';
import { Lanes } from './components/lanes/lanes';
import { SelectionDuration, SelectionGround } from './components/lanes/lanes-selection-place';
import { isSignalDrag } from './components/lanes/subject-channel-group';
import { TimeGrid } from './components/lanes/time-grid';
import { kSmallNudge, nudgeScroll, SizedPaneScrollbar, zoomAroundSelection } from './components/pane-scrollbar';
import { placedBy } from './components/placed-by';
import { LaneRegions, RegionNames } from './components/regions';
import type { TimeAxisModel } from './components/time-axis/models/time-axis';
import { useComputed } from './components/use-computed';
import { dragResponder } from './drag-responder';
import { ZoomButtons } from './zoom-buttons';

interface ChartPaneProps {
  lanes: StandardChannelsModel;
  /** The lanes may be higher than the pane. */
  scrollable: boolean;
  /** Those of the chart, for the hairlines and for the bar below the lanes. */
  timeAxis?: TimeAxisModel | undefined;
  /**
   * Without it the bottom bar holds only the zoom buttons.
   */
  scrollbar?: BlocksViewScrollbar | undefined;
  /** Over the data of all lanes. */
  children?: ReactNode;
}

/** The lanes of a chart, which take whatever room there is, and the controls that move and zoom them. */
export const ChartPane = observer(function ChartPane(props: ChartPaneProps) {
  const { lanes, scrollable, timeAxis, scrollbar, children } = props;
  const { blocksView, headerPlusSubjectStripWidth: headerWidth, layoutInteractivity: layout } = lanes;
  // The function must stay the same from one drawing to the next. React would otherwise detach and
  // attach the ref each time, which ends the size observer and starts another.
  const givesSize = useCallback((wrapper: HTMLDivElement) => followSize(wrapper, lanes), [lanes]);
  // Setting scrollTop below raises this event too, and the browser may round the value. If the
  // layout says 80.4 and the element 80, the difference of 0.4 is ignored and the layout keeps its
  // number.
  const scroll = ({ currentTarget }: UIEvent) => {
    // Only where the browser has scrolled by itself, as to a control that got the focus.
    if (Math.abs(currentTarget.scrollTop - layout.scrollTop) >= 1) layout.onScrollY(currentTarget.scrollTop);
  };
  return (
    <Column>
      <Row>
        <LanesWrapper ref={givesSize}>
          <Scroller
            onScroll={scroll}
            ref={placedBy<HTMLDivElement>(element => {
              // First the height: a lane may be scrolled to a place that it has only now.
              const content = element.firstElementChild as HTMLElement;
              // Lanes of 700 pixels in a pane of 400 make the content 700 high. The 0 leaves it at
              // the height of the pane. Content has to remain the first child of the scroller,
              // since it is found by that.
              content.style.minHeight = `${scrollable ? layout.channelsHeightPixels : 0}px`;
              element.scrollTop = layout.scrollTop;
            })}
          >
            <Content>
              <DataPlace style={{ left: headerWidth }}>
                {timeAxis && <TimeGrid timeAxis={timeAxis} />}
                <LaneRegions lanes={lanes} interactive />
                <SelectionGround lanes={lanes} />
                {lanes.data && <LaneDatas lanesData={lanes.data} />}
              </DataPlace>
              <Lanes model={lanes} />
              <DataPlace style={{ left: headerWidth, pointerEvents: 'none' }}>
                <BlockHeaders channels={lanes} />
                {lanes.events?.state && <EventsRenderer eventsModel={lanes.events.state as EventsModel} />}
              </DataPlace>
              <PointerPlace lanes={lanes} left={headerWidth} scrollLanes={deltaY => layout.onMouseWheel(deltaY)}>
                <FillingLayer channels={lanes}>
                  <SelectionDuration lanes={lanes} />
                  {lanes.annotations && <AnnotationLines lanes={lanes} model={lanes.annotations} />}
                  <RegionNames lanes={lanes} />
                  {hasLegends(lanes.regions) && <ActiveRegionLegends model={lanes.regions} />}
                  <ChannelSeparators model={lanes} interactive />
                </FillingLayer>
              </PointerPlace>
              <DeltaPlace style={{ left: headerWidth }}>
                <Delta channels={lanes} blocksView={blocksView} />
              </DeltaPlace>
            </Content>
          </Scroller>
          <ReadoutsPlace style={{ left: headerWidth }}>
            <ScrolledWithLanes
              ref={placedBy<HTMLDivElement>(({ style }) => {
                // The readouts stand outside the scroller, so they have to be moved by hand: at a
                // scrollTop of 120 they begin 120 pixels above the pane.
                style.top = `${-layout.scrollTop}px`;
                // The same height as the content of the scroller, so that places in the lanes mean
                // the same in both.
                style.minHeight = `${scrollable ? layout.channelsHeightPixels : 0}px`;
              })}
            >
              <ChannelTrackers channelsPane={lanes} getTaken={() => getNamesInLanes(lanes)} />
            </ScrolledWithLanes>
          </ReadoutsPlace>
          {children && <DataPlace style={{ left: headerWidth }}>{children}</DataPlace>}
        </LanesWrapper>
        <LanesScrollbar lanes={lanes} />
      </Row>
      <BottomBar>
        <Buttons style={{ width: headerWidth }}>
          <LanesZoomButtons lanes={lanes} />
        </Buttons>
        {scrollbar && <SizedPaneScrollbar blocksViewScrollbar={scrollbar} />}
      </BottomBar>
    </Column>
  );
});

/** The names of annotations stay readable under the values at the pointer. */
function getNamesInLanes({ annotations, displayConfig, layoutInteractivity }: StandardChannelsModel): Box[] {
  if (!annotations) return [];
  const areHanging = displayConfig.showAnnotations && displayConfig.annotationLabelState === 'vertical';
  // The bar from which these names hang does not scroll with the lanes, so their boxes depend on
  // how far the lanes are scrolled.
  const hanging = areHanging ? getHangingNames(annotations, layoutInteractivity.scrollTop) : [];
  return [...getNamesBesideLine(annotations), ...hanging];
}

/** Gives the lanes the room that their wrapper has, at once and whenever it changes. */
function followSize(wrapper: HTMLDivElement, lanes: StandardChannelsModel): () => void {
  // The scrollbar stands beside the wrapper.
  const resize = ({ width, height }: { width: number; height: number }) =>
    lanes.resize(Math.max(0, width - lanes.headerPlusSubjectStripWidth), height);
  const observer = new ResizeObserver(entries => {
    for (const { contentRect } of entries) resize(contentRect);
  });
  observer.observe(wrapper);
  // The observer reports only later, and the lanes need a size now. A wrapper of 430 pixels with
  // headers of 130 gives them 300.
  resize(wrapper.getBoundingClientRect());
  // React calls this when the wrapper goes away or the lanes are replaced, so that an old model
  // gets no more sizes.
  return () => observer.disconnect();
}

interface LanesProps {
  lanes: StandardChannelsModel;
}

/**
 * Reads the display settings in an observer of its own, so that switching the annotations draws
 * the lines and not the whole pane.
 */
const AnnotationLines = observer(function AnnotationLines({
  lanes,
  model,
}: LanesProps & { model: ChannelsAnnotations }) {
  return (
    <LaneAnnotations
      model={model}
      interactive
      showAnnotations={lanes.displayConfig.showAnnotations}
      clusterPadPix={0}
    />
  );
});

/**
 * This one does read scrollTop while it is drawn. Kept apart, it alone is drawn again for a
 * vertical scroll; ChartPane reads the value only in callbacks.
 */
const LanesScrollbar = observer(function LanesScrollbar({ lanes: { layoutInteractivity: layout } }: LanesProps) {
  return (
    <DetachedScrollbar
      narrow
      direction="vertical"
      position={layout.scrollTop}
      max={layout.channelsHeightPixels}
      onScroll={offset => layout.onScrollY(offset)}
    />
  );
});

const LanesZoomButtons = observer(function LanesZoomButtons({ lanes }: LanesProps) {
  const { blocksView } = lanes;
  // Read through useComputed, so that a scroll, which leaves the answer as it is, does not draw
  // the buttons again.
  const hasData = useComputed(blocksView, view => view.hasData);
  return (
    <ZoomButtons
      orientation="horizontal"
      disabled={!hasData}
      onNavClick={direction => nudgeScroll(direction, blocksView, kSmallNudge)}
      onZoomInClick={event => zoom('in', event, lanes)}
      onZoomOutClick={event => zoom('out', event, lanes)}
      onZoom100={() => blocksView.scrollable?.zoomTo(1)}
    />
  );
});

/**
 * With Alt the selection is the centre. Without a selection Alt makes no difference to the
 * buttons, whereas the keys with Alt then do nothing.
 */
function zoom(
  direction: 'in' | 'out',
  { altKey }: MouseEvent,
  { blocksView, shownSelection }: StandardChannelsModel,
): void {
  if (altKey && shownSelection) zoomAroundSelection(direction, blocksView, shownSelection);
  else if (direction === 'in') blocksView.scrollable?.uaHorizontalZoomIn();
  else blocksView.scrollable?.uaHorizontalZoomOut();
}

interface PointerPlaceProps extends LanesProps {
  /** In pixels. */
  left: number;
  /**
   * Called only while Ctrl is held. A wheel turn without it is not taken here.
   */
  scrollLanes(deltaY: number): void;
  /**
   * ChartPane gives none. It is the way for the drag responder to switch off pointer events during
   * a drag, so it has to reach the element.
   */
  style?: CSSProperties;
  children?: ReactNode;
}

/**
 * The responder finds supportsDropForItem on the component itself, hence Object.assign. This layer
 * covers the lanes, and would catch the drop if it did not let such a drag through. In its style
 * left comes last, so that nothing handed in can move the layer off the data.
 */
const PointerPlace = dragResponder()(
  Object.assign(
    ({ lanes, left, scrollLanes, style, children }: PointerPlaceProps) => (
      <PointerArea
        style={{ ...style, left }}
        onWheel={event => event.ctrlKey && scrollLanes(event.deltaY)}
        {...hoverHelp(<LaneHelpContent lanes={lanes} />)}
      >
        {children}
      </PointerArea>
    ),
    {
      displayName: 'PointerPlace',
      // Both are dropped on the lanes beneath.
      supportsDropForItem: (operation: DragOperation) => isSignalDrag(operation) || deltaDropSupport(operation),
    },
  ),
);

/**
 * Column and Row both need the zero minimum. Otherwise high lanes could stretch them and push the
 * bottom bar out of view.
 */
const Column = styled.div`
  display: flex;
  flex: 1;
  flex-direction: column;
  min-height: 0;
`;

const Row = styled.div`
  display: flex;
  flex: 1;
  min-height: 0;
  background: ${({ theme }) => theme.background};
`;

/**
 * Has neither padding nor border, and followSize relies on it: the content box from the observer
 * and the outer box of the first measurement are then the same size.
 */
const LanesWrapper = styled.div`
  position: relative;
  flex: 1;
  min-width: 0;
`;

/**
 * Shows no scrollbar of the browser but can still be scrolled by code; LanesScrollbar stands
 * beside it instead.
 */
const Scroller = styled.div`
  position: absolute;
  inset: 0;
  overflow: hidden;
`;

/** Its layers, from below: the ground and the traces, the pointer (2), lane headers with their numbers over the data (3). */
const Content = styled.div`
  position: relative;
  height: 100%;
  isolation: isolate;
`;

/**
 * Has no left of its own: each use gives the width of the headers. What reaches beyond is cut off,
 * so traces do not run under the headers.
 */
const DataPlace = styled.div`
  position: absolute;
  top: 0;
  right: 0;
  bottom: 0;
  overflow: hidden;
`;

/**
 * Reaches from the top to the bottom of the content, so the part of the lanes that is scrolled out
 * of view is covered as well.
 */
const PointerArea = styled(DataPlace)`
  z-index: 2;
`;

/** Over all that stands in the lanes, and over names that hang into them from the bar above. */
const ReadoutsPlace = styled(DataPlace)`
  z-index: 2;
  pointer-events: none;
`;

/**
 * Its top and its minimum height are set in ChartPane, and need the absolute position to take
 * effect as an offset.
 */
const ScrolledWithLanes = styled.div`
  position: absolute;
  width: 100%;
  height: 100%;
`;

/** Its head is dragged by itself, and must not begin a drag in the lanes. */
const DeltaPlace = styled(DataPlace)`
  z-index: 4;
  pointer-events: none;
`;

const FillingLayer = styled(InteractiveLanesElements)`
  height: 100%;
`;

/**
 * As high as a scrollbar of the theme is wide, which makes room for exactly the horizontal bar.
 */
const BottomBar = styled.div`
  display: flex;
  flex: none;
  height: ${kDefaultThemedScrollbarWidth}px;
  border-top: 1px solid ${({ theme }) => theme.chromeBorderColor};
  background: ${({ theme }) => theme.chromeColor};
`;

/**
 * Must not shrink: with the width of the headers, it lets the scrollbar begin where the data
 * begins.
 */
const Buttons = styled.div`
  display: flex;
  flex: none;
`;
