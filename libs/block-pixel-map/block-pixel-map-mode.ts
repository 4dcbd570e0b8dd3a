/** Flags. Stored with the view: never change a number. */
export enum BlockPixelMapMode {
  None = 0,
  /** Every block starts at a whole pixel, so that its picture can be copied onto the screen unchanged. */
  RoundDataPixelsUp = 1,
  /** Fitting counts the headers: all that is laid out fits. */
  FitToWindow = 4,
  /** Fitting counts the time alone: maps fitted to the same time have the same scale, whatever headers they have. */
  FitTimeToWindow = 8,
  All = 7,
}
