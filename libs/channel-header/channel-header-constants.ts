/** Sizes in pixels of what stands beside the traces: lane headers, value scales and the gaps in front of blocks. */
import { blockHeaderInPixels } from 'libs/block-pixel-map/block-header-width';
import { BlockHeaderType } from 'libs/chart-dataset/block-header-type';
import { signalBadgeSizeForUISize } from 'libs/components/signal-badge';
import { kMaxDP, kScalingThreshold } from 'libs/utility/format';

export { blockHeaderInPixels } from 'libs/block-pixel-map/block-header-width';
export { kLaneHeaderWidth, kLaneHeaderWidthWithScaleOnly } from 'libs/varn-channels/channels-constants';

export const kChannelHeaderSignalsWidth = 85;
/** The unit, written upright. */
export const kCompactShortHeaderUnitsWidth = 14;
export const kCompactScaleWidth = 10;
export const kVerticalSpaceBetweenSignalBadges = 3;
export const kChannelHeaderSignalInfoHeight = signalBadgeSizeForUISize('small') + 2 * kVerticalSpaceBetweenSignalBadges;
export const kChannelHeaderPad = 4;
/** Of the row with the lane's buttons. */
export const kChannelHeaderAddSignalButtonHeight = 16;
/** A sign, the digits before the point, the point and the decimals. */
export const kMaxCharsPerScaleLabel = 1 + (kScalingThreshold - 2) + 1 + kMaxDP;
/** The strip with the unit, beside the numbers of a full scale. */
export const kLabelContainerWidthPixels = 18;

/** A full scale with its strip fills the gap in front of a block whose scale has changed. */
export const getTotalScaleWidthPixels = (): number => blockHeaderInPixels(BlockHeaderType.ScaleChanged);

export const getScaleWidthPixels = (compact = false): number =>
  compact ? kCompactScaleWidth : getTotalScaleWidthPixels() - kLabelContainerWidthPixels;

/** A lower lane shows the badges of its signals alone. */
export const getFullHeaderHeight = (numberOfSignals: number): number =>
  kChannelHeaderAddSignalButtonHeight + numberOfSignals * kChannelHeaderSignalInfoHeight + kChannelHeaderPad;
