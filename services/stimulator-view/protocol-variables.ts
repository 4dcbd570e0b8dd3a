/*
 * Holds the named numbers of a protocol and tells the waveform parameters linked to them about
 * each change. A record is parsed into a variable, which keeps value, unit and prefix as
 * observables and a list of consumers; changing the value or unit writes the fields first and then
 * calls the consumers one by one. The collection hands its own name check and the context of its
 * protocol to its variables, so names are compared across the whole list. Methods that begin with
 * "ua" have empty bodies here: what they do lies in their decorators, while the plain methods
 * beside them change the state directly.
 */
import { UnitPrefix } from 'engine/protocol/enums';
import { requireExists } from 'libs/utility/assert';
import { roundToOrderOfMagnitude } from 'libs/utility/rounding';
import { action, observable, observableShallow } from 'mobx';
import { isUnitOfOutputs } from './output-ranges';
import {
  convertFromOnePrefixToAnother,
  convertUnits,
  getUnitsString,
  kDefaultIncrementAmount,
} from './parameter-values';
import {
  type StoredVariable,
  type StoredVariables,
  VariableSchema,
  type VariableState,
  VariablesSchema,
} from './protocol-variable-records';
import {
  createVariableAction,
  deleteVariableAction,
  setVariableStateAction,
  setVariableValueAction,
} from './protocol-variables-actions';
import type { ProtocolContext, VariableContext, WaveformParameterContext } from './stimulator-context';
import { checkName, type NameCheck, renamed, type VariableNameError } from './util/stimulator-types-and-utilities';
import type { ValueBefore } from './waveform-parameter-actions';

/** A waveform parameter that follows a variable. */
export interface VariableConsumer {
  /** As people call it. */
  readonly description?: string | undefined;
  readonly context: WaveformParameterContext;
  readonly valueBefore: ValueBefore;
  undoSetValue(before: ValueBefore): void;
  /** What a variable with these units would have to be, so that the value stays. Nothing when it could not follow such a one. */
  valueIn(units: string): number | undefined;
  /**
   * Called once the consumer is in the variable's list. After restoreConsumer alone, no value
   * change follows it.
   */
  onVariableAdded(variable: ProtocolVariable): void;
  /**
   * The number is not passed along: the variable already holds the new one at this moment.
   */
  onVariableValueChange(variableName: string): void;
  /**
   * Value, unit and prefix are all written by then. The number may have changed too, and no
   * onVariableValueChange follows for that.
   */
  onVariableUnitsChange(variableName: string): void;
  /**
   * On a plain unlink the consumer has already left the list; when the variable is disposed, it is
   * still in it.
   */
  onVariableRemoved(variableName: string): void;
}

type NameValidator = (name: string) => NameCheck<VariableNameError>;

/** A number with a unit that drives parameters in all stages of its protocol. */
export class ProtocolVariable {
  /**
   * Stays the same through renames. Look-ups by getVariable use it, whereas links to parameters
   * are made by name.
   */
  readonly id: string;
  @observable private accessor currentName: string;
  /**
   * Private, because a write without a loop over the consumers would leave them at the old number;
   * restoreValue and setUnits do both.
   */
  @observable private accessor currentValue: number;
  @observable accessor units: string;
  @observable accessor unitPrefix: UnitPrefix;
  @observable accessor increment: number | undefined;
  @observable accessor hiddenOnStimControlPanel: boolean;
  /**
   * Shallow: a change of membership is observed, but the consumers do not become observable
   * themselves.
   */
  @observableShallow accessor consumers: VariableConsumer[] = [];

  constructor(
    record: StoredVariable,
    private readonly validateName: NameValidator,
    private readonly getParentContext: () => ProtocolContext,
  ) {
    this.id = record.id;
    this.currentName = record.name;
    this.currentValue = record.value;
    this.units = record.units;
    this.unitPrefix = record.unitPrefix;
    this.increment = record.increment;
    this.hiddenOnStimControlPanel = record.hiddenOnStimControlPanel;
  }

  static read(record: unknown, validateName: NameValidator, getParentContext: () => ProtocolContext): ProtocolVariable {
    return new ProtocolVariable(VariableSchema.parse(record), validateName, getParentContext);
  }
  write(): StoredVariable {
    const { id, name, value, units, increment, unitPrefix, hiddenOnStimControlPanel } = this;
    return { id, name, value, units, increment, unitPrefix, hiddenOnStimControlPanel };
  }

  get context(): VariableContext {
    return { ...this.getParentContext(), variableId: this.id, variableName: this.name };
  }

  /**
   * Has neither id nor value, so whoever wants an earlier state back exactly has to keep the
   * number as well and pass it to setState.
   */
  get state(): VariableState {
    const { name, units, unitPrefix, increment } = this;
    return { name, units, unitPrefix, increment };
  }
  /**
   * The name comes first, so that consumers called by setUnits already hear the new one. Without a
   * value, the present number is converted from the old unit; a given value is stored as it is,
   * without rounding.
   */
  @action setState({ name, units, unitPrefix, increment }: VariableState, value?: number): void {
    this.setName(name);
    this.setUnits(units, unitPrefix, value);
    this.setIncrement(increment);
  }
  @setVariableStateAction
  uaSetState(_state: VariableState): void {}

  get name(): string {
    return this.currentName;
  }
  @action setName(name: string): void {
    // Once this variable is in the list, its own name is among those the check compares with, so
    // the present name is handed over too. Consumers are not called on a rename.
    this.currentName = renamed(this.name, name, this.validateName, 'variable');
  }

  /** In the unit with its prefix. */
  get value(): number {
    return this.currentValue;
  }
  setValue(value: number): { success: true } {
    this.restoreValue(roundToOrderOfMagnitude(value, -3));
    return { success: true };
  }
  /** Exactly: another prefix can have given it more decimals than the user may type. */
  @action restoreValue(value: number): void {
    // Written before the loop, since consumers get only the name and may read the number while
    // they are called.
    this.currentValue = value;
    for (const consumer of this.consumers) consumer.onVariableValueChange(this.name);
  }
  @setVariableValueAction
  uaSetValue(_value: number): void {}
  incrementCurrentValue(isUp: boolean): void {
    // Only a missing increment takes the default; an increment of 0 counts as set and leaves the
    // value where it is.
    const step = this.increment ?? kDefaultIncrementAmount;
    // 0.7 + 0.1 is to be 0.8.
    this.uaSetValue(Number((isUp ? this.value + step : this.value - step).toPrecision(12)));
  }

  get unitString(): string {
    return getUnitsString(this.units, this.unitPrefix);
  }
  /**
   * The default for the value is worked out before the body runs, while the old unit and prefix
   * are still in place. Computed after the writes below, it would convert from the new unit to
   * itself.
   */
  @action setUnits(units: string, unitPrefix: UnitPrefix, value = this.valueIn(units, unitPrefix)): void {
    this.currentValue = value;
    this.units = units;
    this.unitPrefix = unitPrefix;
    for (const consumer of this.consumers) consumer.onVariableUnitsChange(this.name);
  }
  /**
   * What it drives may be playing. So another unit keeps what the value means, not its number. Where nothing means the same, the
   * parameters that can follow it again keep what they have, and volts do not become as many amperes: the value starts anew at 0.
   */
  valueIn(units: string, unitPrefix: UnitPrefix): number {
    // The prefix is taken off before the units are converted, and the new one is put on at the
    // end. So 500 with the milli prefix becomes 0.5, and stays 0.5 if the same unit is wanted
    // without a prefix.
    const value = convertUnits(
      convertFromOnePrefixToAnother(this.currentValue, this.unitPrefix, UnitPrefix.kNoPrefix),
      this.units,
      units,
    );
    // Consumers are asked only when the units do not convert, and the first in order of linking
    // that has an answer decides. The tests are for undefined, so a result of 0 counts as an
    // answer.
    const kept = value ?? this.consumers.map(consumer => consumer.valueIn(units)).find(one => one !== undefined);
    if (kept === undefined) return isUnitOfOutputs(units) ? 0 : this.currentValue;
    // Twelve digits cut off the binary remainders that scaling by a prefix can leave.
    return Number(convertFromOnePrefixToAnother(kept, UnitPrefix.kNoPrefix, unitPrefix).toPrecision(12));
  }
  @action setIncrement(increment: number | undefined): void {
    this.increment = increment;
  }
  @action setHiddenOnStimControlPanel(isHidden: boolean): void {
    this.hiddenOnStimControlPanel = isHidden;
  }

  // Links

  addConsumer(consumer: VariableConsumer): void {
    // Linking comes first, so the consumer knows its variable before it is told to take over the
    // value.
    this.restoreConsumer(consumer);
    consumer.onVariableValueChange(this.name);
  }
  /** For a parameter that was read with the value it had: its stage may not be complete yet. */
  @action restoreConsumer(consumer: VariableConsumer): void {
    // Duplicates are not looked for: a consumer listed twice would hear each change twice. That is
    // why changeConnectionToConsumer unlinks before it links.
    this.consumers.push(consumer);
    consumer.onVariableAdded(this);
  }
  @action removeConsumer(consumer: VariableConsumer): void {
    const place = this.consumers.indexOf(consumer);
    // A consumer that is not linked here hears nothing, which lets changeConnectionToConsumer call
    // this on all variables.
    if (place < 0) return;
    this.consumers.splice(place, 1);
    consumer.onVariableRemoved(this.name);
  }
  dispose(): void {
    for (const consumer of this.consumers) consumer.onVariableRemoved(this.name);
  }
}

/** The variables of one protocol. */
export class ProtocolVariables {
  @observableShallow accessor all: ProtocolVariable[] = [];

  constructor(
    variables: readonly ProtocolVariable[],
    public variableIdCounter: number,
    private readonly getParentContext: () => ProtocolContext,
  ) {
    this.all = [...variables];
  }

  static read(record: unknown, getParentContext: () => ProtocolContext): ProtocolVariables {
    const { all, variableIdCounter } = VariablesSchema.parse(record);
    const variables = new ProtocolVariables([], variableIdCounter, getParentContext);
    // The collection has to exist first, because each variable is given its name check and
    // context.
    for (const stored of all) variables.insert(variables.readVariable(stored));
    return variables;
  }
  write(): StoredVariables {
    return { all: this.all.map(variable => variable.write()), variableIdCounter: this.variableIdCounter };
  }
  /** Not one of the list yet. */
  readVariable(record: unknown): ProtocolVariable {
    return ProtocolVariable.read(record, this.validatePotentialVariableName, this.getParentContext);
  }

  get context(): ProtocolContext {
    return this.getParentContext();
  }

  getVariable(variableId: string): ProtocolVariable | undefined {
    return this.all.find(({ id }) => id === variableId);
  }
  getVariableOrThrow(variableId: string): ProtocolVariable {
    return requireExists(this.getVariable(variableId), 'Could not find variable with given name');
  }

  /**
   * An arrow function in a field keeps "this" when variables receive it as a bare function. A
   * missing name is treated like an empty one.
   */
  readonly validatePotentialVariableName = (newName = ''): NameCheck<VariableNameError> =>
    checkName(
      newName.trim(),
      this.all.map(({ name }) => name),
      { empty: 'emptyVariableName', taken: 'variableAlreadyExists' },
    );

  createVariable(variableId: string, state: VariableState): void {
    // The trimmed name is both checked and stored, so " Height " is taken if "Height" exists.
    const name = state.name.trim();
    const check = this.validatePotentialVariableName(name);
    if (!check.success) {
      console.warn(`Failed to create variable with error: ${check.error}.`);
      return;
    }
    this.insert(this.readVariable({ ...state, id: variableId, name, value: 0, hiddenOnStimControlPanel: false }));
  }
  @createVariableAction
  uaCreateVariable(_state: VariableState): void {}
  @action insert(variable: ProtocolVariable, index = this.all.length): void {
    // An index puts a variable back at a former place; without one it goes to the end.
    this.all.splice(index, 0, variable);
  }

  createVariableId(): string {
    // With the counter at 4 this gives "4" and leaves 5 for the next.
    return String(this.variableIdCounter++);
  }
  restoreVariableId(variableId: string, isUndo: boolean): void {
    // Undoing the creation of "4" sets the counter to 4, so that the id is given again; redoing it
    // sets 5. The id has to be a number in text form.
    this.variableIdCounter = Number(variableId) + (isUndo ? 0 : 1);
  }

  @action deleteVariable(variable: ProtocolVariable): void {
    // Out of the list before its consumers are told, so that none of them can find it there by
    // name during the call.
    this.all = this.all.filter(other => other !== variable);
    variable.dispose();
  }
  @deleteVariableAction
  uaDeleteVariable(_variable: ProtocolVariable): void {}

  /** Without the name of a variable, the parameter follows none. */
  changeConnectionToConsumer(consumer: VariableConsumer, variableName: string | undefined): void {
    // The consumer's present variable is not recorded here, so all are tried. Linking again to the
    // same name therefore first reports a removal and then an addition.
    for (const variable of this.all) variable.removeConsumer(consumer);
    this.all.find(({ name }) => name === variableName)?.addConsumer(consumer);
  }
  /** The parameter is gone: it hears of nothing any more, and so changes nothing that plays. */
  @action forgetConsumer(consumer: VariableConsumer): void {
    for (const variable of this.all) variable.consumers = variable.consumers.filter(other => other !== consumer);
  }

  dispose(): void {
    for (const variable of this.all) variable.dispose();
  }
}
