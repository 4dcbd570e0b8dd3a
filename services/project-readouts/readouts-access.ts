import type { IdOf } from 'libs/utility/id-of';
import { getProject } from 'libs/varn-project/project-access';
import type { FullProject } from 'libs/varn-project/project-interfaces';
import type { Recording } from 'libs/varn-recordings/recording';
import type { ProjectReadouts } from './project-readouts';

export const kRecordingsReadoutProjectModelId = 'Recordings Readouts' as IdOf<ProjectReadouts>;

export const getReadoutsAccess = (
  project: Pick<FullProject, 'getProjectModelById'> | undefined,
): ProjectReadouts | undefined => project?.getProjectModelById(kRecordingsReadoutProjectModelId);

/** What a readout is called: while there are some of other recordings, too, it says whose it is. */
export function nameAmongReadouts(name: string, recording: Recording): string {
  const readouts = getReadoutsAccess(getProject() as FullProject | undefined);
  return readouts?.areOfSeveralRecordings ? `${name} – ${recording.name}` : name;
}
