import { localise } from 'libs/localisation/localise';
import { isExtensible } from 'libs/service-api/api-base';
import { isUnreadExtension } from 'libs/service-api/extension-records';
import type { IdOf } from 'libs/utility/id-of';
import type { FullProject } from 'libs/varn-project/project-interfaces';
import type { StimulatorModel } from '../stimulator-model';
import type { StimulatorProjectModel } from '../stimulator-project-model';
import { kStimulatorViewIdentifier } from './stimulator-types-and-utilities';

/** Stored: a recording carries its stimulator model under it. */
export const kStimulatorModelExtensionId = 'StimulatorModel' as IdOf<StimulatorModel>;

export const kUnreadableStimulator = localise(
  'stimulator-model.unreadable',
  'The stimulus protocols of this recording cannot be read. They stay in its file as they are, and nothing is stimulated.',
);

/** The recording keeps what was stored in the place of a stimulator. */
export const hasUnreadableStimulator = (recording: object): boolean =>
  isExtensible(recording) &&
  recording.hasExtension(kStimulatorModelExtensionId) &&
  isUnreadExtension(recording.accessExtension(kStimulatorModelExtensionId));

/** Fails for a recording without one, and for one that cannot be read. Actions find what they change through it. */
export function getStimulatorModel(recording: object): StimulatorModel {
  if (!isExtensible(recording)) throw new Error('recording is not extensible');
  if (!recording.hasExtension(kStimulatorModelExtensionId)) {
    throw new Error('recording does not have Stimulator View extension');
  }
  if (hasUnreadableStimulator(recording)) throw new Error(kUnreadableStimulator);
  return recording.accessExtension(kStimulatorModelExtensionId);
}

/** Nothing for a recording without one, and for one that cannot be read. */
export const findStimulatorModel = (recording: object): StimulatorModel | undefined =>
  isExtensible(recording) && recording.hasExtension(kStimulatorModelExtensionId) && !hasUnreadableStimulator(recording)
    ? getStimulatorModel(recording)
    : undefined;

/** The project model of the stimulator's view. */
export const getStimulatorViewAccess = (
  project: Pick<FullProject, 'getProjectModelById'>,
): StimulatorProjectModel | undefined => project.getProjectModelById(kStimulatorViewIdentifier);
