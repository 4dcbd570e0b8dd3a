import type { SamplingTickSource } from 'libs/block-pixel-map/recording-ticks-updater';
import { SmoothRecordingTicksUpdater } from 'libs/block-pixel-map/smooth-recording-ticks-updater';

/** The pace of the engine's sampling updates. */
export const TIME_BETWEEN_UPDATES_SEC = 0.05;

/**
 * Lets a display that is seldom drawn grow in whole sampling updates. It stays one behind, so that what it shows has had time
 * to be fetched.
 */
export class ChunkyRecordingTicksUpdaterImpl extends SmoothRecordingTicksUpdater {
  override onRecordUpdate(): void {
    const chunkTicks = TIME_BETWEEN_UPDATES_SEC * this.ticksPerSec;
    this.ticks = Math.max(0, Math.floor(this.dataset.blockLength / chunkTicks - 1) * chunkTicks);
  }
  override onRecordStop(): void {
    this.ticks = this.dataset.blockLength;
  }
}

export const makeChunkyRecordingTicksUpdater = (tickSource: SamplingTickSource): ChunkyRecordingTicksUpdaterImpl =>
  new ChunkyRecordingTicksUpdaterImpl(tickSource);
