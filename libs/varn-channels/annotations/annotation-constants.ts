/** The head of an annotation, in pixels: also how near the pointer must come. */
export const kAnnotationHalfWidthPixels = 8.5;
export const kAnnotationWidthPixels = 2 * kAnnotationHalfWidthPixels;
/** The line through the lanes. */
export const kAnnotationStemHalfWidthPixels = 0.5;
export const kAnnotationStemWidthPixels = 2 * kAnnotationStemHalfWidthPixels;

/** Up to so many in view, all have heads of their own, however close they are. */
export const kMaxUnclusteredAnnotations = 20;
export const kEmptyClusterErrorText = 'A cluster without annotations has no place';
