import type { SignalCalculation } from 'libs/signal-calculation/signal-calculation';

interface Channel {
  autoScale(): unknown;
}

/**
 * Fits the preview of a calculation to its data when there are some for the first time, and after the calculation has become
 * another one. Where only a parameter was changed, the user's scale stays.
 */
export class PreviewAutoscaler {
  private autoscaleNext = true;

  onViewReady(calculation: Pick<SignalCalculation, 'outstandingCommit'>, channels: readonly Channel[]): void {
    this.autoscaleNext = true;
    if (!calculation.outstandingCommit) this.onCalculationDataChanged(channels);
  }
  onCalculationDataChanged(channels: readonly Channel[]): void {
    if (!this.autoscaleNext) return;
    for (const channel of channels) channel.autoScale();
    this.autoscaleNext = false;
  }
  onGraphChangedSignificantly(): void {
    this.autoscaleNext = true;
  }
}
