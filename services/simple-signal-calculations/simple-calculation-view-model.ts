import { presetForSignal } from 'engine/functions/cycles/preset-for-signal';
import { editSignalCalculationDefinition } from 'libs/signal-calculation-api/signal-calculation-builder';
import {
  isCalculationGraphDefinition,
  kNoCalculation,
} from 'libs/signal-calculation-definition/calculation-definition-interfaces';
import type { CalculationDefinitionViewModel } from 'libs/signal-calculation-definition/calculation-definition-view-model';
import type { CalculationFunction, ScriptFunction } from 'libs/signal-calculation-functions/calculation-function-types';
import type { FunctionNode, SourceNode } from 'libs/signal-calculation-graph/calculation-graph-types';
import type { FunctionNodeState } from 'libs/signal-calculation-graph/node-types/function-node-state';
import type { SourceNodeState } from 'libs/signal-calculation-graph/node-types/source-node-state';
import {
  type CalculationEditorParts,
  CalculationViewModelBase,
} from 'libs/signal-calculation-view/calculation-view-model-base';
import { createAtom } from 'mobx';
import { recordedSignalBehind } from './recorded-signal-behind';
import { showCustomCalcBuilder } from './show-custom-calc-builder';
import { labelOfFunction } from './simple-calculation-table';

/** A calculation of at most one function, with its parameters and a preview. Everything is changed in the preview alone. */
export class SimpleCalculationViewModel extends CalculationViewModelBase<CalculationDefinitionViewModel> {
  /** Values of parameters are not observed one by one. */
  private readonly changes = createAtom('the calculation');
  private isDisposed = false;

  constructor(
    parts: CalculationEditorParts<CalculationDefinitionViewModel>,
    /** What the builder's confirmation does with the calculation. */
    private readonly customizeOptions?: { confirmButtonText: string; onDidApply(): void },
  ) {
    if (!isCalculationGraphDefinition(parts.calculation.definition)) {
      throw new Error('SimpleCalculationViewModel constructor requires passed in definition to be graph-based');
    }
    super(parts);
    const changed = () => void this.changes.reportChanged();
    for (const type of ['graph changed', 'input changed'] as const) this.definitionWatcher.addEffect(type, changed);
    this.calculationWatcher.addEffect('calculation applied', changed);
  }

  get functionNode(): FunctionNode | undefined {
    this.changes.reportObserved();
    return this.definition.graph.functionNodes[0];
  }
  get func(): CalculationFunction | undefined {
    return this.functionNode?.state.func;
  }
  get funcContents(): FunctionNodeState | undefined {
    return this.functionNode?.state;
  }
  get sourceNode(): SourceNode | undefined {
    this.changes.reportObserved();
    return this.definition.graph.sourceNodes[0];
  }
  get sourceContents(): SourceNodeState {
    const state = this.sourceNode?.state;
    if (!state) throw new Error('Unable to get state for source node');
    return state;
  }
  get savedCalcsList(): readonly CalculationFunction[] {
    return [...this.definition.functions.all.values()].filter(isSavedByUser);
  }

  /** As the menu calls it. */
  get shownName(): string {
    this.changes.reportObserved();
    return labelOfFunction(this.displayName);
  }
  /** Why the calculation cannot be used as it is. */
  get error(): string | undefined {
    this.changes.reportObserved();
    return this.definition.refusal ?? this.problem;
  }

  selectCalculationType(functionName: string): void {
    const { definition } = this;
    const { functions } = definition;
    const func = functionName === kNoCalculation ? undefined : functions.byName(functionName);
    const isNew = this.func?.name !== func?.name;
    definition.attempt(() => editSignalCalculationDefinition(definition, { functions }).replaceFunction(0, func));
    if (isNew && func?.name === 'CyclicMeasurement') this.suitPreset();
    this.autoscaler?.onGraphChangedSignificantly();
  }

  /** The general preset would count the T waves of an ECG too. */
  private suitPreset(): void {
    const { signal } = this.sourceContents;
    const preset = signal && presetForSignal(recordedSignalBehind(signal)?.displayName ?? '');
    if (preset) this.funcContents?.onParameterValueChanged('Preset', preset);
  }

  customize(): void {
    if (!this.customizeOptions) return;
    const { confirmButtonText, onDidApply } = this.customizeOptions;
    showCustomCalcBuilder(this.calculation, {
      autoscale: true,
      initialScrollZoom: this.preview.main?.blocksView,
      onApply: () => {
        this.definitionView.update(this.definition);
        onDidApply();
      },
      customConfirmButtonText: confirmButtonText,
      edited: this.parts.options?.edited,
    });
  }

  /** Once: the panel's tab disposes it again as it closes. */
  override dispose(): void {
    if (this.isDisposed) return;
    this.isDisposed = true;
    super.dispose();
  }
}

const isSavedByUser = (func: CalculationFunction): func is ScriptFunction & { userSaved: true } =>
  (func as { userSaved?: boolean }).userSaved === true;
