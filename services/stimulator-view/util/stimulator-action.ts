/**
 * The actions of the stimulator. Their undo changes what a running output gives, so it waits until that can be seen: the history is that
 * of the whole project, and the last step may be one of a recording, or of a view, that is not shown any more.
 */
import { localise } from 'libs/localisation/localise';
import { recordingAction, recordingActionAsync } from 'libs/undohistory/index';
import { getProject } from 'libs/varn-project/project-access';
import type { FullProject } from 'libs/varn-project/project-interfaces';
import { getActiveRecording } from 'libs/varn-recordings/active-recording';
import type { Recording } from 'libs/varn-recordings/recording';
import { getSamplingControlWindow } from 'modules/sampling/sampling-control/sampling-control-access';
import { kStimulatorWidgetName } from 'modules/sampling/sampling-control-constants';
import { SamplingControlModel } from 'modules/sampling/sampling-control-model';
import { findStimulatorModel, getStimulatorViewAccess } from './stimulator-model-access';

/** To open the Stimulator View would be a step itself, which an undo takes back first. */
const isStimulatorShown = (project: FullProject): boolean => {
  const view = getStimulatorViewAccess(project);
  if (!view || view.viewVisible) return true;
  const isHidden = SamplingControlModel.currentInstance?.hiddenWidgets.has(kStimulatorWidgetName);
  return getSamplingControlWindow(project)?.isOpen === true && !isHidden;
};

function whileUnseen(subject: object): string | undefined {
  const recording = subject as Recording;
  const project = getProject() as FullProject | undefined;
  if (!project || !findStimulatorModel(recording)?.devices.anyProtocolsAreStimulating) return undefined;
  const shown = getActiveRecording(project);
  if (shown && shown !== recording) {
    const text = '"${0}" stimulates. Select that recording first, to see what changes';
    return localise('stimulator-action.other-recording', text, recording.name);
  }
  if (isStimulatorShown(project)) return undefined;
  const text =
    '"${0}" stimulates. Open the Stimulator Control in the Sampling Control window first, to see what changes';
  return localise('stimulator-action.unseen', text, recording.name);
}

export const stimulatorAction: typeof recordingAction = definition =>
  recordingAction({
    ...definition,
    blockUndoRedo: given => whileUnseen(given.recording) ?? definition.blockUndoRedo?.(given),
  });

export const stimulatorActionAsync: typeof recordingActionAsync = definition =>
  recordingActionAsync({
    ...definition,
    blockUndoRedo: given => whileUnseen(given.recording) ?? definition.blockUndoRedo?.(given),
  });
