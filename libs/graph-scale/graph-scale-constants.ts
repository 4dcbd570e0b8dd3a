/** Of the numbers beside a scale, in pixels: their height, which is also the least distance at which they stand. */
export const kGraphScaleNumberHeight = 10;
/** A short lane would have hardly any numbers at the usual distance. */
export const kGraphScaleNumberHeightForShortChannels = 5;
/** Numbers cover all else in their lane. What is to cover them takes the next higher value. */
export const kGraphScaleZIndex = 1_000_000;

/** Between numbers, however short the scale is, and however long. */
export const MIN_NUMBER_OF_LABELS = 1;
export const MAX_MAJOR_INDICATORS = 12;
/** Where there is no room for minor marks, the major ones stand that many labels apart. */
export const MAJOR_INDICATOR_BUFFER_RATIO = 3.01;
export const kMaxTimeDecimalPlaces = 3;

/** The round steps of a scale, which repeat at every power of the base. */
export const kBase10NiceDeltas: readonly number[] = [2, 5, 10];
export const kTimeNiceDeltas: readonly number[] = [5, 10, 15, 30, 60];
