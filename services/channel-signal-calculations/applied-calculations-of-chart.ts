import type { RecordingOfDataset } from 'libs/chart-dataset/dataset-types';
import type { IdOf } from 'libs/utility/id-of';
import type { ChannelDescriptors } from 'libs/varn-channels/channel-descriptors';
import { requireChartView } from 'libs/varn-channels/chart-view-access';
import { kChannelSignalCalculationsExtension } from 'libs/varn-channels-api/built-in-extensions';
import type { AppliedCalculations } from './applied-calculations';

/** Under which each list of channels carries them. */
export const kAppliedCalculations = kChannelSignalCalculationsExtension as IdOf<AppliedCalculations>;

/** The channels of the recording's chart, and the calculations that are shown in them. */
export function appliedCalculationsOfChart(recording: RecordingOfDataset): {
  descriptors: ChannelDescriptors;
  appliedCalcs: AppliedCalculations;
} {
  const { channelDescriptors } = requireChartView(recording);
  return {
    descriptors: channelDescriptors,
    appliedCalcs: channelDescriptors.accessExtension(kAppliedCalculations),
  };
}
