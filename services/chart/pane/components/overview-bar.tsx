/*
 * Places the time range scaling tool in a band, keeping the height and class name for itself and
 * passing the other props on.
 */
import type { BlocksView } from 'libs/blocks-view/blocks-view';
import type { OverviewChannelsModel } from 'libs/varn-channels/interactivity/standard-channels-model';
import styled from 'libs/varn-styled-components';
import { kOverviewHeight } from './time-range-overview';
import { SizedTimeRangeScaling } from './time-range-scaling';

interface OverviewBarProps {
  lanes: OverviewChannelsModel;
  mainBlocksView: BlocksView;
  /**
   * If left out, kOverviewHeight serves both the band and the tool.
   */
  heightPix?: number;
  overviewIsDraggingChanged?(isDragging: boolean): void;
  className?: string;
}

/** The band of a chart with the overview of its recording. */
export function OverviewBar({ heightPix, className, ...scaling }: OverviewBarProps) {
  return (
    <Bar data-testid="overview-bar" className={className} style={{ minHeight: heightPix ?? kOverviewHeight }}>
      <Tool className="overviewBarToolWrapper">
        <SizedTimeRangeScaling {...scaling} heightPix={heightPix || kOverviewHeight} />
      </Tool>
    </Bar>
  );
}

const Bar = styled.div`
  min-width: 0;
`;

/**
 * The padding adds to the height of the tool: content of 40 pixels makes 42, so the band can
 * exceed its minimum.
 */
const Tool = styled.div`
  width: 100%;
  padding-bottom: 2px;
`;
