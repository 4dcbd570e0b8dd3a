/** Sizes and limits of lanes. Sizes are in pixels. */
export const kLaneBorderSizePix = 1;
export const kDefaultSubjectsGapYPix = 6;
/** A lane that is at most this high shows less beside its traces. */
export const kShortChannelModePixels = 40;
export const kMinChannelHeight = 25;

/** What stands left of the traces: names, units and scale; or units and scale; and the strip that names the subject. */
export const kLaneHeaderWidth = 109;
export const kLaneHeaderWidthWithScaleOnly = 24;
export const kSubjectStripWidth = 21;

export const kChannelLimitMax = 500;
/** More are made only after a question. */
export const kChannelLimitRequireConfirmation = 100;
export const kMaxChannelsToShowInOverview = 4;

export const kLaneSettingsPropertiesId = 'Lane Settings';
/** Stands for every lane where a lane, its index or a height in the lanes area is asked for. */
export const kAllLanes = 'ALL';
/** The kind of a lane's transform that users change. */
export const kChannelAdjustment = 'channel adjustment';
/** Stands for a block where a lane is asked for its scale as a whole. */
export const kWholeChannel = 'whole channel';
