import { isExtensible } from 'libs/service-api/api-base';
import type { StimulatorModel } from '../stimulator-model';
import { kStimulatorViewIdentifier } from './stimulator-types-and-utilities';

/** Stored: a recording carries its stimulator model under it. */
export const kStimulatorModelExtensionId = 'StimulatorModel';

/** Fails for a recording without one. Actions find what they change through it. */
export function getStimulatorModel(recording: object): StimulatorModel {
  if (!isExtensible(recording)) throw new Error('recording is not extensible');
  if (!recording.hasExtension(kStimulatorModelExtensionId)) {
    throw new Error('recording does not have Stimulator View extension');
  }
  return recording.accessExtension(kStimulatorModelExtensionId);
}

/** The project model of the stimulator's view. The caller vouches for its type. */
export const getStimulatorViewAccess = <ViewAccess>(project: {
  getProjectModelById(id: string): unknown;
}): ViewAccess | undefined => project.getProjectModelById(kStimulatorViewIdentifier) as ViewAccess | undefined;
