/** Undoable changes of a protocol as a whole. */
import { LimitType } from 'engine/protocol/enums';
import type { OutputRange } from 'engine/protocol/types';
import { localise } from 'libs/localisation/localise';
import { ActionType } from 'libs/undohistory/index';
import type { Recording } from 'libs/varn-recordings/recording';
import { type OutputId, type OutputProxyInfo, outputIdsAreEqual } from 'libs/zorbel-sys/zorbel-types';
import { z } from 'zod';
import type { OutputProxy } from './output-proxy';
import {
  OutputProxySchema,
  OutputRangeSchema,
  readInfo,
  type StoredOutputProxy,
  writeInfo,
} from './output-proxy-record';
import { outputRangeToString } from './output-range-text';
import { ProtocolStageSchema } from './protocol-stage';
import {
  AddAnnotationsSchema,
  type AddAnnotationsType,
  type CurrentLimit,
  CurrentLimitSchema,
  EnableProtocolIssue,
  OutputMode,
  DeviceOutputConflictResolutionStrategy as Strategy,
} from './stimulator-enums';
import type { StimulatorProtocol } from './stimulator-protocol';
import { isOfSameStimulation, kStimulation, stimulationOf } from './util/same-stimulation';
import { kSteers, stimulatorAction, stimulatorActionAsync, whileNextStimulusIsUnseen } from './util/stimulator-action';
import { getStimulatorModel } from './util/stimulator-model-access';
import { kAddAnnotationsText, kDisabledWhileSampling } from './util/stimulator-types-and-utilities';

/**
 * What it takes to find the protocol of an action: its id is part of the stored inputs, the
 * recording is handed over beside them.
 */
interface OnProtocol {
  recording: Recording;
  protocolId: string;
}
/**
 * The protocol is looked up by id when a target is wanted, so stored inputs need no live object.
 * An unknown id throws.
 */
const getTarget = ({ recording, protocolId }: OnProtocol): StimulatorProtocol =>
  getStimulatorModel(recording).getProtocolOrThrow(protocolId);
/**
 * Spread into each action below, so that they share one type and find their target in the same
 * way.
 */
const kStimulator = { actionType: ActionType.Stimulator, getTarget };
/**
 * Belongs in the schema of each action here, because given puts protocolId into all inputs.
 */
const kProtocolId = { protocolId: z.string() };

/**
 * Shapes what each store returns. The recording stays outside the inputs, and the schema describes
 * the inputs alone. These have to be plain data, which is why stages and outputs are written to
 * records before they get here.
 */
const given = <Inputs extends object>({ recording, id: protocolId }: StimulatorProtocol, inputs: Inputs) => ({
  recording,
  inputs: { protocolId, ...inputs },
});
/**
 * What was so already when the action began, as after two quick clicks: its undo leaves it so. Otherwise it would do what nobody has
 * asked for, and not what is done again after a crash.
 */
const kWasSo = { wasSo: z.boolean().optional() };

/** An enabled protocol without outputs gets some back. */
const whileOutputsAreUnseen = (given: OnProtocol & { target: StimulatorProtocol | undefined }, action: object) =>
  given.target?.isEnabled ? whileNextStimulusIsUnseen(given, action) : undefined;

// Texts of outputs

function outputLabel({ lastUsedPhysicalOutputDescriptor }: StoredOutputProxy, key: string): string {
  // outputIndex counts from 0 and users count from 1, so index 0 reads as "1". The key is a
  // parameter because tying and untying file the same words under different keys.
  const { outputIndex, internalIsoStim } = lastUsedPhysicalOutputDescriptor;
  const number = String(outputIndex + 1);
  return internalIsoStim ? localise(key, '${0} (internal isolated stimulator)', number) : number;
}
/**
 * Needs nothing but the stored record, so an output can still be named after it has left the
 * protocol.
 */
const outputName = (output: StoredOutputProxy): string =>
  localise(
    'protocol.untie-output-action.long-description',
    "'${0}' output ${1}",
    output.lastUsedPhysicalOutputDescriptor.modelName,
    outputLabel(output, 'protocol.tie-output-action.iso-stim-output'),
  );
/**
 * An empty list gives an empty text.
 */
const outputNames = (outputs: readonly StoredOutputProxy[]): string => outputs.map(outputName).join(', ');

// Stages

export const createStageAction = stimulatorActionAsync({
  ...kStimulator,
  actionUuid: '7e172cbb-cac4-41f6-b1f8-d92e365b7e3a',
  actionName: 'CreateStage',
  ...kSteers,
  schema: z.object({
    id: z.string(),
    name: z.string(),
    ...kProtocolId,
    mostHeight: z.number().optional(),
    /** Of the stage that was active. */
    activeIndex: z.number().optional(),
  }),
  // Name and id are settled before the stage exists and kept in the inputs, so doing the action
  // again makes a stage with the same id. createStageId is called after the check of the name, so
  // a refused name asks for no id.
  store(this: StimulatorProtocol, wantedName?: string) {
    const name = this.createStageName(wantedName);
    if (name === undefined) {
      throw new Error('Attempted to create stage with invalid name. Aborting the create operation.');
    }
    // Has to be read now, while the earlier stage is still the active one. Its playedHeight goes
    // to the new stage as mostHeight, and its index is what undo hands to removeStage.
    const { activeStage, stages } = this;
    const activeIndex = stages.indexOf(activeStage);
    return given(this, { id: this.createStageId(), name, mostHeight: activeStage.playedHeight, activeIndex });
  },
  // The calls of restoreStageId are a pair: false before the stage is made with this id, true in
  // undo once the stage is gone. A change to one of them needs the matching change in the other.
  do: async ({ target, id, name, mostHeight }) => {
    target.restoreStageId(id, false);
    await target.createNewStage(id, name, mostHeight);
  },
  // The stage is found by id, so undo does not depend on where it stands now. If it is not there,
  // getStageOrThrow ends the undo before the id is given back.
  undo: async ({ target, id, activeIndex }) => {
    await target.removeStage(target.getStageOrThrow(id), activeIndex);
    target.restoreStageId(id, true);
  },
  getDescriptions: ({ target, name }) => ({
    short: localise('protocol.createStateAction.short-description', 'Create stimulator stage'),
    long: localise('protocol.createStateAction.long-description', "'${0}' in '${1}'", name, target.name),
  }),
});

export const deleteSelectedStageAction = stimulatorActionAsync({
  ...kStimulator,
  actionUuid: '2b261e3c-2eb5-4619-b9d5-512725128b6f',
  actionName: 'DeleteStage',
  undoableWhile: 'another recording samples',
  shownIn: 'tile',
  schema: z.object({ deletedStage: ProtocolStageSchema, ...kProtocolId, index: z.number(), isSelected: z.boolean() }),
  store(this: StimulatorProtocol) {
    // A protocol keeps at least one stage. With a single one left this throws before anything is
    // stored or removed.
    if (this.stages.length < 2) {
      throw new Error('Attempted to delete the last stage. Aborting the delete operation.');
    }
    const { activeStage } = this;
    const index = this.stages.indexOf(activeStage);
    // The whole stage is written out, because undo has to rebuild it from these inputs. isSelected
    // is true in each new action, since it is the active stage that goes.
    return given(this, { deletedStage: activeStage.write(), index, isSelected: true });
  },
  // Removal goes by id; the stored index serves undo alone.
  do: ({ target, deletedStage }) => target.removeStage(target.getStageOrThrow(deletedStage.id)),
  undo: async ({ target, deletedStage, index, isSelected }) => {
    // Inserting comes before selecting, since the index points to the restored stage only when
    // that is back in place. With stages A, B and C, deleting B stores index 1; undo inserts at 1
    // and then selects 1.
    target.insertStage(target.readStage(deletedStage), index);
    if (isSelected) await target.selectActiveStage(index);
  },
  getDescriptions: ({ target, deletedStage }) => ({
    short: localise('protocol.deleteStateAction.short-description', 'Delete stimulator stage'),
    long: localise('protocol.deleteStateAction.long-description', "'${0}' in '${1}'", deletedStage.name, target.name),
  }),
});

export const selectActiveStageAction = stimulatorActionAsync({
  ...kStimulator,
  actionUuid: '9a4c7de1-0e0b-4f39-9d28-7d0a3c1f5b66',
  actionName: 'Select stage',
  ...kSteers,
  schema: z.object({ ...kProtocolId, oldIndex: z.number(), newIndex: z.number() }),
  // Both ends are positions in stages, not ids, so they fit only as long as the stages stand in
  // the same order as when the action was stored.
  store(this: StimulatorProtocol, newIndex: number) {
    return given(this, { oldIndex: this.stages.indexOf(this.activeStage), newIndex });
  },
  do: ({ target, newIndex }) => target.selectActiveStage(newIndex),
  undo: ({ target, oldIndex }) => target.selectActiveStage(oldIndex),
  // The name is looked up when the text is asked for. An index that has no stage by then gives an
  // empty name instead of an error.
  getDescriptions: ({ target, newIndex }) => ({
    short: localise('protocol.selectStageAction.short-description', 'Select stimulator stage'),
    long: localise(
      'protocol.selectStageAction.long-description',
      "'${0}' in '${1}'",
      target.stages[newIndex]?.name ?? '',
      target.name,
    ),
  }),
});

// Settings

export const setNameAction = stimulatorAction({
  ...kStimulator,
  actionUuid: '136400e1-2ddb-426d-94bd-fdc87fd6c971',
  actionName: 'Rename Protocol',
  undoableWhile: 'sampling',
  shownIn: 'list',
  schema: z.object({ ...kProtocolId, newProtocolName: z.string(), oldProtocolName: z.string() }),
  // The old name has to be taken here, before do overwrites it; undo has no other source for it.
  store(this: StimulatorProtocol, newProtocolName: string) {
    return given(this, { newProtocolName, oldProtocolName: this.name });
  },
  do: ({ target, newProtocolName }) => target.setName(newProtocolName),
  undo: ({ target, oldProtocolName }) => target.setName(oldProtocolName),
  getDescriptions: ({ oldProtocolName, newProtocolName }) => ({
    short: localise('protocol.renameAction.short-description', 'Rename protocol'),
    long: localise('protocol.renameAction.long-description', "from '${0}' to '${1}'", oldProtocolName, newProtocolName),
  }),
  collapseRepeatedActions: {
    // Renames in a row may always become one entry, whatever the time between them.
    actionCanBeCollapsed: () => true,
    // Only the new name is passed on, as the old one of the first rename is still the name to go
    // back to: A to B and then B to C reads as A to C, and undo gives A.
    updateToLatestState: ({ newProtocolName }) => ({ newProtocolName }),
  },
});

export const setOutputRangeAction = stimulatorActionAsync({
  ...kStimulator,
  actionUuid: '209e0cf6-72e2-4c4a-93ee-d0ea2be87d57',
  actionName: 'SetOutputRange',
  schema: z.object({
    previousOutputRange: OutputRangeSchema.optional(),
    outputRange: OutputRangeSchema,
    ...kProtocolId,
  }),
  // The range that was selected may be undefined, which is why the schema has it as optional. Undo
  // then passes undefined to setOutputRange, and the description calls it 'default'.
  store(this: StimulatorProtocol, outputRange: OutputRange) {
    return given(this, { previousOutputRange: this.selectedOutputRange, outputRange });
  },
  do: ({ target, outputRange }) => target.protocolOutputs.setOutputRange(outputRange),
  undo: ({ target, previousOutputRange }) => target.protocolOutputs.setOutputRange(previousOutputRange),
  getDescriptions: ({ target, previousOutputRange, outputRange }) => ({
    short: localise('protocol.choose-range-action.short-description', 'Set output range'),
    long: localise(
      'protocol.choose-range-action.long-description',
      " from '${0}' to '${1}' in protocol '${2}'",
      previousOutputRange
        ? outputRangeToString(previousOutputRange)
        : localise('protocol.choose-range-action.default', 'default'),
      outputRangeToString(outputRange),
      target.name,
    ),
  }),
});

/**
 * One action covers both halves of a limit, its type and its amperes. Each time the whole limit is
 * stored and set, so undo brings back both together.
 */
export const setCurrentLimitAction = stimulatorAction({
  ...kStimulator,
  actionUuid: '9e0fb815-b6ed-4fca-b5f8-e14e494fa963',
  actionName: 'SetCurrentLimit',
  schema: z.object({ previousLimit: CurrentLimitSchema, limit: CurrentLimitSchema, ...kProtocolId, ...kStimulation }),
  // stimulationOf supplies the fields declared by kStimulation. isOfSameStimulation gets them with
  // the inputs when two changes are candidates for one entry.
  store(this: StimulatorProtocol, limit: CurrentLimit) {
    return given(this, { previousLimit: this.currentLimit, limit, ...stimulationOf(this.recording, this.id) });
  },
  do: ({ target, limit }) => target.setCurrentLimit(limit),
  undo: ({ target, previousLimit }) => target.setCurrentLimit(previousLimit),
  getDescriptions: ({ target, previousLimit, limit }) => {
    // With the type unchanged, the change can only be one of amperes, so the text gives the new
    // value.
    if (limit.type === previousLimit.type) {
      // At most two decimals of a milliampere are shown. 0.0123456 A becomes 12.3456, then "12.35"
      // and 12.35; 0.02 A becomes "20.00", which Number shortens to 20.
      const milliamperes = Number((limit.amperes * 1000).toFixed(2));
      return {
        short: localise(
          'protocol.current-limit-amperage-action.short-description',
          'Set stimulator current limit value',
        ),
        long: localise(
          'protocol.current-limit-amperage-action.long-description',
          'Current limit is ${0}mA in protocol ${1}',
          milliamperes,
          target.name,
        ),
      };
    }
    // Reached when the type differs. If the amperes changed as well, the text does not tell. Any
    // type but kOverCurrentShutdown is described as clipping.
    const what =
      limit.type === LimitType.kOverCurrentShutdown
        ? localise('protocol.current-limit-type-action.shutdown', 'Shutdown')
        : localise('protocol.current-limit-type-action.clip', 'Clip output');
    return {
      short: localise('protocol.current-limit-type-action.short-description', 'Set stimulator current behaviour'),
      long: localise('protocol.current-limit-type-action.long-description', '${0} when current limit exceeded', what),
    };
  },
  collapseRepeatedActions: {
    // Folds steps of the amperes within one stimulation. A newer change that switches the type is
    // never merged into the one before it, so it keeps an undo of its own.
    actionCanBeCollapsed: (newer, current, msBetween) =>
      newer.limit.type === newer.previousLimit.type && isOfSameStimulation(newer, current, msBetween),
    // previousLimit is left out on purpose of the merge: from 10 to 11 mA and on to 12 mA, the
    // joint entry ends at 12 and still goes back to 10.
    updateToLatestState: ({ limit }) => ({ limit }),
  },
});

export const setOutputModeAction = stimulatorAction({
  ...kStimulator,
  actionUuid: '101585e9-d7a8-4bdd-ba25-773eba92b2e3',
  actionName: 'Set Output Mode',
  schema: z.object({ ...kProtocolId, oldOutputMode: z.enum(OutputMode), newOutputMode: z.enum(OutputMode) }),
  store(this: StimulatorProtocol, newOutputMode: OutputMode) {
    return given(this, { oldOutputMode: this.protocolOutputs.activeOutputMode, newOutputMode });
  },
  do: ({ target, newOutputMode }) => target.setSelectedOutputMode(newOutputMode),
  undo: ({ target, oldOutputMode }) => target.setSelectedOutputMode(oldOutputMode),
  getDescriptions: ({ target, oldOutputMode, newOutputMode }) => ({
    short: localise('protocol.setOutputMode.short-description', 'Set output mode'),
    long: localise(
      'protocol.setOutputMode.long-description',
      "from '${0}' to '${1}' in protocol '${2}'",
      oldOutputMode,
      newOutputMode,
      target.name,
    ),
  }),
});

export const addAnnotationsAction = stimulatorAction({
  ...kStimulator,
  actionUuid: 'b50c14a5-fae4-420a-aad2-2511ca296681',
  actionName: 'AddAnnotations',
  undoableWhile: 'sampling',
  shownIn: 'list',
  schema: z.object({
    ...kProtocolId,
    previousAddAnnotations: AddAnnotationsSchema,
    addAnnotations: AddAnnotationsSchema,
  }),
  // The former setting is read before do replaces it, and undo sets exactly that value again.
  store(this: StimulatorProtocol, addAnnotations: AddAnnotationsType) {
    return given(this, { previousAddAnnotations: this.addAnnotations, addAnnotations });
  },
  do: ({ target, addAnnotations }) => target.setAddAnnotations(addAnnotations),
  undo: ({ target, previousAddAnnotations }) => target.setAddAnnotations(previousAddAnnotations),
  getDescriptions: ({ target, addAnnotations }) => ({
    short: localise('protocol.add-automatic-annotations.short-description', 'Set automatic annotations'),
    long: localise(
      'protocol.add-automatic-annotations.long-description',
      '${0} for protocol "${1}"',
      kAddAnnotationsText[addAnnotations],
      target.name,
    ),
  }),
});

// Enabling

const ChangedOutputsSchema = z.array(z.object({ output: OutputProxySchema, activeProtocolId: z.string() }));

/**
 * Enabling can change other protocols that hold the same outputs. The inputs therefore carry,
 * besides the protocol itself, the strategy for such conflicts and the outputs concerned, so that
 * undo can put the others back.
 */
export const enableAction = stimulatorActionAsync({
  ...kStimulator,
  actionUuid: '748f7ba2-1a21-46eb-8b2a-8728895d3b80',
  actionName: 'EnableProtocol',
  undoableWhile: 'sampling',
  shownIn: 'list',
  schema: z.object({
    ...kProtocolId,
    ...kWasSo,
    resolutionStrategy: z.enum(Strategy),
    outputsChanged: ChangedOutputsSchema,
  }),
  // The strategy is stored because three places must agree on it: the list of conflicts made here,
  // enable in do, and undoEnable in undo. Cancel applies when the caller names none.
  store(this: StimulatorProtocol, resolutionStrategy: Strategy = Strategy.Cancel) {
    const { isEnabled: wasSo } = this;
    // Must be collected before do runs, since enabling may alter who holds which output. Each
    // entry pairs the record of an output with the id of the enabled protocol that has it now;
    // without conflicts the list is empty.
    const outputsChanged = this.protocolOutputs
      .getConflictingOutputsToUpdate(resolutionStrategy)
      .map(({ output, enabledProtocol }) => ({ output: writeInfo(output), activeProtocolId: enabledProtocol.id }));
    return given(this, { wasSo, resolutionStrategy, outputsChanged });
  },
  do: async ({ target, resolutionStrategy }) => {
    // enable reports a refusal by its result. Throwing keeps a refused attempt from passing as a
    // completed action.
    const isEnabled = await target.protocolOutputs.enable(resolutionStrategy);
    if (!isEnabled) throw new Error('Attempted to perform enable output action and failed.');
  },
  undo: async ({ target, recording, wasSo, resolutionStrategy, outputsChanged }) => {
    if (wasSo) return;
    // The other protocols are all looked up before undoEnable starts. If one of them no longer
    // exists, this throws while nothing has been changed yet.
    const changed = outputsChanged.map(({ output, activeProtocolId }) => ({
      outputInfo: readInfo(output),
      activeProtocol: getStimulatorModel(recording).getProtocolOrThrow(activeProtocolId),
    }));
    await target.protocolOutputs.undoEnable(changed, resolutionStrategy);
  },
  getDescriptions: ({ target }) => ({
    short: localise('protocol.enable-protocol-action.short-description', 'Enable protocol'),
    long: target.name,
  }),
  // When the recording is not sampling, only the rule about the next stimulus applies. During
  // sampling the state of the hardware decides: undo and redo are barred if this protocol cannot
  // be enabled, or if one of the protocols it took outputs from cannot.
  blockUndoRedo: ({ target, recording, resolutionStrategy, outputsChanged }, action) => {
    if (!recording.isSampling) return whileNextStimulusIsUnseen({ recording }, action);
    if (!target || cannotBeEnabled(target)) return kDisabledWhileSampling;
    // getProtocol may find nothing, and a protocol that is gone does not block. Under
    // Strategy.Remove the output is handed to the check as an additional one, as the other
    // protocol would have it back after undo; under other strategies nothing is added.
    const isBlocked = outputsChanged.some(({ output, activeProtocolId }) => {
      const other = getStimulatorModel(recording).getProtocol(activeProtocolId);
      return other && cannotBeEnabled(other, resolutionStrategy === Strategy.Remove ? [readInfo(output)] : []);
    });
    return isBlocked ? kDisabledWhileSampling : undefined;
  },
});

/**
 * Tells whether the hardware itself stands in the way. InUse does not count, because a conflict
 * over an output is a matter for the resolution strategy; any other reason does.
 */
function cannotBeEnabled(protocol: StimulatorProtocol, additional: readonly OutputProxyInfo[] = []): boolean {
  const state = protocol.hardwareInCorrectStateToEnable(additional);
  return !state.possible && state.reason !== EnableProtocolIssue.InUse;
}

export const disableAction = stimulatorActionAsync({
  ...kStimulator,
  actionUuid: '543dcb4f-b188-4478-a03f-2c4621bfe331',
  actionName: 'Disable Protocol',
  undoableWhile: 'sampling',
  shownIn: 'list',
  schema: z.object({ ...kProtocolId, ...kWasSo }),
  // Turned round compared with enabling: wasSo is true here when the protocol was already
  // disabled.
  store(this: StimulatorProtocol) {
    return given(this, { wasSo: !this.isEnabled });
  },
  do: ({ target }) => target.protocolOutputs.disable(),
  // The order within the condition matters. If the protocol was disabled before the action, enable
  // is not even called; otherwise it is awaited, and a result of false becomes an error that users
  // can understand.
  undo: async ({ target, wasSo }) => {
    if (!wasSo && !(await target.protocolOutputs.enable())) {
      throw new Error('The protocol cannot be enabled, since another enabled protocol uses one of its outputs.');
    }
  },
  getDescriptions: ({ target }) => ({
    short: localise('protocol.disable-protocol-action.short-description', 'Disable protocol'),
    long: target.name,
  }),
  blockUndoRedo: (given, action) => whileNextStimulusIsUnseen(given, action),
});

// Outputs

export const tieOutputAction = stimulatorActionAsync({
  ...kStimulator,
  actionUuid: '18bd05c7-c4d9-4e79-972b-77efbbfd1649',
  actionName: 'TieOutput',
  undoableWhile: 'another recording samples',
  shownIn: 'list',
  schema: z.object({
    outputProxy: OutputProxySchema,
    resolutionStrategy: z.enum(Strategy),
    ...kProtocolId,
    ...kWasSo,
    otherProtocolChanged: z.string().optional(),
  }),
  // Takes an output that need not belong to the protocol yet, so its info is written to a record
  // directly, while the untying actions write the protocol's own proxy.
  store(this: StimulatorProtocol, output: OutputProxyInfo, resolutionStrategy: Strategy = Strategy.Cancel) {
    // Both questions have to be asked before the output is tied. Afterwards hasOutput would be
    // true each time, and undo would then leave every tied output in place.
    const other = this.protocolOutputs.getOtherProtocolsThatWouldChangeWhileTyingOutput(output, resolutionStrategy);
    const wasSo = this.protocolOutputs.hasOutput(output);
    // Of the other protocol only the id is kept. It is undefined when tying changes no other
    // protocol.
    return given(this, { wasSo, outputProxy: writeInfo(output), resolutionStrategy, otherProtocolChanged: other?.id });
  },
  do: async ({ target, outputProxy, resolutionStrategy }) => {
    // As with enabling, a refusal comes back as false and is turned into an error here.
    const isTied = await target.protocolOutputs.tieOutput(readInfo(outputProxy), resolutionStrategy);
    if (!isTied) throw new Error('Attempted to perform tie output action and failed.');
  },
  undo: async ({ target, recording, wasSo, outputProxy, resolutionStrategy, otherProtocolChanged: otherId }) => {
    if (wasSo) return;
    // Two cases are kept apart: no stored id means that no other protocol is involved, and
    // undoTieOutput gets undefined. A stored id without a protocol throws before anything is
    // untied.
    const other = otherId === undefined ? undefined : getStimulatorModel(recording).getProtocolOrThrow(otherId);
    await target.protocolOutputs.undoTieOutput(readInfo(outputProxy), other, resolutionStrategy);
  },
  getDescriptions: ({ target, outputProxy }) => ({
    short: localise('protocol.tie-output-action.short-description', 'Add output to protocol'),
    long: localise(
      'protocol.tie-output-action.long-description',
      "${0} to protocol '${1}'",
      outputName(outputProxy),
      target.name,
    ),
  }),
  blockUndoRedo: whileOutputsAreUnseen,
});

export const untieOutputAction = stimulatorActionAsync({
  ...kStimulator,
  actionUuid: 'a261145b-08b6-44bc-84d0-e4acd43f238a',
  actionName: 'UntieOutput',
  undoableWhile: 'another recording samples',
  shownIn: 'list',
  schema: z.object({ outputProxy: OutputProxySchema, ...kProtocolId }),
  store(this: StimulatorProtocol, output: OutputId) {
    // The argument serves only to find the output by id. What is stored is the protocol's own
    // proxy, whose record has the descriptor that the description reads and that undo ties again.
    const own = this.allOutputProxies.find(one => outputIdsAreEqual(one, output));
    if (!own) throw new Error('Tried to remove output that did not exist on protocol');
    return given(this, { outputProxy: own.write() });
  },
  do: ({ target, outputProxy }) => target.protocolOutputs.untieOutput(readInfo(outputProxy)),
  // The result of tieOutput is dropped with void, so undo resolves to nothing.
  undo: async ({ target, outputProxy }) => void (await target.protocolOutputs.tieOutput(readInfo(outputProxy))),
  getDescriptions: ({ target, outputProxy }) => ({
    short: localise('protocol.untie-output-action.short-description', 'Remove output from protocol'),
    long: localise(
      'protocol.untie-output-action.long-description',
      "'${0}' output ${1} from protocol '${2}'",
      outputProxy.lastUsedPhysicalOutputDescriptor.modelName,
      outputLabel(outputProxy, 'protocol.untie-output-action.iso-stim-output'),
      target.name,
    ),
  }),
  blockUndoRedo: whileOutputsAreUnseen,
});

export const untieOutputsAction = stimulatorActionAsync({
  ...kStimulator,
  actionUuid: 'f286ede4-4e05-4321-a24e-48c8968ec612',
  actionName: 'Untie outputs',
  undoableWhile: 'another recording samples',
  shownIn: 'list',
  schema: z.object({ outputProxies: z.array(OutputProxySchema), ...kProtocolId }),
  store(this: StimulatorProtocol, outputs: readonly OutputProxy[]) {
    // Compared by identity, so callers have to pass the very proxies of this protocol. Others are
    // left out silently, whereas untieOutputAction compares ids and throws.
    const own = outputs.filter(output => this.allOutputProxies.includes(output));
    return given(this, { outputProxies: own.map(output => output.write()) });
  },
  do: async ({ target, outputProxies }) => {
    // One at a time, each awaited, so that changes to the same protocol do not overlap. If one
    // fails, those after it are not untied.
    for (const output of outputProxies) await target.protocolOutputs.untieOutput(readInfo(output));
  },
  undo: async ({ target, outputProxies }) => {
    // Ties in the stored order, which is the order in which the outputs were passed to store.
    for (const output of outputProxies) await target.protocolOutputs.tieOutput(readInfo(output));
  },
  getDescriptions: ({ target, outputProxies }) => ({
    short: localise('protocol.untie-output-action.short-description', 'Remove outputs from protocol'),
    long: localise(
      'protocol.untie-output-action.long-description',
      "'${0}' from protocol '${1}'",
      outputNames(outputProxies),
      target.name,
    ),
  }),
  blockUndoRedo: whileOutputsAreUnseen,
});

export const reconnectOutputsAction = stimulatorActionAsync({
  ...kStimulator,
  actionUuid: '7d403688-4c27-4632-b789-afde632f59e6',
  actionName: 'Reconnect outputs',
  undoableWhile: 'another recording samples',
  shownIn: 'list',
  schema: z.object({
    ...kProtocolId,
    outputInfo: z.array(z.object({ previousOutput: OutputProxySchema, reconnectedOutput: OutputProxySchema })),
  }),
  store(this: StimulatorProtocol, outputs: readonly OutputProxy[]) {
    // Only proxies that this protocol lists as disconnected are considered, again by identity.
    const { disconnectedOutputProxies } = this;
    const own = outputs.filter(output => disconnectedOutputProxies.includes(output));
    // describeReconnection gives one pair or none for an output, so outputInfo can be shorter than
    // the list asked for, and even empty. do then has nothing to loop over.
    return given(this, { outputInfo: own.flatMap(describeReconnection) });
  },
  do: async ({ target, outputInfo }) => {
    // Both records were fixed by store. Doing the action again therefore uses the hardware
    // description found at that time and does not search for a device anew.
    for (const { previousOutput, reconnectedOutput } of outputInfo) {
      await target.protocolOutputs.reconnectOutput(readInfo(previousOutput), readInfo(reconnectedOutput));
    }
  },
  undo: async ({ target, outputInfo }) => {
    // Takes the same pairs in the same order as do, with the arguments in the same places;
    // undoReconnectOutput is what reverses the direction.
    for (const { previousOutput, reconnectedOutput } of outputInfo) {
      await target.protocolOutputs.undoReconnectOutput(readInfo(previousOutput), readInfo(reconnectedOutput));
    }
  },
  getDescriptions: ({ target, outputInfo }) => ({
    short: localise('protocol.reconnect-outputs-action.short-description', 'Reconnect outputs'),
    long: localise(
      'protocol.reconnect-outputs-action.short-description',
      "${0} in protocol '${1}'",
      outputNames(outputInfo.map(({ previousOutput }) => previousOutput)),
      target.name,
    ),
  }),
  blockUndoRedo: whileOutputsAreUnseen,
});

/** The output as the hardware that is there now has it. */
function describeReconnection(output: OutputProxy) {
  const device = output.potentialDeviceProxyToReconnectTo;
  const status = output.compatibilityStatus;
  // An empty array instead of undefined lets flatMap drop an output for which no device is found
  // or whose status is not 'Compatible'. Below this line the status is known to carry
  // hardwareOutputCapabilities.
  if (!device || status.status !== 'Compatible') return [];
  // Device id, index and the internal flag are carried over unchanged, so the reconnected output
  // is the same one with a new descriptor.
  const { deviceProxyId, outputIndex, internalIsoStim } = output;
  // The later spread wins where both sides have a field of the same name, so what is known of this
  // output goes before what is known of the device.
  const lastUsedPhysicalOutputDescriptor = {
    ...device.lastUsedPhysicalDeviceInfo,
    ...status.hardwareOutputCapabilities,
  };
  const reconnectedOutput = writeInfo({
    deviceProxyId,
    lastUsedPhysicalOutputDescriptor,
    outputIndex,
    internalIsoStim,
  });
  // previousOutput is written from the proxy as it stands, still with its old descriptor, since
  // the steps above only read from it.
  return [{ previousOutput: output.write(), reconnectedOutput }];
}
