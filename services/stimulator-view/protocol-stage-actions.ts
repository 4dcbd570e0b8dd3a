/** Undoable changes of a stage. */
import { localise } from 'libs/localisation/localise';
import { ActionType } from 'libs/undohistory/index';
import { z } from 'zod';
import type { ProtocolStage } from './protocol-stage';
import { InputsSchema } from './seen-inputs';
import { stimulatorAction, stimulatorActionAsync } from './util/stimulator-action';
import { displayNameOf, getAllScriptWaveforms } from './util/stimulator-script-accessors';
import { findStage, ValueBeforeSchema } from './waveform-parameter-actions';

/**
 * Spread into both schemas below, so that the stage is stored by its ids and findStage can look it
 * up anew for each do and undo.
 */
const kWhere = { protocolId: z.string(), stageId: z.string() };

export const setStageNameAction = stimulatorAction({
  actionUuid: '0f3c6c2b-8a5b-4f5e-9a2c-4f7e2f6d1a94',
  actionName: 'Rename stage',
  undoableWhile: 'sampling',
  shownIn: 'list',
  actionType: ActionType.Stimulator,
  schema: z.object({ ...kWhere, oldName: z.string(), newName: z.string() }),
  // The name is kept as typed. Trimming happens only in the description, and setName passes the
  // text through the check for stage names when the action is done.
  store(this: ProtocolStage, newName: string) {
    const { recording, protocolId, stageId } = this.context;
    return { recording, inputs: { protocolId, stageId, oldName: this.name, newName } };
  },
  getTarget: findStage,
  do: ({ target, newName }) => target.setName(newName),
  undo: ({ target, oldName }) => target.setName(oldName),
  getDescriptions: ({ target, oldName, newName }) => ({
    short: localise('protocol-stage.rename-action.short-description', 'Rename stimulator stage'),
    long: localise(
      'protocol-stage.rename-action.long-description',
      "from '${0}' to '${1}' in protocol '${2}'",
      oldName,
      newName.trim(),
      target.context.protocolName,
    ),
  }),
  collapseRepeatedActions: {
    // Renames in a row become one entry: 'A' to 'B' and then 'B' to 'C' undoes from 'C' straight
    // to 'A', since only newName is taken from the later one.
    actionCanBeCollapsed: () => true,
    updateToLatestState: ({ newName }) => ({ newName }),
  },
});

function nameOfWaveform(waveformId: string): string {
  const waveform = getAllScriptWaveforms().find(({ name }) => name === waveformId);
  return waveform ? displayNameOf(waveform) : '';
}

export const setWaveformCalculationAction = stimulatorActionAsync({
  actionUuid: '5d7c1e0e-2b0d-4b57-8d0b-1e9d6a6c8b13',
  actionName: 'Change stimulator waveform',
  undoableWhile: 'sampling',
  actionType: ActionType.Stimulator,
  schema: z.object({
    ...kWhere,
    oldWaveformId: z.string(),
    newWaveformId: z.string(),
    mostHeight: z.number().optional(),
    seenInputs: InputsSchema.optional(),
    /** Of the new waveform, as they were before they were limited. */
    heights: z
      .array(
        z.object({
          parameterName: z.string(),
          variableName: z.string().optional(),
          valueBefore: ValueBeforeSchema,
        }),
      )
      .optional(),
  }),
  store(this: ProtocolStage, newWaveformId: string) {
    const { recording, protocolId, stageId } = this.context;
    const { selectedWaveformId: oldWaveformId, playedHeight: mostHeight } = this;
    // Heights matter only while something is being played, which is when playedHeight is a number.
    // They must be read here, before selectWaveform limits them, or undo would have nothing to go
    // back to.
    const limited = mostHeight === undefined ? [] : this.getHeights(newWaveformId);
    const heights = limited.map(({ name: parameterName, linkedVariableName, valueBefore }) => ({
      parameterName,
      variableName: linkedVariableName,
      valueBefore,
    }));
    const seenInputs = this.lookAtInputs(newWaveformId);
    const inputs = { protocolId, stageId, oldWaveformId, newWaveformId, mostHeight, seenInputs, heights };
    return { recording, inputs };
  },
  getTarget: findStage,
  do: ({ target, newWaveformId, mostHeight, seenInputs }) => {
    // Must come before the selection: selectWaveform ends by reporting a full change, and the
    // stage offers no playable waveform as long as its inputs count as changed. Without seenInputs
    // nothing is confirmed.
    target.confirmInputs(newWaveformId, seenInputs);
    // With heights of -3 and 2 playing when the action was stored, mostHeight is 3, and the new
    // waveform's heights are limited to that. Undefined leaves them alone.
    return target.selectWaveform(newWaveformId, mostHeight);
  },
  // The old waveform comes back without a limit, so its own heights stay as they are. Only those
  // of the new waveform were touched and need their earlier value or variable again.
  undo: async ({ target, oldWaveformId, newWaveformId, heights = [] }) => {
    // Not awaited yet: the selection has already switched when this call returns, so the heights
    // are put back at once, on a waveform that is normally no longer the selected one, and the
    // stage does not pass their changes on.
    const selected = target.selectWaveform(oldWaveformId);
    for (const { parameterName, variableName, valueBefore } of heights) {
      target.findParameter(newWaveformId, parameterName).undoLinkVariable(variableName, valueBefore);
    }
    // Undo counts as finished, or as failed, only with the change of waveform itself.
    await selected;
  },
  getDescriptions: ({ target, oldWaveformId, newWaveformId }) => {
    const { protocolName, stageName, multipleStages } = target.context;
    const [before, after] = [oldWaveformId, newWaveformId].map(nameOfWaveform);
    return {
      short: localise('protocol-stage.chooseWaveformAction.short-description', 'Change stimulator waveform'),
      long: multipleStages
        ? localise(
            'protocol-stage.chooseWaveformAction.long-description.multiple-stages',
            "'${0}', '${1}' changed from '${2}' to '${3}'",
            protocolName,
            stageName,
            before,
            after,
          )
        : localise(
            'protocol-stage.chooseWaveformAction.long-description.single-stage',
            "'${0}' changed from '${1}' to '${2}'",
            protocolName,
            before,
            after,
          ),
    };
  },
});
