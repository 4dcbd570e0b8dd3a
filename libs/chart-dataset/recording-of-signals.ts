/** The recording as its devices know it. */
export type { RecordingOfDataset as RecordingOfSignals } from './dataset-types';
