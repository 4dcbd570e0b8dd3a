import { kCallableFunctions } from 'engine/functions/scripts/run-text';
import { TStimAction } from 'engine/protocol/enums';
import type { CalcSymbolSys, CalcVariableSys, OutputRange } from 'engine/protocol/types';
import { isEventSource } from 'libs/event-listeners/event-listeners';
import { localise } from 'libs/localisation/localise';
import { type JsCalculation, VarnCalculationFunction } from 'libs/signal-calculation-functions/calculation-function';
import type { CalculationFunction } from 'libs/signal-calculation-functions/calculation-function-types';
import type { CalculationFunctions } from 'libs/signal-calculation-functions/calculation-functions';
import { throwPluginError } from 'libs/signal-calculation-functions/function-results';
import { CalculationGraphModel } from 'libs/signal-calculation-graph/calculation-graph-model';
import { FunctionParamOptions } from 'libs/signal-calculation-graph/calculation-graph-types';
import { type ParameterRecord, valueFromParam } from 'libs/signal-calculation-graph/node-types/parameter-access';
import { Result } from 'libs/utility/result';
import { getErrorObject } from 'libs/varn-errors/handle-error';
import { CalcVariableSysImpl } from 'libs/zorbel/index';
import { CalcSymbolSys as CalcSymbol } from 'libs/zorbel-sys/zorbel-calc-types';
import { queryCast } from 'libs/zorbel-sys/zorbel-interfaces';
import { action, createAtom, type IAtom, observable, observableRef, runInAction } from 'mobx';
import { getScriptWaveform, type ScriptInput, type ScriptWaveform } from './util/stimulator-script-accessors';
import {
  isInputArgument,
  isUseOutputScalingArgument,
  type WaveformChange,
  WaveformDefinition,
} from './waveform-definition';

/** Plays a waveform, and takes what changes meanwhile. */
export interface Stimulator {
  /** Takes effect at once. */
  setOutputScaling(inputName: string, value: number): void;
  /** May take a moment. */
  setParamValue(inputName: string, value: number): Promise<void> | void;
}

export type WaveformVariable = CalcVariableSys & { atom?: IAtom };

const kOptionsOfProperties: Readonly<Record<string, FunctionParamOptions>> = {
  useOutputScaling: FunctionParamOptions.kUseOutputScaling,
  legacyIsoStimCurrent: FunctionParamOptions.kIsLegacyIsoStimCurrent,
  legacyIsoStimPulseWidth: FunctionParamOptions.kIsLegacyIsoStimPulseWidth,
};

/**
 * A waveform that is played, with the values of its inputs. Nothing that fails in it leaves it: there is a last error then, and
 * the result is one that plays 0.
 */
export class StimulatorCalculationFunctionModel {
  readonly params: readonly WaveformVariable[];
  /** The input by which the output itself scales, which is quicker than another waveform. */
  readonly outputScaling: WaveformVariable | undefined;
  readonly calcDefinition: WaveformDefinition;
  calculationFunction: JsCalculation;
  @observableRef accessor resultFromApply: unknown;
  /** As the outputs give it out. */
  @observableRef accessor previewCalculation: unknown;
  @observableRef accessor lastApplyError: Error | undefined;
  @observable accessor displayNode = true;
  /** For the waveform as one node. */
  readonly functionNodeDiagram = new CalculationGraphModel();
  isOutputSampling = false;
  private outputRange: OutputRange | undefined;

  constructor(
    readonly waveform: VarnCalculationFunction,
    private readonly stimulator: Stimulator | undefined,
    variables?: readonly WaveformVariable[],
  ) {
    const scaling: WaveformVariable[] = [];
    this.params = variables ?? waveform.inputs.map((input, index) => makeVariable(input, index, scaling));
    const isScaling = ({ paramOptions = 0 }: WaveformVariable) =>
      (paramOptions & FunctionParamOptions.kUseOutputScaling) !== 0;
    this.outputScaling = this.params.find(isScaling);
    this.calculationFunction = waveform;
    this.calcDefinition = new WaveformDefinition(waveform, this.params);
    if (!isEventSource(this.calcDefinition)) throw new Error('Calculation is not a valid event source');
    this.resultFromApply = this.badResult;
    this.calcDefinition.register(this.onDefinitionChange);
    this.calcDefinition.open();
    const fromGraph = this.calcDefinition.functionFromGraph();
    if (fromGraph.isOk) this.calculationFunction = fromGraph.value;
    this.doApply();
    if (scaling.length > 1) {
      const message = 'Only one waveform input parameter can be used to control output scaling';
      this.setLastErrorIfEmpty(new Error(localise('stimulator-calculation.several-scaling-inputs', message)));
    }
  }

  /** Outputs that have it stay at 0. */
  get hasFailed(): boolean {
    return this.resultFromApply === this.badResult;
  }
  get waveformName(): string {
    return this.waveform.displayName;
  }
  /** Of the waveform as one function. */
  get inputs(): ParameterRecord[] {
    return this.calcDefinition.scriptFuncState.parameterValues;
  }
  getValue(parameterName: string): unknown {
    return valueFromParam(this.inputs.find(({ name }) => name === parameterName));
  }

  // Changes

  onInputValueChanged(parameterName: string, parameterIndex: number, value: number): void {
    this.calcDefinition.scriptFuncState.onParameterValueChanged(parameterName, String(value), parameterIndex);
  }
  setInputDefaultValue(inputName: string, value: number): void {
    this.calcDefinition.setInputDefaultValue(inputName, value);
  }
  /** As one change. */
  setInputDefaultValues(values: readonly (readonly [string, number])[]): void {
    this.calcDefinition.batch(() => {
      for (const [name, value] of values) this.setInputDefaultValue(name, value);
    });
  }
  setOutputRange(range: OutputRange | undefined): void {
    this.outputRange = range;
    this.setPreviewCalculation();
  }
  @action setIsOutputSampling(isOutputSampling: boolean): void {
    this.isOutputSampling = isOutputSampling;
    this.calcDefinition.isOutputSampling = isOutputSampling;
  }
  setDisplayNode(displayNode: boolean): void {
    runInAction(() => {
      this.displayNode = displayNode;
    });
  }

  /** A waveform that an output has just got plays unscaled. */
  onPostActionFired(action: TStimAction): void {
    const { outputScaling } = this;
    if (action === TStimAction.kSetWaveform && outputScaling) {
      this.stimulator?.setOutputScaling(outputScaling.name, outputScaling.value);
    }
  }

  private readonly onDefinitionChange = (change: WaveformChange): void => {
    if (change.type !== 'input changed') return;
    const { param, parameterName: name, value } = change;
    const isScriptInput = isInputArgument(param);
    const isNumber = name !== undefined && typeof value === 'number';
    if (this.isOutputSampling && isNumber) this.changePlayingPreview(name, value);
    else this.evalAndApply();
    if (!isScriptInput || !isNumber) return;
    // By now the result has the value, which the stimulator may need.
    if (isUseOutputScalingArgument(param)) this.stimulator?.setOutputScaling(name, value);
    else if (this.params.some(variable => variable.name === name)) void this.stimulator?.setParamValue(name, value);
    else {
      console.warn(
        `setParameter(${name}, ${value}) failed: attempting to change a script input parameter from an internal waveform function reference!`,
      );
    }
  };

  private changePlayingPreview(name: string, value: number): void {
    const failed = (why: string) => this.setLastError(new Error(`setParameter(${name}, ${value}) failed: ${why}`));
    const symbol = firstOutput(this.previewCalculation);
    if (!symbol) failed('the output did not implement CalcSymbolSys!');
    else if (!symbol.setVariable(name, value)) failed('This parameter cannot be changed while sampling');
  }

  // Results

  doApply(): unknown {
    runInAction(() => {
      this.lastApplyError = undefined;
    });
    return this.applyFunction(Result.ok(this.calculationFunction));
  }
  evalAndApply(): unknown {
    return this.applyFunction(this.calcDefinition.evaluate());
  }
  private applyFunction(evaluated: Result<JsCalculation>): unknown {
    try {
      this.calculationFunction = evaluated.value;
      const result = this.calculationFunction.apply(this.params, this.functions[kCallableFunctions]);
      if (!firstOutput(throwPluginError(result))) {
        throw new Error(localise('stimulator-calculation.no-waveform', 'Its "apply" has returned no waveform.'));
      }
      this.resultFromApply = result;
      runInAction(() => {
        this.lastApplyError = undefined;
      });
    } catch (error) {
      this.resultFromApply = this.badResult;
      this.setLastError(getErrorObject(error));
    }
    this.setPreviewCalculation();
    return this.resultFromApply;
  }

  /** Scaled by the input that the output scales by, and no more than the output can give. */
  setPreviewCalculation(): void {
    const { outputScaling, outputRange } = this;
    let preview = this.resultFromApply;
    const isBad = this.hasFailed;
    if (outputScaling && !isBad) preview = this.derive('Multiply', 'scale', preview, outputScaling);
    if (outputRange && !isBad) preview = this.derive('Clip', 'clip', preview, outputRange.min, outputRange.max);
    runInAction(() => {
      this.previewCalculation = preview;
    });
  }
  private derive(functionName: string, purpose: string, preview: unknown, ...args: unknown[]): unknown {
    const func = this.functions.all.get(functionName) as { create?(args: unknown[]): unknown } | undefined;
    try {
      return func?.create?.([preview, ...args]) ?? preview;
    } catch (error) {
      console.warn(`Error occured while attempting to ${purpose} the preview waveform`, error);
      return preview;
    }
  }

  private get functions(): CalculationFunctions {
    return this.calcDefinition.functions;
  }
  private get badResult(): CalculationFunction | undefined {
    return this.functions.all.get('BadResult');
  }

  getLastError(): Error | undefined {
    return this.lastApplyError;
  }
  setLastError(error: Error | undefined): void {
    runInAction(() => {
      this.lastApplyError = error;
    });
  }
  setLastErrorIfEmpty(error: Error): void {
    if (!this.lastApplyError) this.setLastError(error);
  }
}

/** The first input that wants to scale the output gets to. */
function makeVariable(input: ScriptInput, paramIndex: number, scaling: WaveformVariable[]): WaveformVariable {
  const variable: WaveformVariable = new CalcVariableSysImpl(input);
  variable.paramOptions = FunctionParamOptions.kIsInputArgument;
  variable.paramIndex = paramIndex;
  variable.atom = createAtom('calcVariableSysAtom');
  for (const property of input.properties ?? []) {
    if (property === 'useOutputScaling' && scaling.push(variable) > 1) continue;
    variable.paramOptions |= kOptionsOfProperties[property] ?? 0;
  }
  return variable;
}

function firstOutput(result: unknown): CalcSymbolSys | undefined {
  const symbol = queryCast(CalcSymbol, result);
  if (symbol || typeof result !== 'object' || result === null) return symbol;
  return queryCast(CalcSymbol, Object.values(result)[0]);
}

const makeModel = (waveform: ScriptWaveform, stimulator?: Stimulator): StimulatorCalculationFunctionModel =>
  new StimulatorCalculationFunctionModel(VarnCalculationFunction.fromJsCalc(waveform, false), stimulator);

/** Nothing when the waveform is not installed. */
export function makeWaveformCalculation(
  waveformId: string,
  stimulator?: Stimulator,
): StimulatorCalculationFunctionModel | undefined {
  const waveform = getScriptWaveform(waveformId);
  return waveform && makeModel(waveform, stimulator);
}

/** An output that has it stays at 0. */
export const makeZeroWaveformCalc = (stimulator?: Stimulator): StimulatorCalculationFunctionModel =>
  makeModel(
    {
      name: 'ZeroWaveform',
      displayName: localise('stimulator-calculation.zero-waveform', 'No stimulus'),
      inputs: [],
      outputs: [{ name: 'Waveform' }],
      apply: (_params, functions) => {
        const { Segment, Train } = functions as Record<string, (...args: unknown[]) => unknown>;
        return { Waveform: Train?.(1, 1, 0, 0, 0, Segment?.(0, 0.001, '', 0)) };
      },
    },
    stimulator,
  );
