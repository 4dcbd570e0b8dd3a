/*
 * Shows the regions of a lanes area in two layers: a canvas on which a painter fills the visible
 * regions, and above it boxes with handles for the active one. React only mounts the canvas; from
 * then on a MobX autorun paints it whenever the region data it reads or its own size changes. In
 * interactive use the active region gets one box for each place that the model reports. Those
 * boxes have no background of their own, because the canvas has already filled them, while a box
 * used without that flag fills itself.
 */
import { rgbToCss } from 'libs/color/utility';
import type { Channels } from 'libs/varn-channels/channels';
import { withSidebarProperties } from 'libs/varn-layout/components/hoc/with-sidebar-properties';
import { ChannelsRegions, kDragbarHeightPixels, kRegionHandleWidthPixels } from 'libs/varn-regions/lanes-regions';
import type { ReadonlyRegion } from 'libs/varn-regions/readonly-region';
import styled, { useTheme } from 'libs/varn-styled-components';
import { autorun, createAtom } from 'mobx';
import { observer } from 'mobx-react-lite';
import { useCallback } from 'react';
import { makeRegionsPainter } from './paint-regions';

interface LaneRegionsProps {
  lanes: Channels;
  /** Shows the active region with what it is moved by. */
  interactive?: boolean;
}

/** The regions of a lanes area. It fills its container, below the traces. */
export const LaneRegions = observer(function LaneRegions({ lanes, interactive = false }: LaneRegionsProps) {
  // Regions of another class give nothing here, and the check also narrows the type for the two
  // components below.
  const { regions, displayConfig } = lanes;
  // The overview does without the active region, which the lanes always show.
  if (!(regions instanceof ChannelsRegions) || !(interactive || displayConfig.showRegions)) return null;
  return (
    <>
      <LaneRegionsCanvas model={regions} />
      {interactive && <ActiveLaneRegion model={regions} />}
    </>
  );
});

export const LaneRegionsCanvas = observer(function LaneRegionsCanvas({ model }: { model: ChannelsRegions }) {
  // React detaches and attaches a ref again whenever the function is a new one. Kept per model, it
  // lets the observer, the painter and its memory of the last frame outlive a render; another
  // model starts them afresh.
  const keepsPainted = useCallback((canvas: HTMLCanvasElement) => keepPainted(canvas, model), [model]);
  const { widthPixels, layoutInteractivity } = model.lanes;
  // Without a width or a height there is no canvas at all. Once both are there it mounts anew, and
  // the ref sets up its painting again.
  if (widthPixels === 0 || layoutInteractivity.channelsHeightPixels === 0) return null;
  return (
    <Area data-testid="channel-regions-area">
      <FillingCanvas ref={keepsPainted} />
    </Area>
  );
});

/**
 * Runs when the canvas is attached, and the autorun paints at once. The answer is the cleanup of
 * the ref: without it the autorun would go on painting a canvas that has left the page.
 */
function keepPainted(canvas: HTMLCanvasElement, model: ChannelsRegions): () => void {
  // MobX cannot see the size of an element, so this atom stands for it: the observer reports a
  // change, and the autorun that has read the atom runs again.
  const size = createAtom('size of the regions canvas');
  const observer = new ResizeObserver(() => size.reportChanged());
  observer.observe(canvas);
  const paint = makeRegionsPainter(canvas, model);
  const stopPainting = autorun(() => {
    // Has to be read inside the autorun, or a resize would not lead to a new painting; the painter
    // itself reads only the plain size of the canvas.
    size.reportObserved();
    paint();
  });
  return () => {
    observer.disconnect();
    stopPainting();
  };
}

/** One frame for each run of lanes that the region covers. */
const ActiveLaneRegion = observer(function ActiveLaneRegion({ model }: { model: ChannelsRegions }) {
  const region = model.activeRegion;
  if (!region) return null;
  return model
    .getPositioningForRegion(region)
    .map(place => (
      <LaneRegion
        key={place.top}
        {...place}
        region={region}
        selected
        hovering={false}
        interactive
        focused={model.isRegionsEditActive()}
        isPainted
      />
    ));
});

interface LaneRegionProps {
  width: number;
  left: number;
  height?: number;
  top?: number;
  region: ReadonlyRegion;
  selected: boolean;
  hovering: boolean;
  interactive: boolean;
  focused: boolean;
  /** The canvas has filled it. */
  isPainted?: boolean;
}

/** One region as a box, in pixels of the lanes area. Its name stands over the traces. */
export const LaneRegion = observer(function LaneRegion(props: LaneRegionProps) {
  const { width, left, height, top, region, selected, hovering, interactive, focused, isPainted } = props;
  const theme = useTheme();
  // Matters only to a box that fills itself; with isPainted set the background is left out and
  // this value goes unused.
  const opacity = interactive ? theme.chartRegionHighlightOpacity : theme.overviewRegionHighlightOpacity;
  const { displayColor, editable } = region;
  return (
    <Place
      data-testid={selected ? 'editing-region' : ''}
      style={{ left, width, top, height, background: isPainted ? undefined : rgbToCss(displayColor, opacity) }}
    >
      <Frame propertiesType="focus-only" isFocused={focused} asBorder>
        {selected && editable && (
          <DragBar data-testid="selected-dragbar" style={{ background: rgbToCss(displayColor, 0.6) }} />
        )}
        {editable && <LaneRegionHandles color={rgbToCss(displayColor)} hovering={hovering} selected={selected} />}
      </Frame>
    </Place>
  );
});

interface LaneRegionHandlesProps {
  color: string;
  hovering: boolean;
  selected: boolean;
}

/**
 * With neither flag set the result is false, which React draws as nothing.
 */
const LaneRegionHandles = ({ color, hovering, selected }: LaneRegionHandlesProps) =>
  (hovering || selected) && (
    <>
      <Handle style={{ left: 0, background: color }} />
      <Handle style={{ right: 0, background: color }} />
    </>
  );

const Frame = withSidebarProperties()(({ children }: { children?: React.ReactNode }) => <Content>{children}</Content>);

const Area = styled.div`
  position: absolute;
  inset: 0;
`;

const FillingCanvas = styled.canvas`
  display: block;
  width: 100%;
  height: 100%;
`;

const Place = styled.div`
  display: flex;
  position: absolute;
`;

/**
 * The bar and the handles are placed against this box, and whatever reaches beyond it is cut off.
 */
const Content = styled.div`
  position: relative;
  flex: 1;
  min-width: 0;
  overflow: hidden;
`;

const DragBar = styled.div`
  position: absolute;
  top: 0;
  right: 0;
  left: 0;
  height: ${kDragbarHeightPixels}px;
`;

const Handle = styled.div`
  position: absolute;
  top: 0;
  bottom: 0;
  width: ${kRegionHandleWidthPixels}px;
  opacity: 0.8;
`;
