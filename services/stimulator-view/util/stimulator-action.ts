/**
 * The actions of the stimulator. Their undo changes what a running output gives, or what it gives in the next recording, so it waits
 * until that can be seen: the history is that of the whole project, and the last step may be one of a recording, or of a view, that is
 * not shown any more.
 */
import { localise } from 'libs/localisation/localise';
import type { ActionDefinition } from 'libs/undohistory/declared-actions';
import { recordingAction, recordingActionAsync } from 'libs/undohistory/index';
import type { ActionRecording } from 'libs/undohistory/owned-actions';
import { getStoredHistory } from 'libs/varn-project/actions/stored-history';
import { getProject } from 'libs/varn-project/project-access';
import type { FullProject } from 'libs/varn-project/project-interfaces';
import { getActiveRecording } from 'libs/varn-recordings/active-recording';
import type { Recording } from 'libs/varn-recordings/recording';
import { getSamplingControlWindow } from 'modules/sampling/sampling-control/sampling-control-access';
import { kStimulatorWidgetName } from 'modules/sampling/sampling-control-constants';
import { SamplingControlModel } from 'modules/sampling/sampling-control-model';
import { findStimulatorModel, getStimulatorViewAccess } from './stimulator-model-access';
import { kDisabledWhileSampling } from './stimulator-types-and-utilities';

/**
 * When an action can be undone and done again. One that says nothing waits until no recording samples with the units, and until its
 * protocol is open in the editor.
 */
interface Undoing {
  /** Its user can do the same by hand then. */
  undoableWhile?: 'sampling' | 'another recording samples';
  /** What it changes is also seen in the protocol's tile in the Sampling Control window, or even in each list of protocols. */
  shownIn?: 'tile' | 'list';
}

/** Of what is steered from the tile while it plays. */
export const kSteers = { undoableWhile: 'sampling', shownIn: 'tile' } as const;

interface Given {
  recording: object;
  /** Without it, all protocols are concerned. */
  protocolId?: string;
  target?: unknown;
}

const kWhen = {
  stimulates: ['stimulator-action.stimulates', '"${0}" stimulates.'],
  'will stimulate': ['stimulator-action.will-stimulate', '"${0}" will stimulate.'],
} as const;
const kWayOut = {
  recording: ['stimulator-action.other-recording', 'Select that recording first, to see what changes'],
  list: [
    'stimulator-action.unseen',
    'Open the Stimulator Control in the Sampling Control window first, to see what changes',
  ],
  tile: ['stimulator-action.unseen-value', 'Open "${0}" in the Sampling Control window first, to see what changes'],
  editor: ['stimulator-action.unseen-in-list', 'Open the editor of "${0}" first, to see what changes'],
  // To open that view would be a step itself, which an undo takes back first.
  'editor of a closed view': [
    'stimulator-action.unseen-setting',
    'Only the editor of "${0}" in the Stimulator View shows what changes: change it there',
  ],
} as const;

function whileUnseen(given: Given, when: keyof typeof kWhen, shownIn: Undoing['shownIn']): string | undefined {
  const unseen = findUnseen(given, shownIn);
  if (!unseen) return undefined;
  const [wayOut, protocolName] = unseen;
  const [[whenKey, whenText], [wayKey, wayText]] = [kWhen[when], kWayOut[wayOut]];
  return `${localise(whenKey, whenText, (given.recording as Recording).name)} ${localise(wayKey, wayText, protocolName)}`;
}

/** What helps, and the name of the protocol that would change out of sight. */
function findUnseen(given: Given, shownIn: Undoing['shownIn']): [keyof typeof kWayOut, string?] | undefined {
  const project = getProject() as FullProject | undefined;
  if (!project) return undefined;
  const shown = getActiveRecording(project);
  if (shown && shown !== given.recording) return ['recording'];
  const view = getStimulatorViewAccess(project);
  if (!view) return undefined;
  const hasTiles =
    getSamplingControlWindow(project)?.isOpen === true &&
    !SamplingControlModel.currentInstance?.hiddenWidgets.has(kStimulatorWidgetName);
  if (!view.viewVisible && !hasTiles) return ['list'];
  if (shownIn === 'list') return undefined;
  const isInTile = shownIn === 'tile' && !isHiddenInTile(given.target);
  const unseen = findPlayable(given).find(
    protocol => !protocol.isBeingEdited && !(isInTile && hasTiles && protocol.tileShowsValues),
  );
  if (!unseen) return undefined;
  return [view.viewVisible ? 'editor' : isInTile ? 'tile' : 'editor of a closed view', unseen.name];
}

/** A parameter or a variable. */
const isHiddenInTile = (target: unknown): boolean =>
  (target as { hiddenOnStimControlPanel?: boolean } | undefined)?.hiddenOnStimControlPanel === true;

const findPlayable = ({ recording, protocolId }: Given) =>
  (findStimulatorModel(recording)?.enabledProtocols ?? []).filter(
    ({ id, allOutputProxies }) => id === (protocolId ?? id) && allOutputProxies.length > 0,
  );

/** Who has recorded since the action was done takes what was given then for what will be given. */
const whileNextIsUnseen = (given: Given, action: object, shownIn: Undoing['shownIn']): string | undefined =>
  getStoredHistory().hasDataSince?.(action) ? whileUnseen(given, 'will stimulate', shownIn) : undefined;

/** For what brings protocols or outputs back, as each list of protocols shows. */
export const whileNextStimulusIsUnseen = (given: Given, action: object): string | undefined =>
  whileNextIsUnseen(given, action, 'list');

function whyNotToUndo(given: Given, action: object, { undoableWhile, shownIn }: Undoing): string | undefined {
  const { isSampling, deviceManager } = given.recording as Recording;
  const isInUse = isSampling || (!undoableWhile && deviceManager.anyDeviceInUseByAnotherRecording);
  if (isInUse && undoableWhile !== 'sampling') return kDisabledWhileSampling;
  if (findStimulatorModel(given.recording)?.devices.anyProtocolsAreStimulating) {
    return whileUnseen(given, 'stimulates', shownIn);
  }
  return findPlayable(given).length > 0 ? whileNextIsUnseen(given, action, shownIn) : undefined;
}

interface Definition<Model, Args extends unknown[], Owner extends ActionRecording, Inputs extends object, Target>
  extends ActionDefinition<Model, Args, { recording: Owner }, Inputs, Target>,
    Undoing {}

const withUndoing = <Model, Args extends unknown[], Owner extends ActionRecording, Inputs extends object, Target>(
  definition: Definition<Model, Args, Owner, Inputs, Target>,
): typeof definition => ({
  ...definition,
  blockUndoRedo: (given, action) =>
    whyNotToUndo(given, action, definition) ?? definition.blockUndoRedo?.(given, action),
});

export const stimulatorAction = <
  Model,
  Args extends unknown[],
  Owner extends ActionRecording,
  Inputs extends object,
  Target,
>(
  definition: Definition<Model, Args, Owner, Inputs, Target>,
) => recordingAction(withUndoing(definition));

export const stimulatorActionAsync = <
  Model,
  Args extends unknown[],
  Owner extends ActionRecording,
  Inputs extends object,
  Target,
>(
  definition: Definition<Model, Args, Owner, Inputs, Target>,
) => recordingActionAsync(withUndoing(definition));
