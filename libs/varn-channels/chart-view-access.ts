/** The chart view of a recording, as lanes and their actions need it. The chart service attaches it to the recording. */
import type { RecordingOfDataset } from 'libs/chart-dataset/dataset-types';
import { isExtensible } from 'libs/service-api/api-base';
import { kChartViewExtensionId } from 'libs/service-api/service-api-interfaces';
import type { ChannelDescriptors } from './channel-descriptors';
import type { Channels } from './channels';

export interface ChartViewOfRecording {
  readonly recording?: RecordingOfDataset | undefined;
  readonly channelDescriptors: ChannelDescriptors;
  /** The lanes in which the user works. */
  readonly main: Channels;
  /** The strip that shows the whole recording. */
  readonly overview?: Channels | undefined;
}

export function requireChartView<View = ChartViewOfRecording>(recording: unknown): View {
  if (!isExtensible(recording)) throw new Error('recording is not extensible');
  if (recording.hasExtension(kChartViewExtensionId)) return recording.accessExtension(kChartViewExtensionId) as View;
  throw new Error('recording does not have Chart View extension');
}

export function getChartView<View = ChartViewOfRecording>(recording: unknown): View | undefined {
  if (!isExtensible(recording) || !recording.hasExtension(kChartViewExtensionId)) return undefined;
  const view = recording.accessExtension(kChartViewExtensionId) as View;
  // One that could not be read stands there as it was stored, until a new one takes its place.
  return (view as Partial<ChartViewOfRecording>).channelDescriptors ? view : undefined;
}
