import { getScaleWidthPixels } from 'libs/channel-header/channel-header-constants';
import type { Dataset } from 'libs/chart-dataset/dataset';
import type { ChannelView } from 'libs/varn-channels/channel-view';
import { observer } from 'mobx-react-lite';
import { ChartScale } from '../header/chart-scale';
import { useBlockAtLeft } from '../use-block-at-left';

/** The scale in the header of a lane, for what shows at the left border. */
export const LeftChartScale = observer(function LeftChartScale({
  lane,
  dataset,
}: {
  lane: ChannelView;
  dataset: Dataset;
}) {
  return (
    <ChartScale
      scale={lane.scale}
      blockIndex={useBlockAtLeft(lane)}
      dataset={dataset}
      width={getScaleWidthPixels(true)}
      closerIndicators={lane.shortChannelMode}
      unitsPositionedOutsideScale
    />
  );
});
