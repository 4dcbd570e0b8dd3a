import { type CalculationInstance, runCalculationText } from 'engine/functions/scripts/run-text';
import { isInputParamASource, jsInputToCalcParamAttributes } from 'libs/signal-calculation-graph/input-param-types';
import type { FunctionInput, FunctionOutput, ScriptFunction } from './calculation-function-types';
import { makeFakeCalculationFunctions } from './calculation-functions';
import { getOutputsObjectFromFunctionResult } from './function-results';

/** What a calculation text makes, or a plug-in offers. */
export interface JsCalculation extends Omit<ScriptFunction, 'categories' | 'jsString'> {
  readonly type?: string;
}

/** Runs a calculation text. Fails, with a reason for the user, for one that makes no calculation. */
export function evaluateCalculationText(text: string): JsCalculation {
  const made = runCalculationText(text);
  if (!made || !('apply' in made)) throw new Error('The text makes no calculation.');
  return made as CalculationInstance & JsCalculation;
}

/** A calculation that others can call by its name. */
export class VarnCalculationFunction implements ScriptFunction {
  readonly categories = ['Custom'];
  readonly inputs: readonly FunctionInput[];
  private derivedOutputs: readonly FunctionOutput[] | undefined;

  private constructor(
    readonly jsCalc: JsCalculation,
    readonly userSaved: boolean,
    readonly jsString?: string,
    private readonly ownDescription?: string,
  ) {
    this.inputs = jsCalc.inputs.map(input => ({ ...input, attributes: jsInputToCalcParamAttributes(input) }));
  }

  /** Another description takes the place of the text's own. */
  static fromString = (js: string, userSaved: boolean, description?: string): VarnCalculationFunction =>
    new VarnCalculationFunction(evaluateCalculationText(js), userSaved, js, description);
  static fromJsCalc = (jsCalc: JsCalculation, userSaved: boolean): VarnCalculationFunction =>
    new VarnCalculationFunction(jsCalc, userSaved);

  get name(): string {
    return this.jsCalc.name;
  }
  get displayName(): string {
    return this.jsCalc.displayName ?? this.name;
  }
  get description(): string {
    return this.ownDescription ?? this.jsCalc.description ?? '';
  }
  get shortName(): string {
    return this.jsCalc.shortName ?? '';
  }
  get supportsCapabilities(): unknown {
    return this.jsCalc.supportsCapabilities;
  }
  get outputs(): readonly FunctionOutput[] {
    this.derivedOutputs ??= this.jsCalc.outputs ?? deriveOutputs(this);
    return this.derivedOutputs;
  }

  apply(params: readonly unknown[], functions: object): unknown {
    return this.jsCalc.apply(params, functions);
  }
}

/**
 * Users have built it for one calculation, which alone calls it. It is in the catalogue like the others, but gives way to them:
 * nobody has chosen its name.
 */
export const belongsToCalculation = (func: object): boolean =>
  func instanceof VarnCalculationFunction && func.jsString !== undefined && !func.userSaved;

/** From a run without values, for calculations that do not say what they give. */
export function deriveOutputs(calculation: Omit<ScriptFunction, 'outputs'>): FunctionOutput[] {
  const params = calculation.inputs.map(input => (isInputParamASource(input.attributes) ? {} : input.default));
  const result = calculation.apply(params, makeFakeCalculationFunctions());
  const names = Object.keys(getOutputsObjectFromFunctionResult(result, calculation.name)).filter(Boolean);
  return (names.length > 0 ? names : [calculation.name]).map(name => ({ name }));
}
