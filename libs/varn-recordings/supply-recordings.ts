/** Gives recordings to the libraries below that ask for them. To be imported once by a window that opens projects. */
import { setRecordingLookup } from 'libs/chart-dataset/recording-lookup';
import { supplyProjectParts } from 'libs/varn-project/project-parts';
import { lookupRecordingFromDataset } from './dataset-recording-migration';
import { Recording } from './recording';
import { handleLegacyRecording } from './recording-persist/legacy-recording';

setRecordingLookup(lookupRecordingFromDataset);
supplyProjectParts({
  handleLegacyRecording,
  readRecording: (recordingId, snapshot) => Recording.read(recordingId, snapshot),
  readRecordingSettings: (recordingId, settings, context) => Recording.readSettings(recordingId, settings, context),
});
