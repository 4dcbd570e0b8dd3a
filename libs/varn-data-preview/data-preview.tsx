/*
 * Draws a preview as a CSS grid, with the lanes in the row that takes the remaining height and the
 * optional strips above and below them. The model owns the state, and MobX observers draw again
 * when the observables they read change. Size flows the other way: the area of the lanes is
 * measured and handed to model.resize(), which takes the headers off the width. What
 * getPreviewParts() supplies is left out while it returns undefined, and nothing at all is drawn
 * until the model has been created.
 */
import { kNarrowThemedScrollbarWidth } from 'app/theme/theme-common';
import { kCompactScaleWidth } from 'libs/channel-header/channel-header-constants';
import { withDelayLoad } from 'libs/components/hoc/with-delay-load';
import { StyledText } from 'libs/components/text/styled-text';
import { GraphScale } from 'libs/graph-scale/graph-scale';
import type { ChannelView } from 'libs/varn-channels/channel-view';
import type { Channels } from 'libs/varn-channels/channels';
import { LaneDatas } from 'libs/varn-channels/lane-datas';
import { getScaleLength, getShownRange, getUnitOfNumbers } from 'libs/varn-channels/scale-values';
import { LanesSelection } from 'libs/varn-channels/selections/lanes-selection';
import styled from 'libs/varn-styled-components';
import { computed, runInAction } from 'mobx';
import { observer } from 'mobx-react-lite';
import { type PointerEvent, useCallback, useMemo } from 'react';
import type { DataPreviewBase } from './data-preview-base';
import type { PreviewChannelsModel } from './preview-channels-model';
import { kAnnotationBarHeight, kDeviceSignalPreviewHeight, kPreviewOverviewHeight } from './preview-constants';
import { getPreviewParts } from './preview-parts';

interface DataPreviewProps {
  model: DataPreviewBase;
  /** Shown in place of traces. */
  noDataReason?: string | undefined;
  className?: string;
}

export interface GridRow {
  /**
   * Becomes the name of a grid line, which the styled elements below refer to in grid-row. A new
   * name has to be given in both places.
   */
  name: string;
  /** In pixels; the rest of the room when absent. */
  height?: number;
}

/** What stands above and below the lanes, from top to bottom. */
export function gridRows(has: {
  hasOverview: boolean;
  hasAnnotationBar: boolean;
  timeAxisHeight: number;
  hasScrollbar: boolean;
}): GridRow[] {
  // The time axis keeps its row even when there is none to draw, with a height of 0; the other
  // optional rows are left out. With an overview, a scrollbar and an axis of 23 the heights are
  // 35, 23, the rest of the room, and the scrollbar's own.
  return [
    ...(has.hasOverview ? [{ name: 'overview', height: kPreviewOverviewHeight }] : []),
    ...(has.hasAnnotationBar ? [{ name: 'annotationBar', height: kAnnotationBarHeight }] : []),
    { name: 'time-axis', height: has.timeAxisHeight },
    { name: 'channelsRow' },
    ...(has.hasScrollbar ? [{ name: 'scrollbar', height: kNarrowThemedScrollbarWidth }] : []),
  ];
}

/**
 * An overview and the lanes give "[overview] 35px [channelsRow] minmax(0, 1fr)". The minimum of 0
 * lets the lanes' row become smaller than its content; a plain 1fr would not.
 */
const gridTemplate = (rows: readonly GridRow[]): string =>
  rows.map(({ name, height }) => `[${name}] ${height === undefined ? 'minmax(0, 1fr)' : `${height}px`}`).join(' ');

/** The lanes of a preview, in whatever room there is, with what else its options ask for. */
export const DataPreview = observer(function DataPreview({ model, noDataReason, className }: DataPreviewProps) {
  // Of these only main is observable. DataPreviewBase.create() sets it after the overview,
  // scrollbar and time axis, so the drawing that it sets off finds them in place.
  const { main, overview, scrollbar, timeAxis, options } = model;
  // React detaches and attaches a ref again when its function changes, so a new function in every
  // render would mean a new ResizeObserver each time. With main among the dependencies, another
  // main view is measured and sized anew.
  const givesSize = useCallback((area: HTMLDivElement) => followSize(area, model), [model, main]);
  // Not before the hook above, since React needs the same hooks in every render.
  if (!main) return null;
  const parts = getPreviewParts();
  const headerWidth = { left: main.headerWidth };
  // Being false without parts, it also spares the markup below a second check before it uses them.
  const hasAnnotations = parts !== undefined && (main.annotations?.annotations.items.size ?? 0) > 0;
  const rows = gridRows({
    hasOverview: overview !== undefined,
    hasAnnotationBar: hasAnnotations,
    timeAxisHeight: timeAxis && parts ? parts.timeAxisHeight : 0,
    hasScrollbar: scrollbar !== undefined,
  });
  // Inside the area later layers lie over earlier ones: regions and traces first, then the scales,
  // whose numbers reach over the traces, then headers of blocks, annotations, events and what
  // follows the pointer. This is why there are two layers of the same extent. A reason for missing
  // data replaces all of them, but the area around it is still measured.
  return (
    <Grid className={className} style={{ gridTemplateRows: gridTemplate(rows) }}>
      {overview && (
        <Overview>
          <Traces style={headerWidth}>{overview.data && <LaneDatas lanesData={overview.data} />}</Traces>
        </Overview>
      )}
      {hasAnnotations && (
        <Heads style={{ marginLeft: main.headerWidth }}>
          <parts.AnnotationBar lanes={main} />
        </Heads>
      )}
      {timeAxis && parts && (
        <Axis>
          <parts.TimeAxis model={timeAxis} headerWidth={main.headerWidth} />
        </Axis>
      )}
      <Area ref={givesSize}>
        {noDataReason ? (
          <Reason>{noDataReason}</Reason>
        ) : (
          <>
            <Traces style={headerWidth}>
              {main.options.showRegions && parts && <parts.Regions lanes={main} />}
              {main.data && <LaneDatas lanesData={main.data} />}
            </Traces>
            {main.lanes.map(lane => (
              <LaneScale key={lane.descriptorId} lane={lane} main={main} />
            ))}
            <Traces style={headerWidth} {...(options.hasCursorTrackers && followPointer(main))}>
              {parts && <parts.BlockHeaders lanes={main} />}
              {hasAnnotations && <parts.Annotations lanes={main} />}
              {parts && <parts.Events lanes={main} />}
              {options.interactive && parts && <parts.Pointer channels={main} />}
              {options.interactive && <LanesSelection lanes={main} />}
              {options.hasCursorTrackers && parts && <parts.Trackers channelsPane={main} />}
            </Traces>
          </>
        )}
      </Area>
      {scrollbar && parts && (
        <Bar>
          <parts.Scrollbar scrollbar={scrollbar} />
        </Bar>
      )}
    </Grid>
  );
});

/** For the values under it. */
function followPointer(lanes: PreviewChannelsModel) {
  const setOver = (isOver: boolean) =>
    runInAction(() => {
      lanes.isMouseOver = isOver;
    });
  return {
    onPointerMove({ currentTarget, clientX, clientY }: PointerEvent) {
      // Relative to the layer, which begins where the lane headers end: with its left edge at 100,
      // a pointer at 130 is at x = 30 over the traces.
      const { left, top } = currentTarget.getBoundingClientRect();
      lanes.blocksView.cursorPosition = { x: clientX - left, y: clientY - top };
      // After the position, so that whatever reacts to it finds the position of this event, and
      // not with every move.
      if (!lanes.isMouseOver) setOver(true);
    },
    onPointerLeave: () => setOver(false),
  };
}

/** Whole pixels only, and only when they change: the lanes would grow by a part of one with every report. */
function followSize(area: HTMLDivElement, model: DataPreviewBase): () => void {
  // Lets the first report through even if the size fits already, because model.resize() also
  // settles the promise of waitForInitialSize().
  let hasResized = false;
  const resize = ({ width, height }: { width: number; height: number }) => {
    const { main, options } = model;
    if (!main) return;
    // The lanes keep their width without the headers, while the area is measured with them.
    const shownWidth = main.widthPixels + main.headerWidth;
    const shownHeight = main.layoutInteractivity.visibleChannelsHeight;
    // An area 300.6 wide is handed on as 300. A further report of 300.6 differs by 0.6 and is
    // dropped; one of 301.2 differs by 1.2 and is handed on as 301.
    const hasChanged = Math.abs(width - shownWidth) >= 1 || Math.abs(height - shownHeight) >= 1;
    if (!hasChanged && !options.fixedSize && hasResized) return;
    model.resize(Math.floor(width), Math.floor(height));
    hasResized = true;
  };
  const observer = new ResizeObserver(entries => {
    for (const { contentRect } of entries) resize(contentRect);
  });
  observer.observe(area);
  // The observer reports only later, so the first size is taken here. The area has no border or
  // padding, hence its outer box and the observer's content box agree.
  resize(area.getBoundingClientRect());
  // The cleanup of the ref: an area that is gone is no longer watched.
  return () => observer.disconnect();
}

/** For panels that are to open at once. */
export const DelayLoadDataPreview = withDelayLoad()((props: DataPreviewProps & { readyToDisplayContent?: boolean }) => (
  <DataPreview {...props} />
));

interface DataPreviewPlaceholderProps {
  title: string;
  message: string;
  /** A length. */
  previewHeight?: number | string;
}

/** Stands where a preview has nothing to show yet. */
export const DataPreviewPlaceholder = ({
  title,
  message,
  previewHeight = kDeviceSignalPreviewHeight,
}: DataPreviewPlaceholderProps) => (
  <Placeholder style={{ minHeight: previewHeight }}>
    <StyledText styleName="MessageTitle">{title}</StyledText>
    <StyledText styleName="MessageBody">{message}</StyledText>
  </Placeholder>
);

interface LaneScaleProps {
  lane: ChannelView;
  main: Channels;
}

/** The unit, and the numbers over the traces. */
const LaneScale = observer(function LaneScale({ lane, main }: LaneScaleProps) {
  // With the traces the view moves on in every frame, its first and last block seldom.
  const block = useMemo(
    () => computed(() => main.blocksView.scrollable?.blockContainingUnitsAtLeft ?? 0),
    [main],
  ).get();
  const { scale, topPixel, height } = lane;
  // Without a range the scale gets neither a top nor a bottom value.
  const shown = getShownRange(scale, block);
  return (
    <Header style={{ top: topPixel, width: main.headerWidth, height }}>
      <Unit>{getUnitOfNumbers(scale, block)}</Unit>
      <Scale>
        <GraphScale
          orientation="vertical"
          side="right"
          showLabels
          compact
          width={kCompactScaleWidth}
          topValue={shown?.max}
          bottomValue={shown?.min}
          sizeInPixels={getScaleLength(scale)}
        />
      </Scale>
    </Header>
  );
});

/**
 * A flex item does not by default shrink below the size of its content; the minimums of 0 allow
 * it.
 */
const Grid = styled.div`
  display: grid;
  flex: 1;
  min-width: 0;
  min-height: 0;
`;

/**
 * Positioned, so that the traces in it are placed against this strip.
 */
const Overview = styled.div`
  position: relative;
  grid-row: overview;
  border-bottom: 1px solid ${({ theme }) => theme.panelBorder};
  background: ${({ theme }) => theme.background};
`;

const Heads = styled.div`
  grid-row: annotationBar;
  min-width: 0;
`;

const Axis = styled.div`
  grid-row: time-axis;
  min-width: 0;
`;

const Bar = styled.div`
  display: flex;
  grid-row: scrollbar;
  min-width: 0;
`;

const Placeholder = styled.div`
  display: flex;
  flex-direction: column;
  align-items: center;
  justify-content: center;
  box-sizing: border-box;
  width: 100%;
  border: 1px solid ${({ theme }) => theme.panelBorder};
`;

/**
 * Lanes and scales are placed absolutely in it and add nothing to its size. Otherwise the size
 * given to the lanes could change the size that is measured, and each resize could bring on the
 * next.
 */
const Area = styled.div`
  position: relative;
  grid-row: channelsRow;
  min-width: 0;
  min-height: 0;
  overflow: hidden;
  background: ${({ theme }) => theme.background};
`;

/**
 * The left edge is missing here because it depends on the model: the width of the headers is set
 * inline.
 */
const Traces = styled.div`
  position: absolute;
  top: 0;
  right: 0;
  bottom: 0;
`;

const Header = styled.div`
  position: absolute;
  left: 0;
  display: flex;
  align-items: center;
  background: ${({ theme }) => theme.backgroundColor(2)};
  /* Its numbers reach over the traces, but not over the scale of the next block. */
  isolation: isolate;
`;

const Scale = styled.div`
  position: absolute;
  top: 0;
  right: 0;
  width: ${kCompactScaleWidth}px;
  height: 100%;
`;

/**
 * Vertical text runs downwards; the half turn makes it read from bottom to top.
 */
const Unit = styled.span`
  color: ${({ theme }) => theme.textColor(1)};
  font-size: 10px;
  white-space: nowrap;
  writing-mode: vertical-rl;
  text-orientation: sideways; /* else letters that are written downwards would stand on their heads */
  transform: rotate(180deg);
`;

const Reason = styled.div`
  display: flex;
  align-items: center;
  justify-content: center;
  height: 100%;
  padding: 12px;
  color: ${({ theme }) => theme.textColor(2)};
  text-align: center;
`;
