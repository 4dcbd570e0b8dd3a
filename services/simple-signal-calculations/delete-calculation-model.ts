/*
 * Answers what hangs on a signal's calculation and removes it from the recording. The panel asks
 * for the dependent signals first and offers deletion only if there are none; deleteCalculation()
 * does not ask again.
 */
import { appliedCalculations } from 'libs/applied-signal-calculation/applied-calculations-access';
import type { Signal } from 'libs/chart-dataset/signal';
import { SignalCalculation } from 'libs/signal-calculation/signal-calculation';
import type { ChannelSignal } from 'libs/varn-channels/channel-signals';

/** Removes the calculation of a signal, unless others are made from what it gives. */
export class DeleteCalculationModel {
  constructor(
    readonly existingCalculation: SignalCalculation,
    readonly channelSignal: ChannelSignal,
  ) {}

  /** Those made from its results. */
  getDependentSignals(): Signal[] {
    return this.existingCalculation.dependentSignals();
  }
  getOutputSignals(): readonly Signal[] {
    return this.existingCalculation.outputSignals;
  }

  /**
   * Looks up the calculation that the signal has at this moment. If it has none by now, or its
   * channel has no descriptors, nothing happens.
   */
  deleteCalculation(): void {
    const { signal, channelView } = this.channelSignal;
    const { descriptors } = channelView.descriptor ?? {};
    if (!(signal.calculation instanceof SignalCalculation) || !descriptors) return;
    appliedCalculations(descriptors).uaRemoveSignalCalculation(signal.calculation);
  }

  /**
   * Both objects were handed in and belong to others, so there is nothing to release.
   */
  dispose(): void {}
}
