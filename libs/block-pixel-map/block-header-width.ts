import { BlockHeaderType } from 'libs/chart-dataset/block-header-type';
import { assert } from 'libs/utility/assert';
import { kMaxDP, kScalingThreshold } from 'libs/utility/format';
import { lookupOrMeasureCharWithPixels } from 'libs/varn-dom/index';

const kSeparatorWidthPixels = 5;
const kScaleFontSize = '10px';
/** A sign, the digits before the point, the point and the decimals. */
const kMaxCharsPerScaleLabel = 1 + (kScalingThreshold - 2) + 1 + kMaxDP;
/** The strip with the unit, beside the numbers. */
const kLabelContainerWidthPixels = 18;
const kUnmeasuredCharWidthPixels = 6;

let measuredCharWidth: number | undefined;

/** The room that the chart leaves in front of a block. */
export function blockHeaderInPixels(headerType: BlockHeaderType): number {
  switch (headerType) {
    case BlockHeaderType.FirstBlockInDataset:
      return 0;
    case BlockHeaderType.Default:
      return kSeparatorWidthPixels;
    case BlockHeaderType.ScaleChanged:
      return kMaxCharsPerScaleLabel * getCharWidth() + kLabelContainerWidthPixels;
    default:
      assert(false, `blockHeaderInPixels(): unexpected headerType: ${headerType}`);
      return 0;
  }
}

/** Kept here because the layout of every block asks for it. Before there is a page to measure in, it is only a guess. */
function getCharWidth(): number {
  if (measuredCharWidth !== undefined) return measuredCharWidth;
  if (typeof document === 'undefined') return kUnmeasuredCharWidthPixels;
  const width = lookupOrMeasureCharWithPixels(kScaleFontSize);
  if (width !== kUnmeasuredCharWidthPixels) measuredCharWidth = width;
  return width;
}
