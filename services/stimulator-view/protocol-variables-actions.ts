/** Undoable changes of a protocol's variables. */
import { localise } from 'libs/localisation/localise';
import { ActionType } from 'libs/undohistory/index';
import { requireExists } from 'libs/utility/assert';
import type { Recording } from 'libs/varn-recordings/recording';
import { z } from 'zod';
import { getUnitsString } from './parameter-values';
import { VariableSchema, type VariableState, VariableStateSchema } from './protocol-variable-records';
import type { ProtocolVariable, ProtocolVariables } from './protocol-variables';
import { isOfSameStimulation, kStimulation, stimulationOf } from './util/same-stimulation';
import { kSteers, stimulatorAction } from './util/stimulator-action';
import { getStimulatorModel } from './util/stimulator-model-access';
import { ValueBeforeSchema } from './waveform-parameter-actions';

/**
 * The least that is needed to find a protocol. Undo and the descriptions pass on the rest of their
 * arguments as this.
 */
interface OnProtocol {
  recording: Recording;
  protocolId: string;
}
const getProtocol = ({ recording, protocolId }: OnProtocol) =>
  getStimulatorModel(recording).getProtocolOrThrow(protocolId);
/**
 * Throws when the protocol or the variable is gone, so that an action never goes on with a missing
 * target.
 */
const getVariable = (given: OnProtocol & { variableId: string }) =>
  getProtocol(given).variables.getVariableOrThrow(given.variableId);

/** What the variable drives. A parameter with an error plays something else than the variable, which only this tells. */
const LinkedParametersSchema = z.array(
  z.object({
    stageId: z.string(),
    waveformId: z.string(),
    parameterId: z.string(),
    valueBefore: ValueBeforeSchema.optional(),
  }),
);
type LinkedParameters = z.infer<typeof LinkedParametersSchema>;
/**
 * A snapshot, to be taken before the variable changes. Parameters are noted by their ids and not
 * as objects, because a stage makes new ones when the installed waveform changes.
 */
const linkedParametersOf = ({ consumers }: ProtocolVariable): LinkedParameters =>
  consumers.map(({ context: { stageId, waveformId, parameterId }, valueBefore }) => ({
    stageId,
    waveformId,
    parameterId,
    valueBefore,
  }));
const findLinked = (given: OnProtocol, { stageId, waveformId, parameterId }: LinkedParameters[number]) =>
  getProtocol(given).getStageOrThrow(stageId).findParameter(waveformId, parameterId);
/**
 * Puts back what each parameter had itself. The list may be missing in the stored inputs, which
 * counts as empty, and entries without a valueBefore are passed over.
 */
function giveBack(given: OnProtocol, linkedParameters: LinkedParameters = []): void {
  for (const linked of linkedParameters) {
    if (linked.valueBefore) findLinked(given, linked).undoSetValue(linked.valueBefore);
  }
}

/**
 * Each part brings its own leading space, or is empty, so the template can join them to the name
 * without gaps. A variable 'Amp' with the units text 'mA' and an increment of 0.5 reads 'Amp mA
 * ±0.5'. An increment of 0 is still shown, as only undefined leaves it out.
 */
const describeUnitsAndIncrement = ({ units, unitPrefix, increment }: VariableState): [string, string] => {
  const unitsText = getUnitsString(units, unitPrefix);
  return [unitsText && ` ${unitsText}`, increment === undefined ? '' : ` ±${increment}`];
};

export const setVariableStateAction = stimulatorAction({
  actionUuid: 'dc28db56-ed52-4a4e-aac2-e1998c35f2d4',
  actionName: 'Edit protocol variable',
  ...kSteers,
  actionType: ActionType.Stimulator,
  schema: z.object({
    protocolId: z.string(),
    variableId: z.string(),
    oldState: VariableStateSchema,
    newState: VariableStateSchema,
    oldValue: z.number().optional(),
    /** As it was then: after a kill, the action is done again before the outputs are there. */
    newValue: z.number().optional(),
    linkedParameters: LinkedParametersSchema.optional(),
  }),
  store(this: ProtocolVariable, newState: VariableState) {
    const { recording, protocolId, variableId } = this.context;
    // The state alone is not enough for undo: new units may give another value, and the linked
    // parameters may hold something other than the variable's.
    const before = { oldState: this.state, oldValue: this.value, linkedParameters: linkedParametersOf(this) };
    // Worked out once, for the new units and prefix, and stored, so that doing the action again
    // gives the same number.
    const newValue = this.valueIn(newState.units, newState.unitPrefix);
    return { recording, inputs: { protocolId, variableId, newState, newValue, ...before } };
  },
  getTarget: getVariable,
  do: ({ target, newState, newValue }) => target.setState(newState, newValue),
  // The variable goes back first and its parameters after it, so that their own earlier values
  // have the last word over what the variable hands them.
  undo: ({ target, oldState, oldValue, linkedParameters, ...given }) => {
    target.setState(oldState, oldValue);
    giveBack(given, linkedParameters);
  },
  // The two spread pairs fill places 2 and 3 for the old state, and 5 and 6 for the new one. Both
  // must keep the order units, then increment.
  getDescriptions: ({ oldState, newState, ...given }) => ({
    short: localise('protocol-variable.edit-protocol-variable.short-description', 'Edit protocol variable'),
    long: localise(
      'protocol-variable.edit-protocol-variable.long-description',
      "'${0}' variable changed from '${1}${2}${3}' to '${4}${5}${6}'",
      getProtocol(given).name,
      oldState.name,
      ...describeUnitsAndIncrement(oldState),
      newState.name,
      ...describeUnitsAndIncrement(newState),
    ),
  }),
});

export const setVariableValueAction = stimulatorAction({
  actionUuid: '7c0cd5d3-3d7b-4f0e-8a6f-0d8f3a4f5b52',
  actionName: 'Set protocol variable value',
  ...kSteers,
  actionType: ActionType.Stimulator,
  schema: z.object({
    protocolId: z.string(),
    variableId: z.string(),
    oldValue: z.number(),
    newValue: z.number(),
    linkedParameters: LinkedParametersSchema.optional(),
    ...kStimulation,
  }),
  store(this: ProtocolVariable, newValue: number) {
    const { recording, protocolId, variableId } = this.context;
    // Read before the new value is set. When changes are collapsed, these stay those of the first
    // one, so undo reaches back to before the whole series.
    const before = { oldValue: this.value, linkedParameters: linkedParametersOf(this) };
    return {
      recording,
      inputs: { protocolId, variableId, newValue, ...before, ...stimulationOf(recording, protocolId) },
    };
  },
  getTarget: getVariable,
  // The result of setValue is dropped on purpose: do gives nothing back here.
  do: ({ target, newValue }) => void target.setValue(newValue),
  // Uses restoreValue and not setValue, and then gives the linked parameters their own values, in
  // the same order as for an edit of the state.
  undo: ({ target, oldValue, linkedParameters, ...given }) => {
    target.restoreValue(oldValue);
    giveBack(given, linkedParameters);
  },
  getDescriptions: ({ target, oldValue, newValue }) => ({
    short: localise('protocol-variable.set-value.short-description', 'Set protocol variable value'),
    long: localise(
      'protocol-variable.set-value.long-description',
      "'${0}', '${1}' changed from ${2} to ${3}",
      target.context.protocolName,
      target.name,
      oldValue,
      newValue,
    ),
  }),
  collapseRepeatedActions: {
    // Unlike renames, changes of value are joined only if isOfSameStimulation agrees, which also
    // gets the time between them. If it does, 1 to 2 and then 2 to 5 become 1 to 5.
    actionCanBeCollapsed: (newer, current, msBetween) => isOfSameStimulation(newer, current, msBetween),
    updateToLatestState: ({ newValue }) => ({ newValue }),
  },
});

export const createVariableAction = stimulatorAction({
  actionUuid: '1b7f1c9e-6e0f-4a52-9d0a-53c4f2a9f7de',
  actionName: 'Create protocol variable',
  ...kSteers,
  actionType: ActionType.Stimulator,
  schema: z.object({ protocolId: z.string(), variableId: z.string(), state: VariableStateSchema }),
  store(this: ProtocolVariables, state: VariableState) {
    // A bad name is turned down here, before there are any inputs to do or undo.
    const check = this.validatePotentialVariableName(state.name);
    if (!check.success) throw new Error(`Failed to create variable with error: ${check.error}.`);
    const { recording, protocolId } = this.context;
    // The id is drawn once and stored. Done again, the action makes a variable with the same id,
    // so later actions that name it still find it.
    return { recording, inputs: { protocolId, variableId: this.createVariableId(), state } };
  },
  // The target is the whole collection, since the variable itself does not exist before do or
  // after undo.
  getTarget: (given: OnProtocol) => getProtocol(given).variables,
  do: ({ target, variableId, state }) => {
    target.restoreVariableId(variableId, false);
    target.createVariable(variableId, state);
  },
  // The steps of do in reverse: the variable goes first, and then its id is handed back with the
  // other flag. It throws if the variable is no longer there.
  undo: ({ target, variableId }) => {
    target.deleteVariable(target.getVariableOrThrow(variableId));
    target.restoreVariableId(variableId, true);
  },
  getDescriptions: ({ target, state }) => ({
    short: localise('protocol-variables.create-protocol-variable.short-description', 'Create protocol variable'),
    long: localise(
      'protocol-variables.create-protocol-variable.long-description',
      "'${0}' in protocol '${1}'",
      state.name.trim(),
      target.context.protocolName,
    ),
  }),
});

export const deleteVariableAction = stimulatorAction({
  actionUuid: 'baa08b81-59b5-4dcd-b3a2-a263ac3f46cb',
  actionName: 'Delete protocol variable',
  ...kSteers,
  actionType: ActionType.Stimulator,
  schema: z.object({
    protocolId: z.string(),
    variable: VariableSchema,
    linkedParameters: LinkedParametersSchema,
    index: z.number(),
  }),
  // Everything must be read while the variable is still in the list: its full record with the id,
  // what it drives, and its place.
  store(this: ProtocolVariables, variable: ProtocolVariable) {
    const { recording, protocolId } = this.context;
    const linkedParameters = linkedParametersOf(variable);
    // For the second of three variables this is 1, and undo inserts it at 1 again, so the order
    // the user sees is kept.
    const index = this.all.indexOf(variable);
    return { recording, inputs: { protocolId, variable: variable.write(), linkedParameters, index } };
  },
  getTarget: (given: OnProtocol) => getProtocol(given).variables,
  // Found by id. The name serves only the message for when there is no such variable.
  do: ({ target, variable: { id, name } }) => {
    const message = `Failed to delete variable - no variable with the name exists: ${name}`;
    target.deleteVariable(requireExists(target.getVariable(id), message));
  },
  undo: ({ target, variable: record, linkedParameters, index, ...given }) => {
    // All parameters are looked up before anything changes: if a stage is missing, this throws
    // while the list of variables is still as it was.
    const parameters = linkedParameters.map(linked => findLinked(given, linked));
    const variable = target.readVariable(record);
    target.insert(variable, index);
    // Linked only once the variable is back in the list, with its stored id.
    for (const parameter of parameters) variable.addConsumer(parameter);
    // Last, since linking can make a parameter follow the variable, while one with an error had
    // something else, which only valueBefore knows.
    giveBack(given, linkedParameters);
  },
  getDescriptions: ({ target, variable }) => ({
    short: localise('protocol-variables.delete-protocol-variable.short-description', 'Delete protocol variable'),
    long: localise(
      'protocol-variables.delete-protocol-variable.long-description',
      "'${0}' from protocol '${1}'",
      variable.name,
      target.context.protocolName,
    ),
  }),
});
