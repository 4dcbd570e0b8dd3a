/**
 * How a device plug-in tells how the clock of its hardware relates to the computer's. Ticks are counts of 64 bits in two words
 * of 32; the plug-in gives them as the hardware does, and never makes up for a counter that has begun anew.
 */
import { QelTimePointInfoFlags } from 'engine/protocol/enums';

/** One reading of the device's clock, between two of the local one. */
export class TimePoint {
  readonly localPreTimeTick = new Int32Array(2);
  readonly remoteTimeTick = new Int32Array(2);
  readonly localPostTimeTick = new Int32Array(2);

  constructor(other?: TimePoint) {
    if (!other) return;
    this.localPreTimeTick.set(other.localPreTimeTick);
    this.remoteTimeTick.set(other.remoteTimeTick);
    this.localPostTimeTick.set(other.localPostTimeTick);
  }
}

/** Also says when, by the device's clock, a USB frame began. */
export class USBTimePoint extends TimePoint {
  readonly remoteUSBSOFTimeTick = new Int32Array(2);
  /** -1 when there is none. */
  latestUSBFrame = -1;

  constructor(other?: TimePoint) {
    super(other);
    if (!(other instanceof USBTimePoint)) return;
    this.remoteUSBSOFTimeTick.set(other.remoteUSBSOFTimeTick);
    this.latestUSBFrame = other.latestUSBFrame;
  }
}

export class TimePointInfo {
  constructor(
    /** A whole number. */
    readonly remoteTicksPerSec: number,
    /** Of the device's counter, which begins anew after that many bits. */
    readonly remoteTicksValidBits: number,
    readonly flags = QelTimePointInfoFlags.kTPInfoDefault,
  ) {}
}
