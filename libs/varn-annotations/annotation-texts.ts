import { localise } from 'libs/localisation/localise';

/** Stands for an empty name in the descriptions of actions. */
export const kUntitledText = localise('annotations.untitled', 'untitled');

/** Stands for an empty name where annotations are listed. */
export const kUntitledAnnotationText = localise('annotation-list-item.untitled', 'Untitled annotation');

export const kNoRecordingErrorText = localise(
  'annotations.no-recording.error',
  'Annotations can only be changed in a recording of the project.',
);

export const recordingNotFoundErrorText = (datasetId: string): string =>
  localise('annotations.recording-not-found.error', 'The project has no recording with the id: ${0}', datasetId);
