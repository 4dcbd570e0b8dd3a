import { getUserPreferencesStore } from 'app/user-preferences/user-preferences-store';
import type { SignalId } from 'libs/chart-dataset/signal-id';
import { NotifyEvents } from 'libs/event-listeners/with-events';
import { localise } from 'libs/localisation/localise';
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
import { action, observable, observableRef } from 'mobx';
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

/** What an edit can change. */
export interface DefinitionContent {
  readonly functionJs: string | undefined;
  readonly inputSources: readonly (SignalId | undefined)[];
  readonly inputParameters: readonly ParameterValue[];
  readonly autoLayout: boolean;
  /** By which the nodes of the diagram are known, in the order of the text. */
  readonly nodeKeys: readonly number[];
}

const kCannotBeChanged = localise(
  'calculation-definition.incomplete',
  'This calculation cannot be changed, since a function that it uses is missing or has failed.',
);
const kNodeIsGone = localise('calculation-definition.node-gone', 'This part of the calculation is no longer there.');

/**
 * A calculation as text, with the diagram of it. The text is what is stored and computed. An edit changes the diagram, from
 * which the text is written and read again. It is taken over as a whole; or all stays as it was, and the edit fails with the
 * reason, which `refusal` keeps for the user.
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
  /** Why the last edit was not taken over. */
  @observable accessor refusal: string | undefined;
  private postbuildCallbacks: (() => void)[] = [];
  private running: { change?: DefinitionChange } | undefined;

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
    this.refreshFromJs([]);
    void this.emit({ type: 'graph changed' });
  }

  get content(): DefinitionContent {
    const { functionJs, inputSources, inputParameters, autoLayout } = this;
    const nodeKeys = this.graph.nodesInTextOrder.map(({ key }) => key);
    return { functionJs, inputSources, inputParameters, autoLayout, nodeKeys };
  }
  /** Nobody is told. */
  @action restoreContent({ functionJs, nodeKeys, ...others }: DefinitionContent): void {
    Object.assign(this, others);
    this.text = functionJs;
    this.openGraph = undefined;
    this.refreshFromJs(nodeKeys);
    this.open();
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
  save(): 'js changed' | 'no change' {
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
    if (this.isValid) this.openGraph.failure = kCannotBeChanged;
  }

  build(): void {
    const calculation = this.evaluate();
    if (calculation.isError) return;
    this.openGraph = buildCalculationGraph(this, calculation.value, this.inputValues, this.functions);
    const callbacks = this.postbuildCallbacks;
    this.postbuildCallbacks = [];
    for (const callback of callbacks) callback();
  }
  /** The text says the same as before, unless other nodes are given: they are those of the diagram there is. */
  refreshFromJs(nodeKeys: readonly number[] = this.openGraph?.nodesInTextOrder.map(({ key }) => key) ?? []): void {
    this.build();
    this.openGraph?.nodesInTextOrder.forEach((node, i) => {
      node.key = nodeKeys[i] ?? node.key;
    });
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

  protected edit<T>(change: DefinitionChange, work: (graph: CalculationGraphModel) => T): T {
    return this.batch(() => {
      const { graph } = this;
      if (graph.isIncomplete) throw new Error(kCannotBeChanged);
      const result = work(graph);
      if (this.running && this.running.change?.type !== 'graph changed') this.running.change = change;
      return result;
    });
  }

  /** Several edits that are taken over and told as one. */
  batch<T>(work: () => T): T {
    if (this.running) return work();
    const before = this.content;
    const running: { change?: DefinitionChange } = {};
    this.running = running;
    let result: T;
    let told: DefinitionChange | undefined;
    try {
      result = work();
      told = running.change && this.takeOver(running.change);
      this.setRefusal(undefined);
    } catch (error) {
      this.refuse(before, getErrorObject(error).message);
      throw error;
    } finally {
      this.running = undefined;
    }
    if (told) void this.emit(told);
    return result;
  }

  /** For what the user does, who sees a refusal beside the diagram. */
  attempt(work: () => unknown): void {
    try {
      this.batch(work);
    } catch (error) {
      console.warn(`An edit was refused: ${getErrorObject(error).message}`);
    }
  }

  /** Answers the change to tell of; nothing when the text is the same. */
  private takeOver(change: DefinitionChange): DefinitionChange | undefined {
    const isSame = this.save() === 'no change';
    if (!isSame && change.type === 'graph changed') this.refreshFromJs();
    if (!isSame && change.type === 'input changed') this.detectErrors();
    const { failure } = this.graph;
    if (failure !== undefined) throw new Error(failure);
    return isSame ? undefined : change;
  }
  private refuse(before: DefinitionContent, reason: string): void {
    this.restoreContent(before);
    this.setRefusal(reason);
    void this.emit({ type: 'edit refused' });
  }
  @action private setRefusal(reason: string | undefined): void {
    this.refusal = reason;
  }

  /** The node as it is now: one that the user has chosen or drags may be of the diagram before. */
  protected present<Node extends GraphNode>(node: Node): Node {
    const found = this.graph.nodes.find(({ key }) => key === node.key);
    if (!found) throw new Error(kNodeIsGone);
    return found as Node;
  }

  async completeEffects(): Promise<void> {
    for (const extension of this.extensions as readonly EvaluationExtension[]) await extension.completeEffects?.();
  }
}
