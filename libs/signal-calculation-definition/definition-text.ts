import { getUserPreferencesStore } from 'app/user-preferences/user-preferences-store';
import type { SignalId } from 'libs/chart-dataset/signal-id';
import { NotifyEvents } from 'libs/event-listeners/with-events';
import { withExtensions } from 'libs/service-api/api-mixins';
import { evaluateCalculationText, type JsCalculation } from 'libs/signal-calculation-functions/calculation-function';
import type { CalculationFunctions } from 'libs/signal-calculation-functions/calculation-functions';
import { getCalculationFunctionsCollection } from 'libs/signal-calculation-functions/calculation-functions-access';
import { buildCalculationGraph } from 'libs/signal-calculation-graph/build-graph/build-calculation-graph';
import { detectGraphErrors } from 'libs/signal-calculation-graph/build-graph/detect-graph-errors';
import { CalculationGraphModel } from 'libs/signal-calculation-graph/calculation-graph-model';
import type { GraphNode, ParameterNode, SourceNode } from 'libs/signal-calculation-graph/calculation-graph-types';
import { calculationGraphToJS } from 'libs/signal-calculation-graph/save-calculation-graph';
import { requireExists } from 'libs/utility/assert';
import { Result } from 'libs/utility/result';
import { getErrorObject } from 'libs/varn-errors/handle-error';
import { observable, observableRef } from 'mobx';
import type { DefinitionChange, ParameterValue } from './calculation-definition-interfaces';

export interface CalculationDefinitionOptions {
  /** The window's, unless given. */
  functions?: CalculationFunctions;
  /** The name of the class in the text. */
  functionName?: string;
  /** It is what a custom function does, not what a calculation uses. */
  isCustom?: boolean;
  suppressConsoleErrors?: boolean;
}

interface EvaluationExtension {
  onWillEvaluate?(definition: object): void;
  completeEffects?(): Promise<void>;
}

/**
 * A calculation as text, with the diagram of it. The text is what is stored and computed. Every edit changes the diagram,
 * writes the text and reads it again, so that both always say the same.
 */
export abstract class DefinitionText extends withExtensions()(NotifyEvents<DefinitionChange>()) {
  /** One for each source of the text, in its order; nothing stands for the default source. */
  @observableRef accessor inputSources: readonly (SignalId | undefined)[] = [];
  /** The same for its parameters. */
  inputParameters: readonly ParameterValue[] = [];
  /** Until the user moves a node. */
  @observable accessor autoLayout = true;
  private text: string | undefined;
  @observableRef private accessor openGraph: CalculationGraphModel | undefined;
  private postbuildCallbacks: (() => void)[] = [];
  private batchedChange: DefinitionChange | 'none yet' | undefined;

  constructor(readonly options: CalculationDefinitionOptions = {}) {
    super();
  }

  get functions(): CalculationFunctions {
    return this.options.functions ?? getCalculationFunctionsCollection();
  }
  get isCustom(): boolean {
    return this.options.isCustom ?? false;
  }
  get isValid(): boolean {
    return Boolean(this.text);
  }

  // The text

  get functionJs(): string | undefined {
    return this.text;
  }
  setFunctionJs(functionJs: string | undefined): void {
    if (functionJs === this.text) return;
    this.text = functionJs;
    if (!this.openGraph) return;
    this.refreshFromJs();
    void this.emit({ type: 'graph changed' });
  }

  /** For a function whose name another one has taken. */
  renameCalledFunction(name: string, newName: string): void {
    const call = (func: string) => `Calculations.${func}(`;
    this.text = this.text?.replaceAll(call(name), call(newName));
    if (this.openGraph) this.refreshFromJs();
  }

  /** The calculation that the text makes. */
  evaluate(): Result<JsCalculation> {
    if (!this.text) return Result.error('evaluate() failed. Definition is empty.');
    this.prepareFunctions();
    try {
      return Result.ok(evaluateCalculationText(this.text));
    } catch (error) {
      if (!this.options.suppressConsoleErrors) {
        console.warn(`Failed to build calculation graph due to invalid JS: ${getErrorObject(error).message}`);
      }
      return Result.error('evaluate() failed. Invalid function definition javascript');
    }
  }

  /** Before each run of the text: another calculation may have put its own function under the same name. */
  prepareFunctions(): void {
    for (const extension of this.extensions as readonly EvaluationExtension[]) extension.onWillEvaluate?.(this);
  }

  /** Writes the text from the diagram. One that could not be read again never replaces a good one. */
  doSave(): 'js changed' | 'no change' {
    const graph = this.openGraph;
    if (!graph || graph.isIncomplete) return 'no change';
    graph.rationalize();
    const text = calculationGraphToJS(this.options.functionName ?? 'InternalFunction', graph, true);
    if (text === this.text) return 'no change';
    evaluateCalculationText(text);
    this.text = text;
    this.inputParameters = graph.parameterNodes.map(({ state }) => state.default);
    if (getUserPreferencesStore().getUserPreference('calculation-js-logging') === true) console.log(text);
    return 'js changed';
  }
  save(): 'js changed' | 'no change' {
    return this.doSave();
  }

  // The diagram

  get graph(): CalculationGraphModel {
    this.open();
    return requireExists(this.openGraph);
  }

  /** Text that cannot be run has an empty diagram, which never replaces it. */
  open(): void {
    if (this.openGraph) return;
    this.build();
    if (this.openGraph) return;
    this.openGraph = new CalculationGraphModel();
    this.openGraph.isIncomplete = this.isValid;
  }

  build(): void {
    const calculation = this.evaluate();
    if (calculation.isError) return;
    this.openGraph = buildCalculationGraph(this, calculation.value, this.inputValues, this.functions);
    const callbacks = this.postbuildCallbacks;
    this.postbuildCallbacks = [];
    for (const callback of callbacks) callback();
  }
  refreshFromJs(): void {
    this.build();
  }
  protected replaceGraph(graph: CalculationGraphModel): void {
    this.openGraph = graph;
  }

  /** Runs once, when there is a diagram. */
  registerPostBuildCallback(callback: () => void): void {
    const guarded = () => {
      try {
        callback();
      } catch (error) {
        console.error('Error running post-build callback', error);
      }
    };
    if (this.openGraph) guarded();
    else this.postbuildCallbacks.push(guarded);
  }

  get inputValues(): readonly unknown[] {
    return [...this.inputSources, ...this.inputParameters];
  }
  /** As the text lists its inputs. */
  get inputNodes(): readonly (SourceNode | ParameterNode)[] {
    return [...this.graph.sourceNodes, ...this.graph.parameterNodes];
  }

  /** Gives each function node what is wrong with its call. */
  detectErrors(): void {
    const calculation = this.evaluate();
    if (calculation.isError) return;
    const errors = detectGraphErrors(calculation.value, this.functions, this.inputNodes);
    this.graph.functionNodes.forEach(({ state }, i) => {
      state.updateError(errors[i]?.join(', ') || undefined);
    });
  }

  // Changes

  /** Several edits that are saved and told as one. */
  batch(work: () => void): void {
    if (this.batchedChange) {
      work();
      return;
    }
    this.batchedChange = 'none yet';
    try {
      work();
    } finally {
      const change = this.batchedChange as DefinitionChange | 'none yet';
      this.batchedChange = undefined;
      if (change !== 'none yet') this.onChange(change);
    }
  }

  /** Listeners hear only of what has changed the text. */
  onChange(change: DefinitionChange): void {
    if (this.batchedChange) {
      const isGraphChange = this.batchedChange !== 'none yet' && this.batchedChange.type === 'graph changed';
      if (!isGraphChange) this.batchedChange = change;
      return;
    }
    if (this.save() === 'no change') return;
    if (change.type === 'graph changed') this.refreshFromJs();
    if (change.type === 'input changed') this.detectErrors();
    void this.emit(change);
  }

  /** The diagram, for an edit. */
  protected get editableGraph(): CalculationGraphModel {
    const { graph } = this;
    if (graph.isIncomplete) {
      throw new Error('This calculation cannot be changed, since a function that it uses is missing or has failed.');
    }
    return graph;
  }

  /** Answers the node that stands for the edited one after the diagram was read again, which keeps the order. */
  protected afterEdit<Node extends GraphNode>(node: Node, change: DefinitionChange): Node {
    const edited = this.graph;
    this.onChange(change);
    const ofType = ({ nodes }: CalculationGraphModel) => nodes.filter(({ type }) => type === node.type);
    return requireExists(ofType(this.graph)[ofType(edited).indexOf(node)]) as Node;
  }

  async completeEffects(): Promise<void> {
    for (const extension of this.extensions as readonly EvaluationExtension[]) await extension.completeEffects?.();
  }
}
