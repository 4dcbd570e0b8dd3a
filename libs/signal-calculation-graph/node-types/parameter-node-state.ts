/*
 * Keeps the number or text that feeds functions, either as a plain value or inside a
 * `CalcVariableSys`. Edits by the user go out to the host: values through `setParameterValue`, all
 * else through `onInfoUpdated`, which sends the complete record. `updateInfo` and
 * `setDefaultValue` are the way back in and do not call the host, so a host that answers an edit
 * with them starts no new round.
 */
import {
  hasCalculationInputs,
  hasCalculationParameters,
  type InputInfo,
  type NumberType,
  type ParameterValue,
} from 'libs/signal-calculation-definition/calculation-definition-interfaces';
import type { CalculationFunction, FunctionInput } from 'libs/signal-calculation-functions/calculation-function-types';
import { CalcVariableSys } from 'libs/zorbel-sys/zorbel-calc-types';
import { queryCast } from 'libs/zorbel-sys/zorbel-interfaces';
import { action, observable, observableRef } from 'mobx';
import { FunctionParamOptions, GraphNodeTypes } from '../calculation-graph-types';
import { ParameterOptionsModel } from '../components/parameter-options-model';
import { InputNodeStateBase } from './input-node-state';

export const kUseOutputScaling = 'useOutputScaling';

/** As calculation texts say it. */
export interface ParameterDescriptor extends FunctionInput {
  numberType?: NumberType;
  nameSetByUser?: boolean;
  properties?: readonly string[];
}

/** A number or a text that a calculation is given. A stimulus gives variables, which can change while it plays. */
export class ParameterNodeState extends InputNodeStateBase {
  /**
   * Held by reference, so a variable keeps its identity and can be written to in place by
   * `setDefaultValue`.
   */
  @observableRef accessor _value: ParameterValue | CalcVariableSys;
  @observable accessor numberType: NumberType | undefined;
  @observableRef accessor _range: InputInfo['range'];
  paramOptions: FunctionParamOptions | undefined;
  readonly popupOptions = new ParameterOptionsModel(this);

  constructor(
    host: object,
    displayName: string,
    value?: ParameterValue | CalcVariableSys,
    public nameSetByUser = false,
    descriptor?: ParameterDescriptor,
  ) {
    // A type in the descriptor wins over the value: 'string' makes a String node even if the value
    // is 3. Without a type the value decides, and a variable or no value at all makes a Number
    // node.
    const isText = descriptor?.type ? descriptor.type === 'string' : typeof value === 'string';
    super(host, displayName, isText ? GraphNodeTypes.String : GraphNodeTypes.Number);
    this._value = value;
    this.description = descriptor?.description;
    this.numberType = descriptor?.numberType;
    this._range = descriptor?.range;
    // Options of the variable come first; the list of properties is looked at only if there are
    // none.
    this.paramOptions =
      queryCast(CalcVariableSys, value)?.paramOptions ??
      (descriptor?.properties?.includes(kUseOutputScaling) ? FunctionParamOptions.kUseOutputScaling : undefined);
  }

  /** What a connected function gets. */
  get value(): ParameterValue | CalcVariableSys {
    return this._value;
  }
  /**
   * The plain number or text, also when a variable is held; `value` hands out the variable itself.
   */
  get default(): ParameterValue {
    const variable = queryCast(CalcVariableSys, this._value);
    return variable ? variable.value : (this._value as ParameterValue);
  }
  get range(): InputInfo['range'] {
    return this._range;
  }

  // What the definition tells the node

  @action updateDefaultValue(value: ParameterValue, notify = true): void {
    this.setDefaultValue(value);
    if (notify) this.onInfoUpdated();
  }
  @action setDefaultValue(value: ParameterValue): void {
    // A number is written into the variable, so that whoever else holds the same object sees it. A
    // text or undefined replaces the variable, and the node is no longer tied to it.
    const variable = queryCast(CalcVariableSys, this._value);
    if (variable && typeof value === 'number') variable.value = value;
    else this._value = value;
  }
  @action updateInfo(
    description: string | undefined,
    numberType: NumberType | undefined,
    defaultValue: ParameterValue,
    range: InputInfo['range'],
  ): void {
    this.description = description;
    this.numberType = numberType;
    this.setDefaultValue(defaultValue);
    this._range = range;
  }

  // What the user changes

  updateValue(value: ParameterValue): void {
    // A host that keeps parameters gets the value under the display name, and `_value` is not
    // touched here; a node that stands alone stores it itself.
    if (hasCalculationParameters(this.host)) this.host.setParameterValue(this.displayName, value);
    else this.setDefaultValue(value);
  }
  @action updateNumberType(numberType: NumberType): void {
    this.numberType = numberType;
    this.onInfoUpdated();
  }
  @action updateRangeMin(rangeMin: number | undefined): void {
    // A new object each time, as `_range` is observed by reference and a change inside it would go
    // unnoticed. From { rangeMin: 0, rangeMax: 10 }, a new minimum of 2 gives { rangeMin: 2,
    // rangeMax: 10 }.
    this._range = { ...this._range, rangeMin };
    this.onInfoUpdated();
  }
  @action updateRangeMax(rangeMax: number | undefined): void {
    this._range = { ...this._range, rangeMax };
    this.onInfoUpdated();
  }
  /** All that there is, since the definition takes over what it is given as a whole. */
  onInfoUpdated(): void {
    const { host, displayName, description, numberType, default: value, range } = this;
    if (hasCalculationInputs(host)) host.setInputInfo(displayName, { description, numberType, default: value, range });
  }

  /** A name that the user gave, and a value that there is, stay. */
  @action onConnectToFunction(
    func: CalculationFunction,
    inputIndex: number,
    resolveName: (desiredName: string) => string,
    readValue: (parameterName: string) => unknown,
  ): void {
    const input = func.inputs[inputIndex];
    if (!input) return;
    if (!this.nameSetByUser) this.displayName = resolveName(input.name);
    const value = readValue(input.name) ?? input.default;
    // Only a number is taken over, and only by a node without a value: with a function default of
    // 5, an unset node becomes 5, while one that holds 0 keeps it.
    if (this.default === undefined && typeof value === 'number') this.setDefaultValue(value);
  }
}
