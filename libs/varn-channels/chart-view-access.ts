/** The chart view of a recording, as lanes and their actions need it. The chart service attaches it to the recording. */
import type { RecordingOfDataset } from 'libs/chart-dataset/dataset-types';
import { isExtensible } from 'libs/service-api/api-base';
import { kChartViewExtensionId } from 'libs/service-api/service-api-interfaces';
import type { IdOf } from 'libs/utility/id-of';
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

/** One that could not be read stands there as it was stored, until a new one takes its place. */
const kLanesId = kChartViewExtensionId as IdOf<Partial<ChartViewOfRecording>>;
const isUsable = (view: Partial<ChartViewOfRecording>): view is ChartViewOfRecording =>
  view.channelDescriptors !== undefined;

export function requireChartView(recording: unknown): ChartViewOfRecording {
  if (!isExtensible(recording)) throw new Error('recording is not extensible');
  const view = getChartView(recording);
  if (view) return view;
  throw new Error('recording does not have Chart View extension');
}

export function getChartView(recording: unknown): ChartViewOfRecording | undefined {
  if (!isExtensible(recording) || !recording.hasExtension(kLanesId)) return undefined;
  const view = recording.accessExtension(kLanesId);
  return isUsable(view) ? view : undefined;
}
