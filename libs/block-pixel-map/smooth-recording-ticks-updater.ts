import type { RecordingTicksUpdater, SamplingTickSource } from './recording-ticks-updater';

/** The display stays this far behind the data, so that it need not wait for a burst that is a little late. */
const kDisplayedDataDelaySecs = 0.1;
/** No feedback while a block is shorter. */
const kFeedbackHoldOffTimeTicks = 50;
/** The display no longer closes an error this far beyond the delay by running faster or slower. */
const kUpdateHoldupTimeThreshold = 0.5;

/** What the gains are made for: rate updates and frames in a second. */
const kTargetSamplingUpdateRateHz = 20;
const kMonitorFreqHz = 60;
const kLagGain = (10 * 0.01) / kTargetSamplingUpdateRateHz;
const kLeadGain = 10 * (kTargetSamplingUpdateRateHz / kMonitorFreqHz) * kLagGain;
/** Half a second's: more would overshoot. */
const kMostSteps = kMonitorFreqHz / 2;
const kDevicePerPCTickRatioLimit = 0.1;

/**
 * Lets a chart scroll evenly while its data arrive in bursts. It counts ticks by the computer's clock, learns how fast the
 * device's clock runs beside it, and steers towards a tenth of a second behind the data.
 */
export class SmoothRecordingTicksUpdater implements RecordingTicksUpdater {
  readonly ticksPerSec: number;
  ticks = 0;
  deviceTicksPerPCTicks = 1;
  private hadFirstUpdate = false;
  private lastActualTicks = 0;
  private lastErrorSecs = 0;
  private timeOfLastUpdate = 0;
  private getTime = readClock;

  constructor(
    readonly dataset: SamplingTickSource,
    getTime?: () => number,
  ) {
    this.ticksPerSec = 1 / dataset.secsPerTick;
    this.setTimeGetter(getTime);
  }

  /** In milliseconds. */
  setTimeGetter(getTime: () => number = readClock): void {
    this.getTime = getTime;
  }

  onRecordStart(): void {
    this.ticks = 0;
    this.lastActualTicks = 0;
    this.lastErrorSecs = 0;
    this.hadFirstUpdate = false;
  }

  onRecordUpdate(): void {
    const now = this.getTime();
    if (!this.hadFirstUpdate) {
      this.hadFirstUpdate = true;
      this.timeOfLastUpdate = now;
    }
    const elapsedSecs = (now - this.timeOfLastUpdate) / 1000;
    this.timeOfLastUpdate = now;
    // A page that draws less often has to close its error in fewer and larger steps.
    const steps = Math.min(elapsedSecs * kMonitorFreqHz, kMostSteps);
    const advance =
      this.ticksPerSec * (elapsedSecs * this.deviceTicksPerPCTicks + steps * kLeadGain * this.lastErrorSecs);
    if (this.ticks + advance >= 0) this.ticks += advance;
  }

  /** The display stays where it is. */
  onRecordStop(): void {}

  udpateScrollRate(): void {
    const actual = this.dataset.blockLength;
    if (actual > kFeedbackHoldOffTimeTicks) this.correct(actual);
    this.lastActualTicks = actual;
  }

  private correct(actual: number): void {
    const error = (actual - this.ticks) / this.ticksPerSec - kDisplayedDataDelaySecs;
    if (Math.abs(error) < kUpdateHoldupTimeThreshold + kDisplayedDataDelaySecs) {
      this.lastErrorSecs = error;
      const ratio = this.deviceTicksPerPCTicks + kLagGain * error;
      this.deviceTicksPerPCTicks = Math.min(
        Math.max(ratio, 1 - kDevicePerPCTickRatioLimit),
        1 + kDevicePerPCTickRatioLimit,
      );
      return;
    }
    this.lastErrorSecs = 0;
    // Without new data the updates are held up, not the device: the display goes on at its pace.
    if (actual !== this.lastActualTicks) this.ticks = actual;
  }

  getTicks(): number {
    return this.ticks;
  }
}

export const makeSmoothRecordingTicksUpdater = (
  tickSource: SamplingTickSource,
  getTime?: () => number,
): SmoothRecordingTicksUpdater => new SmoothRecordingTicksUpdater(tickSource, getTime);

const readClock = (): number => performance.now();
