import type { Signal } from 'libs/chart-dataset/signal';
import type { ChannelView } from './channel-view';

/** The values of a calculation come in portions, and each would set the lane in motion. */
const kRestMs = 200;

/** Fits lanes with mixed units to signals that were never fitted into them, once no more values come in. */
export class NewSignalsFit {
  private readonly lanes = new Set<ChannelView>();
  private timer: ReturnType<typeof setTimeout> | undefined;

  /** More values of these signals have been computed. */
  request(lane: ChannelView, signals: readonly Signal[]): void {
    if (!signals.some(signal => isUnfitted(lane, signal))) return;
    this.lanes.add(lane);
    clearTimeout(this.timer);
    this.timer = setTimeout(() => this.fit(), kRestMs);
  }

  cancel(): void {
    clearTimeout(this.timer);
    this.lanes.clear();
  }

  private fit(): void {
    const lanes = [...this.lanes];
    this.lanes.clear();
    for (const lane of lanes) if (lane.signals.some(signal => isUnfitted(lane, signal))) lane.autoScale();
  }
}

const isUnfitted = (lane: ChannelView, signal: Signal): boolean =>
  lane.hasSignal(signal.id) && !lane.signalTransform(signal);
