/** The value scale of a lane, by which users move and stretch what the lane shows. */
import { kLabelContainerWidthPixels } from 'libs/channel-header/channel-header-constants';
import type { Dataset } from 'libs/chart-dataset/dataset';
import { GraphScale, type GraphScaleProps } from 'libs/graph-scale/graph-scale';
import { localise } from 'libs/localisation/localise';
import type { ChannelScale } from 'libs/varn-channels/channel-scale';
import { getScaleLength, getShownRange, getUnitOfNumbers } from 'libs/varn-channels/scale-values';
import { HelpContent, hoverHelp } from 'libs/varn-help';
import styled from 'libs/varn-styled-components';
import { observer } from 'mobx-react-lite';
import { type CSSProperties, useRef, type WheelEvent } from 'react';
import { withScrollZoom } from '../../drag/with-scroll-zoom';

/** Of the pointer's way. The traces stay under it. */
export const kScrollSlowdownFactor = 1;
/** Part of the range for each pixel beyond the first. */
export const kZoomSlowdownFactor = 0.02;

const kTooltip = localise('chart-scale.tooltip', 'Scale: double click to autoscale; drag to adjust');

const ChartScaleHelpContent = (
  <HelpContent
    title="Scale"
    content={[
      { icon: 'drag-vertical', content: 'Drag up and down to move the signals.' },
      { icon: 'drag-horizontal', content: 'Drag left and right to change the range.' },
      { icon: 'doubleclick', content: 'Double click to autoscale.' },
    ]}
  />
);

interface ChartScaleProps {
  scale: ChannelScale;
  blockIndex: number;
  dataset: Dataset;
  /** In pixels. */
  width: number;
  closerIndicators?: boolean;
  /** As in a lane header: the scale is then compact. */
  unitsPositionedOutsideScale?: boolean;
  className?: string;
}

export const ChartScale = observer(function ChartScale({ className, ...props }: ChartScaleProps) {
  const { scale, dataset, width } = props;
  const element = useRef<HTMLDivElement>(null);
  const hasBlocks = dataset.getNumberOfBlocks() > 0;
  const onWheel = ({ ctrlKey, clientY, deltaY }: WheelEvent) => {
    if (ctrlKey || !element.current) return;
    scale.mouseWheelScroll(clientY - element.current.getBoundingClientRect().top, deltaY);
  };
  return (
    <Place
      ref={element}
      className={className}
      style={{ width }}
      title={hasBlocks ? kTooltip : undefined}
      onWheel={onWheel}
      {...hoverHelp(ChartScaleHelpContent)}
    >
      {hasBlocks && <HoveredChartScale {...props} />}
    </Place>
  );
});

const HoveredChartScale = observer(function HoveredChartScale(props: ChartScaleProps) {
  const { scale, blockIndex, width, closerIndicators, unitsPositionedOutsideScale = false } = props;
  const defaultRange = scale.getDefaultRange(blockIndex).unwrapOrUndefined();
  const shown = getShownRange(scale, blockIndex);
  return (
    <>
      {!unitsPositionedOutsideScale && (
        <UnitStrip>
          {defaultRange && <UprightUnit>{getUnitOfNumbers(scale, blockIndex, closerIndicators)}</UprightUnit>}
        </UnitStrip>
      )}
      <ChartDragScale
        scale={scale}
        canDrag={defaultRange !== undefined}
        orientation="vertical"
        side="right"
        showLabels
        width={width}
        closerIndicators={closerIndicators}
        compact={unitsPositionedOutsideScale}
        topValue={shown?.max}
        bottomValue={shown?.min}
        sizeInPixels={getScaleLength(scale)}
      />
    </>
  );
});

interface ChartDragScaleProps extends GraphScaleProps {
  scale: ChannelScale;
  canDrag: boolean;
}

/** The drawn scale. Each double click does the other of two things. */
function ChartDragScale({ scale, canDrag, ...drawn }: ChartDragScaleProps) {
  const autoscalesNext = useRef(true);
  const onDoubleClick = () => {
    if (autoscalesNext.current) scale.autoscale();
    else scale.setDefault();
    autoscalesNext.current = !autoscalesNext.current;
  };
  const scroll = (movement: number) => scale.scaleAndScrollYRange(-movement * kScrollSlowdownFactor, 1);
  const zoom = (movement: number) => {
    const factor = (Math.abs(movement) - 1) * kZoomSlowdownFactor + 1;
    // The smallest movement changes nothing, and none at all is no movement in either direction.
    if (movement !== 0) scale.scaleAndScrollYRange(0, movement > 0 ? factor : 1 / factor);
  };
  return (
    <DragSurface
      {...drawn}
      onDoubleClick={onDoubleClick}
      onVarnDragScroll={canDrag ? scroll : undefined}
      onVarnDragZoom={canDrag ? zoom : undefined}
    />
  );
}

interface SurfaceProps extends GraphScaleProps {
  onDoubleClick(): void;
  style?: CSSProperties;
}

const DragSurface = withScrollZoom(
  'vertical',
  true,
)(({ onDoubleClick, style, ...drawn }: SurfaceProps) => (
  // biome-ignore lint/a11y/noStaticElementInteractions: the menu of the lane offers the same
  <div style={style} onDoubleClick={onDoubleClick}>
    <GraphScale {...drawn} />
  </div>
));

const Place = styled.div`
  position: relative;
  display: flex;
  flex: none;
  height: 100%;
  cursor: all-scroll;
`;

const UnitStrip = styled.div`
  position: absolute;
  right: 100%;
  display: flex;
  align-items: center;
  justify-content: center;
  width: ${kLabelContainerWidthPixels}px;
  height: 100%;
  background: ${({ theme }) => theme.backgroundColor(2)};
`;

export const UprightText = styled.span`
  max-height: 100%;
  overflow: hidden;
  color: ${({ theme }) => theme.textColor(1)};
  font-size: 10px;
  white-space: nowrap;
  writing-mode: vertical-rl;
  text-orientation: sideways; /* else letters that are written downwards would stand on their heads */
  transform: rotate(180deg);
`;

/** Part of a unit would be another one: what does not fit whole wraps into a line that is not seen. */
export const UprightUnit = styled(UprightText)`
  display: flex;
  flex-wrap: wrap;
  width: 12px;
  line-height: 12px;

  &::before {
    width: 100%;
    content: '';
  }
`;
