/**
 * The actions of the stimulator. Their undo changes what a running output gives, or what it gives in the next recording, so it waits
 * until that can be seen: the history is that of the whole project, and the last step may be one of a recording, or of a view, that is
 * not shown any more.
 */
import { localise } from 'libs/localisation/localise';
import { recordingAction, recordingActionAsync } from 'libs/undohistory/index';
import { getStoredHistory } from 'libs/varn-project/actions/stored-history';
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

/** What cannot be seen now. */
function findUnseen(recording: Recording): 'recording' | 'stimulator' | undefined {
  const project = getProject() as FullProject | undefined;
  if (!project) return undefined;
  const shown = getActiveRecording(project);
  if (shown && shown !== recording) return 'recording';
  return isStimulatorShown(project) ? undefined : 'stimulator';
}

const kWhileStimulating = {
  recording: ['other-recording', '"${0}" stimulates. Select that recording first, to see what changes'],
  stimulator: [
    'unseen',
    '"${0}" stimulates. Open the Stimulator Control in the Sampling Control window first, to see what changes',
  ],
} as const;
const kBeforeStimulation = {
  recording: ['other-recording-later', '"${0}" will stimulate. Select that recording first, to see what changes'],
  stimulator: [
    'unseen-later',
    '"${0}" will stimulate. Open the Stimulator Control in the Sampling Control window first, to see what changes',
  ],
} as const;

function whileUnseen(recording: Recording, texts: typeof kWhileStimulating | typeof kBeforeStimulation) {
  const unseen = findUnseen(recording);
  if (!unseen) return undefined;
  const [key, text] = texts[unseen];
  return localise(`stimulator-action.${key}`, text, recording.name);
}

/** Who has recorded since the action was done takes what was given then for what will be given. */
export const whileNextStimulusIsUnseen = ({ recording }: { recording: object }, action: object): string | undefined =>
  getStoredHistory().hasDataSince?.(action) ? whileUnseen(recording as Recording, kBeforeStimulation) : undefined;

/** Without the id of a protocol it concerns all of them. */
function whileStimulusIsUnseen(given: { recording: object; protocolId?: string }, action: object): string | undefined {
  const model = findStimulatorModel(given.recording);
  if (model?.devices.anyProtocolsAreStimulating) return whileUnseen(given.recording as Recording, kWhileStimulating);
  const concerned = model?.enabledProtocols.filter(({ id }) => id === (given.protocolId ?? id));
  return concerned?.some(({ allOutputProxies }) => allOutputProxies.length > 0)
    ? whileNextStimulusIsUnseen(given, action)
    : undefined;
}

export const stimulatorAction: typeof recordingAction = definition =>
  recordingAction({
    ...definition,
    blockUndoRedo: (given, action) => whileStimulusIsUnseen(given, action) ?? definition.blockUndoRedo?.(given, action),
  });

export const stimulatorActionAsync: typeof recordingActionAsync = definition =>
  recordingActionAsync({
    ...definition,
    blockUndoRedo: (given, action) => whileStimulusIsUnseen(given, action) ?? definition.blockUndoRedo?.(given, action),
  });
