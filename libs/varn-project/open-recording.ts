import type { RecordingHolder } from './recording-interfaces';

/** What to show in place of the recording at the index: the one before it, else the first. Those that did not open cannot be shown. */
export const findOpenRecording = (holders: readonly RecordingHolder[], index: number): RecordingHolder | undefined =>
  holders.slice(0, Math.max(index, 0)).findLast(({ isOpen }) => isOpen) ?? holders.find(({ isOpen }) => isOpen);
