import { UnitPrefix } from 'engine/protocol/enums';
import { localise } from 'libs/localisation/localise';
import { action, observable, observableRef } from 'mobx';
import { z } from 'zod';
import {
  convertFromOnePrefixToAnother,
  convertUnits,
  frequencyToPeriodMs,
  getInputCapability,
  getOutputDefaultForInput,
  getUnitsString,
  type InputCapability,
  kDefaultIncrementAmount,
  kDefaultWaveformParameterResolution,
  type OutputState,
  roundAndApplyPrefix,
  valueOfPrefix,
} from './parameter-values';
import type { ProtocolVariable, ProtocolVariables, VariableConsumer } from './protocol-variables';
import type { WaveformContext, WaveformParameterContext } from './stimulator-context';
import type { ScriptInput } from './util/stimulator-script-accessors';
import {
  linkVariableAction,
  type ParameterValues,
  setAmountToIncrementByAction,
  setParameterValueAction,
  setUsePeriodAction,
  type ValueBefore,
} from './waveform-parameter-actions';

export {
  convertFromOnePrefixToAnother,
  getOutputDefaultForInput,
  kDefaultIncrementAmount,
  kDefaultWaveformParameterResolution,
  roundAndApplyPrefix,
} from './parameter-values';

/** Stored: never change a number. */
export enum WaveformParameterVersions {
  RemoveStringUserValue = 2,
  Latest = 2,
}

const optional = <Schema extends z.ZodType>(schema: Schema) =>
  schema.nullish().transform(value => (value ?? undefined) as z.output<Schema> | undefined);

export const WaveformParameterSchema = z.object({
  version: z.number().max(WaveformParameterVersions.Latest),
  userValue: optional(z.number()),
  hiddenOnStimControlPanel: z.boolean(),
  incrementAmount: optional(z.number()),
  variableId: z.string().optional(),
  usePeriod: z.boolean().optional(),
  /** Of the value and of the step, where outputs decide on the unit. */
  userUnits: z.string().optional(),
  incrementUnits: z.string().optional(),
});
export type StoredWaveformParameter = z.input<typeof WaveformParameterSchema>;

export enum WaveformParameterError {
  variableUnitsMismatch = 'variableUnitsMismatch',
  outOfRange = 'outOfRange',
}

export interface ValueRange {
  rangeMin?: number | undefined;
  rangeMax?: number | undefined;
}

export interface InputValueInfo {
  paramName: string;
  paramIndex: number;
  value: number;
}

/** The waveform's other parameters, which are stored together with the first one that the user sets. */
export interface StoreAllOperation {
  /** The names of those that would be stored. */
  doDry(): string[];
  getValues(): ParameterValues;
  /** With the values that they have, or with those that they had when this was done first. */
  do(values?: ParameterValues): void;
  undo(names: readonly string[]): void;
}

/** What a parameter knows of its surroundings. */
export interface ParameterLinks {
  outputState: OutputState & { readonly isStimulating: boolean };
  waveformCalcInputAccess: {
    onInputValueChanged(info: InputValueInfo): void;
    /** The value is the same, in other words. */
    syncMetadata(): void;
  };
  variableManager: ProtocolVariables;
  /** False while the waveform has other inputs than the user has seen. */
  isConfirmed(): boolean;
  getStoreAllOtherWaveformValues(): StoreAllOperation;
  getParentContext(): WaveformContext;
  /** By property of the inputs. */
  getControlledValues(): Readonly<Record<string, number>>;
}

/** Older records held what was typed. */
const upgraded = (record: unknown): unknown => {
  const { version, userValue } = record as { version?: number; userValue?: unknown };
  if (version !== undefined && version >= WaveformParameterVersions.RemoveStringUserValue) return record;
  const value = typeof userValue === 'string' ? Number.parseFloat(userValue) : userValue;
  return {
    ...(record as object),
    userValue: Number.isNaN(value) ? undefined : value,
    version: WaveformParameterVersions.Latest,
  };
};

/**
 * One input of a waveform in one stage. Its value comes from the protocol, from a variable, from the user, from the hardware or
 * from the waveform itself, in this order. Values are kept without prefix, frequencies as such even where periods are shown.
 *
 * Outputs can change from volts to amperes, and 50 mV must not become 50 mA: a height counts only in the unit in which the user
 * gave it, and is 0 in the other one.
 *
 * Outputs get the value only through `play` and `beginToPlay`. An action that can change it stores `valueBefore`, and its undo calls
 * `undoSetValue`.
 */
export class WaveformParameter implements VariableConsumer {
  @observable accessor userValue: number | undefined;
  @observable private accessor userUnits: string | undefined;
  @observable accessor _incrementAmount: number | undefined;
  @observable private accessor incrementUnits: string | undefined;
  @observable accessor _hiddenOnStimControlPanel = false;
  @observable accessor _usePeriod = false;
  @observableRef accessor linkedVariable: ProtocolVariable | undefined;
  /** What the waveform has got. */
  private playedValue: number | undefined;

  constructor(
    readonly scriptInput: ScriptInput,
    readonly inputIndex: number,
    private readonly links: ParameterLinks,
    record?: StoredWaveformParameter,
  ) {
    if (!record) return;
    this.userValue = record.userValue ?? undefined;
    this._incrementAmount = record.incrementAmount ?? undefined;
    this._hiddenOnStimControlPanel = record.hiddenOnStimControlPanel;
    this._usePeriod = record.usePeriod ?? false;
    this.userUnits = record.userUnits ?? this.calculationGraphUnit;
    this.incrementUnits = record.incrementUnits ?? this.displayUnprefixedUnit;
  }

  /** It follows its variable again, when there still is one. */
  static read(
    record: unknown,
    scriptInput: ScriptInput,
    inputIndex: number,
    links: ParameterLinks,
    variables: ProtocolVariables = links.variableManager,
  ): WaveformParameter {
    const stored = WaveformParameterSchema.parse(upgraded(record));
    const variable = stored.variableId === undefined ? undefined : variables.getVariable(stored.variableId);
    const parameter = new WaveformParameter(scriptInput, inputIndex, links, stored);
    // Earlier records do not tell the unit, but a value that came from a variable has the variable's.
    if (variable && parameter.isHeight) parameter.userUnits = stored.userUnits ?? variable.units;
    variable?.restoreConsumer(parameter);
    return parameter;
  }
  write(): StoredWaveformParameter {
    return {
      version: WaveformParameterVersions.Latest,
      userValue: this.userValue,
      hiddenOnStimControlPanel: this.hiddenOnStimControlPanel,
      incrementAmount: this._incrementAmount,
      variableId: this.linkedVariable?.id,
      ...(this.canUsePeriod && { usePeriod: this.usePeriod }),
      ...(this.isHeight && this.userValueIsSet && { userUnits: this.userUnits }),
      ...((this.isHeight || this.canUsePeriod) &&
        this._incrementAmount !== undefined && { incrementUnits: this.incrementUnits }),
    };
  }

  get name(): string {
    return this.scriptInput.name;
  }
  get description(): string | undefined {
    const { description } = this.scriptInput;
    return this.usePeriod ? description?.replace(/Frequency/g, 'Period').replace(/frequency/g, 'period') : description;
  }
  get context(): WaveformParameterContext {
    return { ...this.getParentContext(), parameterId: this.name, parameterName: this.name };
  }
  getParentContext(): WaveformContext {
    return this.links.getParentContext();
  }
  getStoreAllOtherWaveformValues(): StoreAllOperation {
    return this.links.getStoreAllOtherWaveformValues();
  }
  get variableManager(): ProtocolVariables {
    return this.links.variableManager;
  }

  // Where the value comes from

  get controlledValue(): number | undefined {
    const values = this.links.getControlledValues();
    const property = this.scriptInput.properties?.find(one => Object.hasOwn(values, one));
    return property === undefined ? undefined : values[property];
  }
  /** Not for the user. */
  get controlledByCode(): boolean {
    return this.controlledValue !== undefined;
  }
  get userValueIsSet(): boolean {
    return this.userValue !== undefined;
  }
  get hasSavedChanges(): boolean {
    return this.userValueIsSet || this.linkedVariable !== undefined;
  }

  /** Before it is rounded. */
  get rawValue(): number {
    return this.controlledValue ?? this.valueOfVariable ?? this.valueOfUser ?? this.defaultValue;
  }
  private get valueOfUser(): number | undefined {
    return this.userValueIsSet && this.userUnits !== this.calculationGraphUnit ? 0 : this.userValue;
  }
  /** Depends on the outputs, in its default and in its unit. */
  get isHeight(): boolean {
    return this.scriptInput.properties?.includes('stimulatorAmplitude') === true;
  }
  private get defaultValue(): number {
    const { default: scriptDefault = 0 } = this.scriptInput;
    return (
      getOutputDefaultForInput(this.scriptInput, this.links.outputState) ??
      (Number.parseFloat(String(scriptDefault)) || 0)
    );
  }
  /** Exact, also where the value that the parameter took from it was rounded for another range. */
  private get valueOfVariable(): number | undefined {
    const { linkedVariable: variable } = this;
    if (!variable || this.unitsMismatch) return undefined;
    const value = convertFromOnePrefixToAnother(variable.value, variable.unitPrefix, UnitPrefix.kNoPrefix);
    if (!this.usePeriod) return value;
    return value > 0 ? 1 / value : Number.POSITIVE_INFINITY;
  }
  private get unitsMismatch(): boolean {
    return this.linkedVariable !== undefined && this.linkedVariable.units !== this.displayUnprefixedUnit;
  }

  /** As the waveform gets it: what is shown is what is played. */
  get calculationGraphValue(): number {
    return this.round(this.rawValue);
  }
  private round(value: number): number {
    // A long period is a small part of 1 Hz: rounded as a frequency it would be another one.
    if (this.usePeriod) return this.convertDisplayToRaw(this.convertRawToDisplay(value)) ?? value;
    return roundAndApplyPrefix(value, this.usedResolution, UnitPrefix.kNoPrefix);
  }
  get displayValue(): number {
    return this.convertRawToDisplay(this.rawValue);
  }
  convertRawToDisplay(value: number): number {
    const shown = this.usePeriod ? frequencyToPeriodMs(value) : value;
    return roundAndApplyPrefix(shown, this.usedResolution, this.shownPrefix);
  }
  /** Nothing for what cannot be a value: an emptied field, or a period of no length. */
  convertDisplayToRaw(value: number): number | undefined {
    if (!Number.isFinite(value) || (this.usePeriod && value <= 0)) return undefined;
    return (this.usePeriod ? 1000 / value : value) * valueOfPrefix(this.shownPrefix);
  }

  // Units and ranges

  private get capability(): InputCapability | undefined {
    return getInputCapability(this.scriptInput, this.links.outputState);
  }
  get unitPrefix(): UnitPrefix {
    return this.capability?.unitPrefix ?? this.scriptInput.unitPrefix ?? UnitPrefix.kNoPrefix;
  }
  /** Periods are in milliseconds, whatever the frequency has. */
  private get shownPrefix(): UnitPrefix {
    return this.usePeriod ? UnitPrefix.kNoPrefix : this.unitPrefix;
  }
  get calculationGraphUnit(): string {
    return this.capability?.units ?? this.scriptInput.unit ?? '';
  }
  get displayUnprefixedUnit(): string {
    return this.usePeriod ? 's' : this.calculationGraphUnit;
  }
  get displayPrefixedUnit(): string {
    return this.usePeriod ? 'ms' : getUnitsString(this.calculationGraphUnit, this.unitPrefix);
  }
  get resolution(): number | undefined {
    return this.capability?.resolution ?? this.scriptInput.resolution;
  }
  private get usedResolution(): number {
    return this.resolution ?? kDefaultWaveformParameterResolution * valueOfPrefix(this.shownPrefix);
  }

  get calculationGraphRange(): ValueRange {
    const { capability } = this;
    const { range } = this.scriptInput;
    return { rangeMin: capability?.min ?? range?.rangeMin, rangeMax: capability?.max ?? range?.rangeMax };
  }
  get displayRange(): ValueRange {
    const { rangeMin, rangeMax } = this.calculationGraphRange;
    if (this.usePeriod) {
      return {
        rangeMin: rangeMax ? frequencyToPeriodMs(rangeMax) : undefined,
        rangeMax: rangeMin ? frequencyToPeriodMs(rangeMin) : undefined,
      };
    }
    const shown = (bound: number | undefined) =>
      bound === undefined ? undefined : roundAndApplyPrefix(bound, this.usedResolution, this.unitPrefix);
    return { rangeMin: shown(rangeMin), rangeMax: shown(rangeMax) };
  }

  /**
   * For a waveform that begins, or gets other outputs. While the parameter cannot follow its variable, it is what the field shows.
   * In place of a value out of range, one from before or the first one of the waveform can be far too much in another range:
   * without its height, it gives no stimulus.
   */
  beginToPlay(): number {
    this.playedValue = this.findPlayable();
    return this.playedValue;
  }
  private findPlayable(before?: number): number {
    if (!this.error || this.isInRange(this.rawValue)) return this.calculationGraphValue;
    if (before !== undefined && this.isInRange(before)) return before;
    if (this.isHeight) return 0;
    const { rangeMin = Number.NEGATIVE_INFINITY, rangeMax = Number.POSITIVE_INFINITY } = this.calculationGraphRange;
    return Math.min(rangeMax, Math.max(rangeMin, this.defaultValue));
  }
  /** What outputs get. An error keeps a new value from them, and the one before it goes on. */
  get givenValue(): number {
    return (this.error && this.playedValue) ?? this.findPlayable();
  }
  private isInRange(value: number): boolean {
    const { rangeMin = Number.NEGATIVE_INFINITY, rangeMax = Number.POSITIVE_INFINITY } = this.calculationGraphRange;
    return Number.isFinite(value) && value >= rangeMin && value <= rangeMax;
  }

  /** Of what the user has set; defaults are never wrong. */
  get error(): { errorType: WaveformParameterError; message: string } | undefined {
    const value = this.valueOfVariable ?? this.valueOfUser;
    if (value === undefined) return undefined;
    if (this.unitsMismatch) {
      const message = localise(
        'waveform-parameter.error.variable-units-mismatch',
        'The parameter units no longer match the units of the linked protocol variable "${0}"',
        this.linkedVariable?.name,
      );
      return { errorType: WaveformParameterError.variableUnitsMismatch, message };
    }
    if (this.isInRange(value)) return undefined;
    const isShownBelow = value < (this.calculationGraphRange.rangeMin ?? Number.NEGATIVE_INFINITY) !== this.usePeriod;
    const { rangeMin = 0 } = this.displayRange;
    const message = isShownBelow
      ? localise('waveform-parameter.error.too-small', 'Value must be greater than ${0}', rangeMin)
      : localise('waveform-parameter.error.too-large', 'Value must be less than ${0}', this.displayRange.rangeMax);
    return { errorType: WaveformParameterError.outOfRange, message };
  }

  // Changes

  /** The value is in display units. One out of range is kept, but not played. */
  setValue(prefixedValue: number, storeAllOtherWaveformValues = true): void {
    const value = this.convertDisplayToRaw(prefixedValue);
    if (value !== undefined) this.setRawValue(value, storeAllOtherWaveformValues ? undefined : {});
  }
  isSetTo(prefixedValue: number): boolean {
    const isSame = this.userValueIsSet && this.convertDisplayToRaw(prefixedValue) === this.valueOfUser;
    return isSame && this.links.isConfirmed();
  }
  /** The others are those to be stored with it. */
  @action setRawValue(value: number, others?: ParameterValues, units = this.calculationGraphUnit): void {
    if (value !== this.userValue || this.userUnits !== units) {
      this.userValue = value;
      this.userUnits = units;
      this.getStoreAllOtherWaveformValues().do(others);
    }
    if (!this.error) this.updateWaveformCalc();
  }
  @setParameterValueAction
  uaSetValue(_prefixedValue: number): void {}
  /** For undo. */
  get valueBefore(): ValueBefore {
    return {
      oldValue: this.userValue,
      oldPlayedValue: this.givenValue,
      oldUnits: this.userValueIsSet ? this.userUnits : this.calculationGraphUnit,
    };
  }
  @action undoSetValue(
    { oldValue, oldPlayedValue, oldUnits = this.calculationGraphUnit }: ValueBefore,
    otherParametersChanged: readonly string[] = [],
  ): void {
    this.userValue = oldValue ?? (this.wouldJumpFrom(oldPlayedValue) ? oldPlayedValue : undefined);
    this.userUnits = oldUnits;
    this.getStoreAllOtherWaveformValues().undo(otherParametersChanged);
    this.play(this.findPlayable(oldUnits === this.calculationGraphUnit ? oldPlayedValue : undefined));
  }
  /** Before it is played, whoever has chosen its height. It stays so, whatever outputs come. */
  @action limitHeight(most: number): void {
    if (!this.isHeight) return;
    const { rawValue } = this;
    const limited = Math.max(-most, Math.min(most, rawValue));
    if (this.userValueIsSet && limited === rawValue) return;
    this.variableManager.forgetConsumer(this);
    this.linkedVariable = undefined;
    this.userValue = limited;
    this.userUnits = this.calculationGraphUnit;
  }
  /** It follows the defaults again. */
  @action resetValue(): void {
    if (!this.userValueIsSet || this.wouldJumpFrom(this.valueOfUser)) return;
    this.userValue = undefined;
    this.updateWaveformCalc();
  }
  /** The default may have changed with the outputs since the user set a value: nobody has chosen it for a stimulus that plays. */
  private wouldJumpFrom(value: number | undefined): boolean {
    const { isStimulating } = this.links.outputState;
    return isStimulating && value !== undefined && this.round(value) !== this.round(this.defaultValue);
  }
  updateWaveformCalc(): void {
    this.play(this.calculationGraphValue);
  }
  private play(value: number): void {
    // Hardware must not get a stream of values that it has.
    if (value === this.playedValue) return;
    const { name: paramName, inputIndex: paramIndex } = this;
    this.links.waveformCalcInputAccess.onInputValueChanged({ paramName, paramIndex, value });
    this.playedValue = value;
  }

  /** In display units. Nothing when it was chosen for others: a step of 50 ms is none of 50 Hz. */
  get amountToIncrementBy(): number | undefined {
    if (this._incrementAmount === undefined || this.incrementUnits !== this.displayUnprefixedUnit) return undefined;
    return this.incrementToDisplay(this._incrementAmount);
  }
  incrementToDisplay(amount: number): number {
    return Number((amount / valueOfPrefix(this.shownPrefix)).toPrecision(12));
  }
  incrementToRaw(displayAmount: number | undefined): number | undefined {
    return displayAmount === undefined ? undefined : displayAmount * valueOfPrefix(this.shownPrefix);
  }
  @action setRawIncrement(
    amount: number | undefined,
    others?: ParameterValues,
    units = this.displayUnprefixedUnit,
  ): void {
    this._incrementAmount = amount;
    this.incrementUnits = units;
    this.getStoreAllOtherWaveformValues().do(others);
  }
  @setAmountToIncrementByAction
  uaSetAmountToIncrementBy(_displayAmount: number | undefined): void {}
  get unitsOfIncrement(): string | undefined {
    return this.incrementUnits;
  }
  @action undoSetAmountToIncrementBy(
    oldAmount: number | undefined,
    otherParametersChanged: readonly string[],
    oldUnits = this.displayUnprefixedUnit,
  ): void {
    this._incrementAmount = oldAmount;
    this.incrementUnits = oldUnits;
    this.getStoreAllOtherWaveformValues().undo(otherParametersChanged);
  }
  incrementCurrentValue(isUp: boolean): void {
    const step = this.amountToIncrementBy ?? kDefaultIncrementAmount;
    const { displayValue } = this;
    // 0.1 + 0.2 is to be 0.3.
    this.uaSetValue(Number((isUp ? displayValue + step : displayValue - step).toPrecision(12)));
  }

  get canUsePeriod(): boolean {
    return this.scriptInput.unit === 'Hz';
  }
  get usePeriod(): boolean {
    return this._usePeriod && this.canUsePeriod;
  }
  @action setUsePeriod(usePeriod: boolean): void {
    this._usePeriod = usePeriod;
    // Its unit may fit again, and the variable have changed meanwhile.
    if (this.linkedVariable) this.onVariableUnitsChange(this.linkedVariable.name);
    // It is rounded as it is shown.
    if (!this.error) this.updateWaveformCalc();
    this.links.waveformCalcInputAccess.syncMetadata();
  }
  @setUsePeriodAction
  uaSetUsePeriod(_usePeriod: boolean): void {}

  get hiddenOnStimControlPanel(): boolean {
    return this._hiddenOnStimControlPanel;
  }
  @action toggleParameterHidden(): void {
    this._hiddenOnStimControlPanel = !this._hiddenOnStimControlPanel;
  }

  // Following a variable

  get linkedVariableName(): string | undefined {
    return this.linkedVariable?.name;
  }
  undoLinkVariable(variableName: string | undefined, before: ValueBefore, otherParametersChanged?: string[]): void {
    this.variableManager.changeConnectionToConsumer(this, variableName);
    this.undoSetValue(before, otherParametersChanged);
  }
  @linkVariableAction
  uaLinkVariable(_variableName: string): void {}

  @action onVariableAdded(variable: ProtocolVariable): void {
    this.linkedVariable = variable;
  }
  /** The last value stays. */
  @action onVariableRemoved(variableName: string): void {
    if (this.linkedVariableName !== variableName) return;
    const { valueOfVariable: last } = this;
    this.linkedVariable = undefined;
    if (last !== undefined && Number.isFinite(last)) {
      // It can have changed while its unit did not fit.
      this.userValue = last;
      this.userUnits = this.calculationGraphUnit;
    }
    if (!this.error) this.updateWaveformCalc();
  }
  @action onVariableValueChange(variableName: string): void {
    if (this.linkedVariableName !== variableName) {
      console.warn('Waveform parameter is listening to variable that it has not cached.');
      return;
    }
    const value = this.valueOfVariable;
    if (value !== undefined && Number.isFinite(value)) this.setRawValue(value);
  }
  onVariableUnitsChange(variableName: string): void {
    this.onVariableValueChange(variableName);
  }
  valueIn(units: string): number | undefined {
    if (units !== this.displayUnprefixedUnit) return undefined;
    return convertUnits(this.rawValue, this.calculationGraphUnit, units);
  }
}
