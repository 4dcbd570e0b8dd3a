import type { SaveAsAspect } from 'engine/protocol/enums';
import type { SignalId } from 'libs/chart-dataset/signal-id';
import type { TickPositionRecord } from 'libs/chart-dataset/types';
import type { Recording } from 'libs/varn-recordings/recording';

/** Which one an exporter writes, chosen before the user says where to: the chart may show another one by then. */
export interface ExportedRecording {
  /** The active one when absent. */
  recording?: Recording;
}

/** Which part of it. */
export interface RecordingExportOptions extends ExportedRecording {
  range: { start: TickPositionRecord; end: TickPositionRecord };
  signalIds: readonly SignalId[];
  exportingOptions: { aspect: SaveAsAspect; regionName?: string };
}
