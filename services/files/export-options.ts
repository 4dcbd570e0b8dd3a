import type { SaveAsAspect } from 'engine/protocol/enums';
import type { SignalId } from 'libs/chart-dataset/signal-id';
import type { TickPositionRecord } from 'libs/chart-dataset/types';
import type { Recording } from 'libs/varn-recordings/recording';

/** Which part of a recording an exporter writes. */
export interface RecordingExportOptions {
  range: { start: TickPositionRecord; end: TickPositionRecord };
  signalIds: readonly SignalId[];
  exportingOptions: { aspect: SaveAsAspect; regionName?: string };
  /** The active one when absent. */
  recording?: Recording;
}
