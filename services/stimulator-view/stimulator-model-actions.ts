/** Undoable changes that concern several protocols, or whole ones. */
import { localise } from 'libs/localisation/localise';
import { ActionType } from 'libs/undohistory/index';
import type { Recording } from 'libs/varn-recordings/recording';
import { z } from 'zod';
import type { StimulatorModel } from './stimulator-model';
import { kSteers, stimulatorActionAsync, whileNextStimulusIsUnseen } from './util/stimulator-action';
import { getStimulatorModel } from './util/stimulator-model-access';
import { areStageNamesEqual } from './util/stimulator-types-and-utilities';

/**
 * The model is looked up through the recording that `store` returned, so an action holds no model
 * of its own and reaches the one that the recording has at that moment.
 */
const kModel = {
  actionType: ActionType.Stimulator,
  getTarget: ({ recording }: { recording: Recording }): StimulatorModel => getStimulatorModel(recording),
};

/** The hardware gets the waveforms of all of them at once, also when one of them has failed. */
async function selectStages(
  { devices }: StimulatorModel,
  getStageName: (protocolId: string) => string | undefined,
): Promise<void> {
  const changed = [];
  devices.suppressApplyWaveform();
  try {
    for (const protocol of devices.enabledProtocols) {
      const name = getStageName(protocol.id);
      // Undo gives no name for a protocol that was not among the enabled ones when the action was
      // stored. Such a protocol keeps its stage, as does one without a stage of the wanted name.
      const index = protocol.stages.findIndex(stage => name !== undefined && areStageNamesEqual(stage.name, name));
      if (index < 0) continue;
      await protocol.bulkSelectActiveStage(index);
      changed.push(protocol);
    }
  } finally {
    // When a selection throws, the protocols before it are already in `changed` and are still
    // sent; the error reaches the caller after that.
    devices.allowApplyWaveform();
    await devices.applyWaveformForMultipleProtocols(changed);
  }
}

export const selectStageOnEnabledProtocolsAction = stimulatorActionAsync({
  ...kModel,
  actionUuid: '635a7ef3-a89e-4b1f-8aa9-68c8ba12e7c1',
  actionName: 'Select stage on enabled protocols',
  ...kSteers,
  schema: z.object({
    selectedName: z.string(),
    previousSelectedStages: z.array(z.object({ protocolId: z.string(), selectedName: z.string() })),
  }),
  store(this: StimulatorModel, selectedName: string) {
    // Taken before anything is selected, since undo has no other source for the earlier stages.
    // With protocols at 'B' and 'Stage', choosing 'C' stores both names by protocol id, and undo
    // returns each protocol to its own.
    const previousSelectedStages = this.enabledProtocols.map(({ id: protocolId, activeStage }) => ({
      protocolId,
      selectedName: activeStage.name,
    }));
    return { recording: this.recording, inputs: { selectedName, previousSelectedStages } };
  },
  do: ({ target, selectedName }) => selectStages(target, () => selectedName),
  undo: ({ target, previousSelectedStages: before }) =>
    selectStages(target, id => before.find(({ protocolId }) => protocolId === id)?.selectedName),
  getDescriptions: ({ selectedName }) => ({
    short: localise(
      'stimulator-model.selectStageOnEnabledProtocolsAction.short-description',
      'Select stage on enabled protocols',
    ),
    long: selectedName,
  }),
});

export const createProtocolAction = stimulatorActionAsync({
  ...kModel,
  actionUuid: 'c6a0f0d6-24ae-4b5c-8e62-8a1f0f6d7b0e',
  actionName: 'Create protocol',
  undoableWhile: 'sampling',
  shownIn: 'list',
  schema: z.object({ protocolId: z.string(), name: z.string() }),
  store(this: StimulatorModel) {
    // Name and id are fixed once and kept in the inputs, so that a redo makes the same protocol
    // and later actions that hold its id still find it.
    const name = this.generateUniqueProtocolName(localise('stimulator-model.new-protocol.name', 'Protocol'));
    return { recording: this.recording, inputs: { protocolId: this.createProtocolId(), name } };
  },
  do: async ({ target, protocolId, name }) => {
    target.restoreProtocolId(protocolId, false);
    await target.addProtocol(target.makeProtocol(protocolId, name));
  },
  undo: ({ target, protocolId }) => {
    // The id is given back after its protocol is gone; `do` claims it again on redo.
    target.removeProtocol(target.getProtocolOrThrow(protocolId));
    target.restoreProtocolId(protocolId, true);
  },
  getDescriptions: ({ name }) => ({
    short: localise('stimulator-model.create-protocol-action.short-description', 'Create protocol'),
    long: `'${name}'`,
  }),
});

/**
 * A loose object keeps the keys it does not name. With z.object they would be stripped, and undo
 * would rebuild a protocol from its id and name alone.
 */
const RecordSchema = z.looseObject({ id: z.string(), name: z.string() });

export const deleteProtocolAction = stimulatorActionAsync({
  ...kModel,
  actionUuid: '8f2b1a54-95f1-4d5e-a0a3-0f6b1de5c9a2',
  actionName: 'Delete protocol',
  undoableWhile: 'sampling',
  shownIn: 'list',
  schema: z.object({ protocol: RecordSchema }),
  store(this: StimulatorModel, protocol: { id: string }) {
    return { recording: this.recording, inputs: { protocol: { ...this.requireFullProtocol(protocol).write() } } };
  },
  do: ({ target, protocol }) => target.removeProtocol(target.getProtocolOrThrow(protocol.id)),
  // The protocol returns with its stored id, so no id is claimed here. It is added like a new one,
  // at the end of the list and not at its old place.
  undo: ({ target, protocol }) => target.addProtocol(target.readProtocol(protocol)),
  getDescriptions: ({ protocol }) => ({
    short: localise('stimulator-model.delete-protocol-action.short-description', 'Delete protocol'),
    long: `'${protocol.name}'`,
  }),
  // Undoing the deletion of an enabled protocol brings back one that is enabled, so only then is
  // the check asked; undefined blocks nothing.
  blockUndoRedo: (given, action) => (given.protocol.isEnabled ? whileNextStimulusIsUnseen(given, action) : undefined),
});

export const duplicateProtocolAction = stimulatorActionAsync({
  ...kModel,
  actionUuid: 'd4f5e9b7-3c0e-4d4c-9a8e-6b3a2f7c1e85',
  actionName: 'Duplicate protocol',
  undoableWhile: 'sampling',
  shownIn: 'list',
  schema: z.object({ protocol: RecordSchema, originalName: z.string() }),
  store(this: StimulatorModel, original: { id: string }) {
    const record = this.requireFullProtocol(original).write();
    // Two enabled protocols cannot have the same outputs.
    const copy = { ...record, id: this.createProtocolId(), name: this.generateUniqueProtocolName(record.name) };
    // `isEnabled` comes after the spread and so overrides the stored value. The name of the
    // original is stored apart because the copy already has its new one, such as 'Aa (1)' for
    // 'Aa'.
    const inputs = { protocol: { ...copy, isEnabled: false }, originalName: record.name };
    return { recording: this.recording, inputs };
  },
  do: async ({ target, protocol }) => {
    target.restoreProtocolId(protocol.id, false);
    await target.addProtocol(target.readProtocol(protocol));
  },
  undo: ({ target, protocol }) => {
    target.removeProtocol(target.getProtocolOrThrow(protocol.id));
    target.restoreProtocolId(protocol.id, true);
  },
  getDescriptions: ({ protocol, originalName }) => ({
    short: localise('stimulator-model.duplicate-protocol-action.short-description', 'Duplicate protocol'),
    long: localise(
      'stimulator-model.duplicate-protocol-action.long-description',
      "'${0}' as '${1}'",
      originalName,
      protocol.name,
    ),
  }),
});
