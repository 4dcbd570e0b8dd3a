import { clearRequestTimeout, type RequestTimeoutHandle, requestTimeout } from 'libs/utility/timing';
import type { SamplingEventsListener } from './recording-interfaces';

const kSlowPeriodMs = 50;
const kVerySlowPeriodMs = 500;
/** Still looks like movement. Where the processor is so busy, more frames would only keep the page from its data. */
const kLongestPauseMs = 100;
/** What a frame has on a usual display. */
const kFrameMs = 16;

type UpdateTarget = Pick<
  SamplingEventsListener,
  'onRecordingUpdate' | 'onRecordingUpdateSlow' | 'onRecordingUpdateVerySlow'
>;

interface SampledRecording {
  readonly isSampling: boolean;
  setSamplingAsync(startSampling: boolean): Promise<unknown>;
}

/**
 * Tells its target of every frame while blocks are filling, and of some frames twice: for work that need not be done often.
 * Where one takes longer than it has, as without a graphics card, others are left out: the processor is needed for the data.
 */
export class ChartSampling {
  /** A stop is under way: what is drawn stands still until it has ended. */
  private inCleanup = false;
  private lastSlowUpdate = 0;
  private lastVerySlowUpdate = 0;
  private nextFrame: RequestTimeoutHandle | undefined;
  private pause: ReturnType<typeof setTimeout> | undefined;
  /** How long the last one took, with all that the browser did for it. */
  private frameMs = 0;

  constructor(
    private readonly recording: SampledRecording,
    private readonly target: UpdateTarget,
  ) {}

  /** Called at the start of each block of a run. */
  onRecordingStarted(): void {
    clearTimeout(this.pause);
    this.nextFrame ??= requestTimeout(this.update);
    this.lastSlowUpdate = this.lastVerySlowUpdate = performance.now();
  }

  onRecordingStopped(): void {
    this.inCleanup = false;
    clearTimeout(this.pause);
    clearRequestTimeout(this.nextFrame);
    this.nextFrame = undefined;
  }

  async stopAsync(): Promise<unknown> {
    if (!this.recording.isSampling) return { type: 'RECORDING_STOPPED' };
    this.inCleanup = true;
    try {
      return await this.recording.setSamplingAsync(false);
    } finally {
      // A run that never began a block ends without `onRecordingStopped`.
      this.inCleanup = false;
    }
  }

  stop(): void {
    this.stopAsync().catch(error => console.warn('Sampling was not stopped', error));
  }

  /** The browser works for each frame that is asked for, also when nothing is drawn in it, so pauses are left to a timer. */
  private askForNext(): void {
    const pauseMs = Math.min(5 * (this.frameMs - kFrameMs), kLongestPauseMs);
    const ask = () => {
      this.nextFrame = requestTimeout(this.update);
    };
    clearTimeout(this.pause);
    if (pauseMs > 0) this.pause = setTimeout(ask, pauseMs);
    else ask();
  }

  private readonly update = (): void => {
    this.nextFrame = undefined;
    if (this.inCleanup) return;
    // Asked for first: a listener that fails must not end the updates.
    this.askForNext();
    const begun = performance.now();
    setTimeout(() => {
      this.frameMs = performance.now() - begun;
    });
    this.target.onRecordingUpdate();
    const now = performance.now();
    if (now - this.lastSlowUpdate > kSlowPeriodMs) {
      this.lastSlowUpdate = now;
      this.target.onRecordingUpdateSlow?.();
    }
    if (now - this.lastVerySlowUpdate > kVerySlowPeriodMs) {
      this.lastVerySlowUpdate = now;
      this.target.onRecordingUpdateVerySlow?.();
    }
  };
}
