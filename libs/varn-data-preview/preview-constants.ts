/** Heights in pixels, unless their names say otherwise. */
export const kPreviewOverviewHeight = 35;
export const kMinPreviewHeightPixels = 150;
export const kPreviewHeightPixels = 150;
/** Of a preview that stands in for a signal that is still to come. */
export const kDeviceSignalPreviewHeight = 322;
export const kAnnotationBarHeight = 14;

export const kCenterDataTimeoutMs = 500;
/** Once the view has stood still for so long its lanes are autoscaled. */
export const kAutoscaleDataTimeoutMs = 200;
/** Of the view's width, left empty around a region in its middle. */
export const kExpandFraction = 0.2;
