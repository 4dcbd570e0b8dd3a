/** Undoable changes of a waveform's parameters. They find the parameter by ids and names, also in a later session. */
import { kInfiniteRepeats } from 'libs/localisation/common-text-constants';
import { localise } from 'libs/localisation/localise';
import { ActionType } from 'libs/undohistory/index';
import type { Recording } from 'libs/varn-recordings/recording';
import { z } from 'zod';
import { InputsSchema } from './seen-inputs';
import { isOfSameStimulation, kStimulation, stimulationOf } from './util/same-stimulation';
import { kSteers, stimulatorAction } from './util/stimulator-action';
import { getStimulatorModel } from './util/stimulator-model-access';
import { kRepeatInfiniteValue } from './util/stimulator-types-and-utilities';
import type { WaveformParameter } from './waveform-parameter';

/**
 * The schemas below spread these in, so an action holds only strings and no live parameter.
 * findParameter resolves them anew on every do and undo, since the parameter object may be another
 * one by then.
 */
const kWhere = { protocolId: z.string(), stageId: z.string(), waveformId: z.string(), parameterName: z.string() };

interface Where {
  recording: Recording;
  protocolId: string;
  stageId: string;
  waveformId: string;
  parameterName: string;
}

/**
 * The recording comes beside the ids, not among them: it is a live object, while `where` goes into
 * the inputs that the schemas describe.
 */
function placeOf(parameter: WaveformParameter) {
  const { recording, protocolId, stageId, waveformId } = parameter.getParentContext();
  return { recording, where: { protocolId, stageId, waveformId, parameterName: parameter.name } };
}

/**
 * Takes only the three members it needs, so callers can pass a wider object, as the `do` of
 * setParameterValueAction does with all that is left of its inputs.
 */
export const findStage = ({ recording, protocolId, stageId }: Pick<Where, 'recording' | 'protocolId' | 'stageId'>) =>
  getStimulatorModel(recording).getProtocolOrThrow(protocolId).getStageOrThrow(stageId);
/**
 * Taking out the waveform and the name leaves recording, protocol and stage, which is just what
 * findStage wants. The waveform id goes along because a parameter name such as 'amplitude' says
 * nothing about the waveform it belongs to.
 */
const findParameter = ({ waveformId, parameterName, ...stage }: Where): WaveformParameter =>
  findStage(stage).findParameter(waveformId, parameterName);

/**
 * Each number travels with its unit, so that a value taken under one output's unit cannot be read
 * as one in another.
 */
const ValuesSchema = z.record(z.string(), z.object({ value: z.number(), units: z.string() }));
/** By name. */
export type ParameterValues = z.infer<typeof ValuesSchema>;

/**
 * What the outputs have a say in: the unit of a new value, and the values that are stored together with it. After a kill, an
 * action is done again before the outputs are there.
 */
const kAsOutputsWere = { newUnits: z.string().optional(), otherValues: ValuesSchema.optional() };
/**
 * Called while the inputs are being stored, before anything changes. From then on `do` uses the
 * recorded unit and values and does not ask the outputs again, so that a redo gives the same
 * result with other hardware or none.
 */
const asOutputsAre = (parameter: WaveformParameter) => ({
  newUnits: parameter.calculationGraphUnit,
  otherValues: parameter.getStoreAllOtherWaveformValues().getValues(),
});

/**
 * An absent oldValue means that the parameter had no value of its own, which the descriptions show
 * as 'default'. A stored 0 is a value, so test for undefined and not for falsiness.
 */
export const ValueBeforeSchema = z.object({
  oldValue: z.number().optional(),
  /** What outputs got, also when it was a default, or when the value had an error. */
  oldPlayedValue: z.number().optional(),
  oldUnits: z.string().optional(),
});
/** What undo restores of a parameter, whatever has changed it. */
export type ValueBefore = z.input<typeof ValueBeforeSchema>;

/** The text for several stages names the stage as well, so its further placeholders have higher numbers. */
function describeChange(
  parameter: WaveformParameter,
  [key, severalStages, oneStage, oneStageKey = 'singular-stage']: readonly [string, string, string, string?],
  ...numbers: unknown[]
): string {
  // Only the repeats count uses 1e9 as a mark for endless; in any other parameter the same number
  // is shown as it is.
  const isEndless = (value: unknown) => parameter.name === 'commonRepeats' && value === kRepeatInfiniteValue;
  const values = numbers.map(value => (isEndless(value) ? kInfiniteRepeats : value));
  const { protocolName, stageName, waveformDisplayName, multipleStages } = parameter.getParentContext();
  const name = parameter.description ?? parameter.name;
  // With several stages the names fill ${0} to ${3} and the numbers start at ${4}; with one stage
  // there are three names and the numbers start at ${3}. Both texts of a caller must keep to this,
  // or a name would appear where a value belongs.
  return multipleStages
    ? localise(`${key}.multiple-stages`, severalStages, protocolName, stageName, waveformDisplayName, name, ...values)
    : localise(`${key}.${oneStageKey}`, oneStage, protocolName, waveformDisplayName, name, ...values);
}

const kSetValue = 'Set Stimulator Waveform Parameter Value';

/**
 * Sets a value and, with the first one that is set, fixes the values of the other parameters too.
 * It keeps the number twice: as typed for the history text, and without prefix for what is really
 * set.
 */
export const setParameterValueAction = stimulatorAction({
  actionUuid: '25c91c16-b5e6-41bf-9698-fcd25acbd1d1',
  actionName: kSetValue,
  ...kSteers,
  actionType: ActionType.Stimulator,
  schema: z.object({
    ...ValueBeforeSchema.shape,
    /** As typed; null for what is no value, such as that of an emptied field, or one step more than the period of 0 Hz. */
    newValue: z.number().nullable(),
    /** Without prefix: what was typed would mean something else after another choice of range or period. */
    newUserValue: z.number().optional(),
    ...kAsOutputsWere,
    ...kWhere,
    otherParametersChanged: z.array(z.string()),
    seenInputs: InputsSchema.optional(),
    ...kStimulation,
  }),
  // Runs with the parameter as `this` and only gathers what do and undo need. All of it has to be
  // read before the change, as valueBefore and the list of other parameters would be different
  // afterwards.
  store(this: WaveformParameter, newValue: number) {
    const { recording, where } = placeOf(this);
    // NaN and the infinities become null because z.number() refuses them and JSON cannot hold
    // them. The parameter's own name is taken out of otherParametersChanged, since its old value
    // is already covered by valueBefore.
    const inputs = {
      ...this.valueBefore,
      newValue: Number.isFinite(newValue) ? newValue : null,
      newUserValue: this.convertDisplayToRaw(newValue),
      ...asOutputsAre(this),
      ...where,
      otherParametersChanged: this.getStoreAllOtherWaveformValues()
        .doDry()
        .filter(name => name !== this.name),
      seenInputs: findStage({ recording, ...where }).lookAtInputs(where.waveformId),
      ...stimulationOf(recording, where.protocolId),
    };
    return { recording, inputs };
  },
  getTarget: findParameter,
  // Without a raw value nothing happens at all: the parameter keeps its value, the others stay
  // unset and the inputs are not confirmed. The action still stands in the history.
  do: ({ target, newUserValue, otherValues, newUnits, seenInputs, ...where }) => {
    if (newUserValue === undefined) return;
    target.setRawValue(newUserValue, otherValues, newUnits);
    findStage(where).confirmInputs(where.waveformId, seenInputs);
  },
  // What remains after the target and the list is the old value, the old played value and the old
  // unit; the list names the other parameters that this action had fixed.
  undo: ({ target, otherParametersChanged, ...before }) => target.undoSetValue(before, otherParametersChanged),
  // oldValue is stored without prefix and needs converting, whereas newValue is already in display
  // form. When newValue is null, the text shows what the parameter displays, as in 'changed from
  // default to 1'.
  getDescriptions: ({ target, oldValue, newValue }) => ({
    short: localise('protocol-stage.set-waveform-value-action.short-description', 'Set stimulator parameter value'),
    long: describeChange(
      target,
      [
        'protocol-stage.set-waveform-value-action.long-description',
        "'${0}', '${1}', '${2}', '${3}' changed from ${4} to ${5}",
        "'${0}', '${1}', '${2}', changed from ${3} to ${4}",
      ],
      oldValue === undefined
        ? localise('protocol-stage.set-waveform-value-action.default-value', 'default')
        : target.convertRawToDisplay(oldValue),
      newValue ?? target.displayValue,
    ),
  }),
  collapseRepeatedActions: {
    // Typing or stepping in quick succession makes one history entry, but only within the same
    // stimulation, so that a value that was changed during another one keeps its own entry.
    actionCanBeCollapsed: (newer, current, msBetween) => isOfSameStimulation(newer, current, msBetween),
    // Only the new side is replaced. The old value and the other parameters stay those of the
    // first action, so after 1.2345, 2 and 3 a single undo returns to what was there before
    // 1.2345. An input that is no value replaces nothing, and the last real one stands.
    updateToLatestState: ({ newValue, newUserValue, newUnits, seenInputs }) =>
      newUserValue === undefined ? {} : { newValue, newUserValue, newUnits, seenInputs },
  },
});

const kSetIncrement = 'Set Amount to Increment By';

export const setAmountToIncrementByAction = stimulatorAction({
  actionUuid: 'f680cf36-0d60-4a3e-8fa6-b10ba56ef563',
  actionName: kSetIncrement,
  ...kSteers,
  actionType: ActionType.Stimulator,
  schema: z.object({
    oldValue: z.number().optional(),
    oldUnits: z.string().optional(),
    newValue: z.number().optional(),
    /** Without prefix. */
    newAmount: z.number().optional(),
    ...kAsOutputsWere,
    ...kWhere,
    otherParametersChanged: z.array(z.string()),
  }),
  // The list of other parameters is not filtered by name here: this action sets a step and no
  // value, so the parameter's own value can be among those that are fixed along with it.
  store(this: WaveformParameter, newValue: number | undefined) {
    const { recording, where } = placeOf(this);
    const otherParametersChanged = this.getStoreAllOtherWaveformValues().doDry();
    const before = { oldValue: this._incrementAmount, oldUnits: this.unitsOfIncrement };
    const newUnits = this.displayUnprefixedUnit;
    // newUnits has to follow the spread, because asOutputsAre brings a newUnits of its own that
    // would otherwise win. An increment goes with the displayed unit, not with that of the
    // calculation graph.
    const after = { newValue, newAmount: this.incrementToRaw(newValue), ...asOutputsAre(this), newUnits };
    return { recording, inputs: { ...before, ...after, ...where, otherParametersChanged } };
  },
  getTarget: findParameter,
  // Inputs without newAmount get it from newValue with the prefix that is displayed now. A stored
  // amount comes first, as it means the same under any prefix: 0.1 ms is kept as 0.0001.
  do: ({ target, newValue, newAmount = target.incrementToRaw(newValue), otherValues, newUnits }) =>
    target.setRawIncrement(newAmount, otherValues, newUnits),
  undo: ({ target, oldValue, oldUnits, otherParametersChanged }) =>
    target.undoSetAmountToIncrementBy(oldValue, otherParametersChanged, oldUnits),
  // As with values, the old increment is raw and is converted, while the new one is shown as it
  // was entered. Either can be undefined, which reads 'default'.
  getDescriptions: ({ target, oldValue, newValue }) => {
    const unset = localise('protocol-stage.set-amount-to-increment-by-action.default-value', 'default');
    return {
      short: localise('protocol-stage.set-amount-to-increment-by-action.short-description', 'Set increment'),
      long: describeChange(
        target,
        [
          'protocol-stage.set-amount-to-increment-by-action.long-description',
          "'${0}', '${1}', '${2}', '${3}' changed from ${4} to ${5}",
          "'${0}', '${1}', '${2}' changed from ${3} to ${4}",
        ],
        oldValue === undefined ? unset : target.incrementToDisplay(oldValue),
        newValue ?? unset,
      ),
    };
  },
  collapseRepeatedActions: {
    // Sets no condition on time or stimulation, unlike the action for values: steps in the size of
    // the increment are not worth an entry each.
    actionCanBeCollapsed: () => true,
    // The first action's oldValue and oldUnits are left out on purpose, so that undo goes back
    // past all merged changes.
    updateToLatestState: ({ newValue, newAmount, newUnits }) => ({ newValue, newAmount, newUnits }),
  },
});

export const setUsePeriodAction = stimulatorAction({
  actionUuid: 'dc1501f3-87ac-420e-90e9-ea6964ed940d',
  actionName: 'Set use period',
  ...kSteers,
  actionType: ActionType.Stimulator,
  schema: z.object({ ...kWhere, usePeriod: z.boolean(), valueBefore: ValueBeforeSchema.optional() }),
  // Only the new mode is stored and undo takes the old one to be its opposite, so this action is
  // for real changes of mode.
  store(this: WaveformParameter, usePeriod: boolean) {
    const { recording, where } = placeOf(this);
    return { recording, inputs: { ...where, usePeriod, valueBefore: this.valueBefore } };
  },
  getTarget: findParameter,
  do: ({ target, usePeriod }) => target.setUsePeriod(usePeriod),
  // The mode goes back first, because the old value belongs to the old mode. Inputs without
  // valueBefore restore the mode alone.
  undo: ({ target, usePeriod, valueBefore }) => {
    target.setUsePeriod(!usePeriod);
    if (valueBefore) target.undoSetValue(valueBefore);
  },
  getDescriptions: ({ target, usePeriod }) => ({
    short: localise('waveform-parameter.set-use-period-action.short-description', 'Set parameter mode'),
    long: describeChange(
      target,
      [
        'waveform-parameter.set-use-period-action.long-description',
        "'${0}', '${1}', '${2}', '${3}' mode changed to ${4}",
        "'${0}', '${1}', '${2}' mode changed to ${3}",
      ],
      usePeriod
        ? localise('waveform-parameter.set-use-period-action.period', 'Period (ms)')
        : localise('waveform-parameter.set-use-period-action.frequency', 'Frequency (Hz)'),
    ),
  }),
});

const kLink = 'waveform-parameter.link-protocol-variable';
/**
 * Each entry is the tuple that describeChange takes: key, text for several stages, text for one,
 * and optionally the key's ending. 'first' and 'unlink' have room for one variable name, 'change'
 * for the old and then the new one.
 */
const kLinkTexts = {
  first: [
    `${kLink}.long-description.initial-link`,
    "'${0}', '${1}', '${2}', '${3}' linked to variable '${4}'",
    "'${0}', '${1}', '${2}' linked to variable '${3}'",
    'singluar-stage',
  ],
  unlink: [
    `${kLink}.long-description.unlink`,
    "'${0}', '${1}', '${2}', '${3}' unlinked from variable '${4}'",
    "'${0}', '${1}', '${2}' unlinked from variable '${3}'",
  ],
  change: [
    `${kLink}.long-description.change-link`,
    "'${0}', '${1}', '${2}', '${3}' changed link from '${4}' to '${5}'",
    "'${0}', '${1}', '${2}' changed link from '${3}' to '${4}'",
  ],
} as const;

/**
 * Covers linking, unlinking and moving to another variable, told apart by which of variableName
 * and oldVariableName is undefined.
 */
export const linkVariableAction = stimulatorAction({
  actionUuid: 'da8386cc-99a9-4b57-a825-7d9c4ca066d3',
  actionName: 'Link Protocol Variable',
  ...kSteers,
  actionType: ActionType.Stimulator,
  schema: z.object({
    ...kWhere,
    variableName: z.string().optional(),
    oldVariableName: z.string().optional(),
    /** Of a parameter that followed no variable; absent when it followed the defaults. */
    previousValue: z.number().optional(),
    ...ValueBeforeSchema.shape,
    otherParametersChanged: z.array(z.string()).optional(),
    otherValues: ValuesSchema.optional(),
  }),
  store(this: WaveformParameter, variableName: string) {
    const { recording, where } = placeOf(this);
    const oldVariableName = this.linkedVariableName;
    const { valueBefore } = this;
    const { otherValues } = asOutputsAre(this);
    // An empty name is stored as undefined, which stands for unlinking. previousValue is filled
    // only when no variable was followed, while oldValue from valueBefore is there in both cases.
    const inputs = {
      ...where,
      variableName: variableName || undefined,
      oldVariableName,
      previousValue: oldVariableName === undefined ? valueBefore.oldValue : undefined,
      ...valueBefore,
      otherValues,
      otherParametersChanged: this.getStoreAllOtherWaveformValues()
        .doDry()
        .filter(name => name !== this.name),
    };
    return { recording, inputs };
  },
  getTarget: findParameter,
  do: ({ target, variableName, otherValues }) => {
    // Linking counts as setting a value, so the other parameters get their recorded values first.
    // Unlinking leaves them alone.
    if (variableName !== undefined) target.getStoreAllOtherWaveformValues().do(otherValues);
    target.variableManager.changeConnectionToConsumer(target, variableName);
  },
  // oldValue falls back to previousValue, so inputs that have only the latter are undone in the
  // same way.
  undo: ({ target, oldVariableName, previousValue, oldValue = previousValue, otherParametersChanged, ...before }) => {
    // Earlier actions do not tell the value of a parameter that followed another variable.
    if (oldVariableName !== undefined && oldValue === undefined) {
      // With a former variable and no known value, reconnecting is all that can be done. In the
      // other branch oldValue is put back into `before`, from which the destructuring took it; if
      // undefined, the parameter returns to its default.
      target.variableManager.changeConnectionToConsumer(target, oldVariableName);
    } else target.undoLinkVariable(oldVariableName, { ...before, oldValue }, otherParametersChanged);
  },
  getDescriptions: ({ target, variableName, oldVariableName }) => {
    const none = localise(`${kLink}.default-value`, 'None');
    const short = variableName
      ? localise(`${kLink}.short-description.link`, 'Link variable')
      : localise(`${kLink}.short-description.unlink`, 'Unlink variable');
    // The order of these checks matters: without an old variable it is a first link, then a
    // missing new one means unlinking, and only when both are there is it a change.
    if (oldVariableName === undefined) {
      return { short, long: describeChange(target, kLinkTexts.first, variableName ?? none) };
    }
    if (variableName === undefined) return { short, long: describeChange(target, kLinkTexts.unlink, oldVariableName) };
    return { short, long: describeChange(target, kLinkTexts.change, oldVariableName, variableName) };
  },
});
