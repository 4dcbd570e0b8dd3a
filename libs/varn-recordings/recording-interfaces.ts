/** What others know of recordings without knowing the class. */

import type { Dataset } from 'libs/chart-dataset/dataset';
import type { DatasetSamplingState } from 'libs/chart-dataset/dataset-sampling-state';
import { type InterfaceToken, register } from 'libs/factory/index';
import type { PluginStatics } from 'libs/persistence/plugin-state';
import type { Maybe } from 'libs/utility/maybe';
import type { Recording } from './recording';

export const isRecording = (object: unknown): object is Recording => {
  const recording = object as Partial<Recording> | null | undefined;
  return (
    typeof recording === 'object' && recording !== null && 'zorbelRecording' in recording && 'initSampling' in recording
  );
};

/** One instance of each class that declares `IRecordingPlugin` lives with each recording that was read. */
export interface RecordingPlugin {
  initialize?(recording: Recording): void;
  dispose?(): void;
}

export const IRecordingPlugin: InterfaceToken<RecordingPlugin, PluginStatics<RecordingPlugin>> = register(
  'IRecordingPlugin',
);

/** How far a block got. */
export interface StopInformation {
  datasetId: string;
  isHardwareFailure: boolean;
  recordedBlockIndex: number;
  recordedTicks: number;
}

/** Follows a recording while it samples, as chart views do. */
export interface SamplingEventsListener {
  /** At the start of each block, of which a run may have many. */
  onRecordingStarted(tickSource: Maybe<DatasetSamplingState>, recordFlags: number): void;
  /** At the end of each block. */
  onRecordEnd(dataset: Dataset, info: StopInformation): void;
  /** At the end of the run. */
  onRecordingStopped(dataset: Dataset, info: StopInformation): void;
  /** For each frame that the window shows. */
  onRecordingUpdate(): void;
  /** Some 20 times a second. */
  onRecordingUpdateSlow?(): void;
  /** Some 2 times a second. */
  onRecordingUpdateVerySlow?(): void;
}
