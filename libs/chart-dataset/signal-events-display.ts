/** How a signal with events is shown. Stored as numbers: never change one. */
export enum SignalEventDisplayModeFlags {
  Trace = 1,
  EventMarkers = 2,
}

/**
 * 1 | 2 is 3: both are shown.
 */
export const kDefaultEventDisplayMode = SignalEventDisplayModeFlags.Trace | SignalEventDisplayModeFlags.EventMarkers;

export const isEventDisplayModeOn = (flag: number, mode: number): boolean => (flag & mode) > 0;

/**
 * Other flags stay as they are. Switching 2 off in mode 3 gives 3 & ~2, which is 1.
 */
export const combineEventDisplayMode = (mode: number, flag: number, on: boolean): number =>
  on ? mode | flag : mode & ~flag;

const kLabels: Record<number, string> = {
  [SignalEventDisplayModeFlags.Trace]: 'Signal trace',
  [SignalEventDisplayModeFlags.EventMarkers]: 'Event markers',
};

/**
 * Labels exist for single flags only, so the combined mode 3 gives undefined.
 */
export const eventDisplayModeLabel = (flag: number): string | undefined => kLabels[flag];
