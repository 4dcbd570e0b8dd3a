import type { ProjectRecordings } from './recording-interfaces';

const unavailable = (): never => {
  throw new Error('The project has no recordings: their service is not part of this program');
};

/** Stands for the recordings of a project while nothing supplies any. */
export const kNoRecordings: ProjectRecordings = {
  recordingHolders: [],
  openedRecordings: [],
  allRecordings: [],
  allSubjects: [],
  anyAreSampling: false,
  get: () => undefined,
  getRecordingHolder: () => undefined,
  getIndexOfRecording: () => -1,
  remove: () => {},
  setDependencies: () => {},
  openAllRecordings: async () => {},
  dispose: async () => {},
  makeRecordingHolder: unavailable,
  makeFromSettings: unavailable,
  addRecordingHolder: unavailable,
};
