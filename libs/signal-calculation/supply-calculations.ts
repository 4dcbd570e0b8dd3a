/** Gives datasets their calculations. To be imported once by a window that opens recordings, before it opens one. */
import { setDatasetParts } from 'libs/chart-dataset/dataset-parts';
import { SignalCalculations } from './signal-calculations';

setDatasetParts({
  signalCalculations: { create: () => new SignalCalculations(), read: SignalCalculations.read },
});
