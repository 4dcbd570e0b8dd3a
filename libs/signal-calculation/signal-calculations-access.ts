import type { Dataset } from 'libs/chart-dataset/dataset';
import type { SignalCalculations } from './signal-calculations';

/** With all that they offer. The dataset itself knows only what it needs of them. */
export const getSignalCalculations = (dataset: Dataset): SignalCalculations =>
  dataset.signalCalculations as SignalCalculations;
