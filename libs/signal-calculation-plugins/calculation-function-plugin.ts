/*
 * Wraps the feature of a plug-in so that calculations can call it like their other functions. The
 * constructor runs the checks on inputs, `apply` and name once, while the getters read the feature
 * anew each time. Calls go through `apply`, which fills in defaults first; the trial behind
 * `outputs` calls the feature directly and turns a failure record into an exception.
 */
import { deriveOutputs } from 'libs/signal-calculation-functions/calculation-function';
import type {
  FunctionInput,
  FunctionOutput,
  ScriptFunction,
} from 'libs/signal-calculation-functions/calculation-function-types';
import { throwPluginError } from 'libs/signal-calculation-functions/function-results';
import { jsInputToCalcParamAttributes } from 'libs/signal-calculation-graph/input-param-types';
import { type PluginFeature, VarnPluginFeature } from 'libs/varn-plugins/plugin';
import type { PluginDescriptor } from 'libs/varn-plugins/plugins-util';
import { checkApplyMember, checkInputsMember, checkName } from './calculation-plugin-checks';

/** What a calculation plug-in offers. */
export interface CalculationPluginFeature extends PluginFeature {
  readonly description?: string;
  readonly categories?: readonly string[];
  /**
   * Needs only a length and indexes, not array methods, which is why it is read through
   * `Array.from`.
   */
  readonly inputs: ArrayLike<FunctionInput>;
  /** Found by a trial without values when absent. */
  readonly outputs?: readonly FunctionOutput[];
  readonly supportsCapabilities?: unknown;
  apply(params: readonly unknown[], functions: object): unknown;
}

/** A calculation of a plug-in, among the functions that calculations can call. */
export class VarnPluginCalculationFunction
  extends VarnPluginFeature<CalculationPluginFeature>
  implements ScriptFunction
{
  constructor(pluginDescriptor: PluginDescriptor, feature: CalculationPluginFeature) {
    super(pluginDescriptor, feature);
    const errorPrefix = `Calculation function: '${feature.name}'`;
    checkInputsMember(errorPrefix, feature.inputs);
    checkApplyMember(errorPrefix, feature.apply);
    checkName(errorPrefix, feature.name);
  }

  get description(): string {
    return this.feature.description ?? '';
  }
  get categories(): readonly string[] {
    // Because of `flat`, a plug-in may give a single text as well as a list: 'Filters' and
    // ['Filters'] both come out as ['Filters'].
    return [this.feature.categories ?? 'Custom'].flat();
  }
  get supportsCapabilities(): unknown {
    return this.feature.supportsCapabilities;
  }
  get inputs(): readonly FunctionInput[] {
    // Each input is copied, so `attributes` is not added to the plug-in's own objects.
    return Array.from(this.feature.inputs, input => ({ ...input, attributes: jsInputToCalcParamAttributes(input) }));
  }
  get outputs(): readonly FunctionOutput[] {
    if (this.feature.outputs) return this.feature.outputs;
    const { name, inputs } = this;
    // A failure comes as a record, whose members are no outputs.
    const apply = (params: readonly unknown[], functions: object) =>
      throwPluginError(this.feature.apply(params, functions));
    try {
      return deriveOutputs({ name, inputs, apply });
    } catch {
      // If the trial throws, the function still has one output, named after the function itself.
      return [{ name }];
    }
  }

  /** Parameters that are absent get their defaults, those too many are dropped. */
  getInputsWithDefaults(params: readonly unknown[]): unknown[] {
    // The result is as long as the inputs: with defaults 1 and 2, the parameters [undefined, 7, 9]
    // become [1, 7]. Only undefined counts as absent, so null is passed on.
    return Array.from(this.feature.inputs, ({ default: own }, index) =>
      params[index] === undefined ? own : params[index],
    );
  }
  apply(params: readonly unknown[], functions: object): unknown {
    return this.feature.apply(this.getInputsWithDefaults(params), functions);
  }
}
