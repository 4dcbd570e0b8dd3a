/** Sizes of the chart, in pixels. */
export { kMinChannelHeight, kSubjectStripWidth } from 'libs/varn-channels/channels-constants';

export const kHeaderRowHeightPix = 41;
export const kOverviewHeight = 50;
