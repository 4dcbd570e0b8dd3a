/*
 * Turns a stored text with its values and sources into a calculation that can be run, edited and
 * shown, and back into a record. Loading has two stages: read() fills in the stored parts, and
 * onZorbelLoadComplete() later supplies functions and signals and opens the definition. Running
 * evaluates the text, gathers a value for each input and releases the engine's handles afterwards.
 * Names and descriptions of outputs are changed through the inherited edit(). Copying follows the
 * order of loading: first the stored parts, then signals and extensions, and opening last.
 */
import { withPresentHeights } from 'engine/functions/scripts/former-texts';
import type { Dataset } from 'libs/chart-dataset/dataset';
import { requireZorbelId, SignalId } from 'libs/chart-dataset/signal-id';
import type { Deserialize } from 'libs/persistence/load';
import type { Serialize } from 'libs/persistence/save';
import { type Extension, usesExtensions } from 'libs/service-api/api-base';
import { readExtensions, writeExtensions } from 'libs/service-api/extension-records';
import { VarnCalculationFunction } from 'libs/signal-calculation-functions/calculation-function';
import type { ScriptFunction } from 'libs/signal-calculation-functions/calculation-function-types';
import type { CalculationFunctions } from 'libs/signal-calculation-functions/calculation-functions';
import { isObject, throwPluginError } from 'libs/signal-calculation-functions/function-results';
import {
  getRequestedSignalName,
  type NameDeclaration,
  queryRequestedSignalName,
} from 'libs/signal-calculation-graph/calculation-graph-queries';
import { isSourceNode, type OutputNode } from 'libs/signal-calculation-graph/calculation-graph-types';
import type { OutputNodeState } from 'libs/signal-calculation-graph/node-types/output-node-state';
import { calculationGraphToJS } from 'libs/signal-calculation-graph/save-calculation-graph';
import { requireExists } from 'libs/utility/assert';
import { sanitiseString } from 'libs/utility/css-string-sanitise';
import { Result } from 'libs/utility/result';
import { getErrorObject } from 'libs/varn-errors/handle-error';
import {
  type CalculationGraphDefinition,
  type CloneDefinitionOptions,
  type EditableCalculationGraphDefinition,
  type ICalculationDefinition,
  kNoCalculation,
} from './calculation-definition-interfaces';
import {
  CalculationDefinitionSchema,
  CalculationDefinitionVersions,
  type StoredCalculationDefinition,
} from './calculation-definition-persist';
import { DefinitionEditing } from './definition-editing';
import type { CalculationDefinitionOptions } from './definition-text';
import type { SavedCalculation } from './used-saved-calculations';

interface LoadsWithEngine {
  onZorbelLoadComplete?(definition: object): void;
}

/** What one calculation computes. Only its text, its values and its sources are stored; the diagram is read from the text. */
export class CalculationDefinition
  extends DefinitionEditing
  implements ICalculationDefinition, CalculationGraphDefinition, EditableCalculationGraphDefinition
{
  /** Of a recording from before there were extensions; whoever upgrades the definition takes it. */
  customFunctionDEPRECATED: unknown;
  /** Saved calculations as they were when its data were computed. Of a new definition there are none: it takes the project's. */
  madeWith: readonly SavedCalculation[] = [];

  /**
   * Fills the instance it is given, which lets a caller load into a subclass. The definition is
   * not opened here, because the functions that its text calls may not be there yet.
   */
  static read(
    parsed: unknown,
    deserialize: Deserialize,
    emptyInstance: CalculationDefinition = new CalculationDefinition(),
  ): CalculationDefinition {
    // Throws for a record that does not fit the schema, which includes one whose version is above
    // Latest.
    const record = CalculationDefinitionSchema.parse(parsed);
    const { functionJs, version } = record;
    const hasPresentHeights = version >= CalculationDefinitionVersions.PresentHeights;
    // Text of version 2 is converted on reading, version 3 is taken as it stands, and a missing
    // text stays missing.
    emptyInstance.setFunctionJs(hasPresentHeights ? functionJs : functionJs && withPresentHeights(functionJs));
    emptyInstance.inputParameters = record.inputParameters.map(value => value ?? undefined);
    emptyInstance.autoLayout = record.autoLayout;
    // An input without a source keeps its place: [null, id] becomes [undefined, SignalId], so the
    // later sources stay with their inputs.
    emptyInstance.inputSources = record.inputSources.map(source => (source ? SignalId.read(source) : undefined));
    emptyInstance.persisted = readExtensions(record._persisted, deserialize) as Map<string, Extension>;
    emptyInstance.customFunctionDEPRECATED = record.customFunction;
    emptyInstance.madeWith = (record.madeWith ?? []).map(saved => deserialize<SavedCalculation>(saved));
    return emptyInstance;
  }

  /**
   * The counterpart of read(): undefined values become null, and the version is Latest because
   * read() has already converted older text. An empty madeWith is left out of the record.
   */
  write(serialize: Serialize): StoredCalculationDefinition {
    return {
      functionJs: this.functionJs,
      inputParameters: this.inputParameters.map(value => value ?? null),
      autoLayout: this.autoLayout,
      inputSources: this.inputSources.map(source => source?.write() ?? null),
      _persisted: writeExtensions(this.persisted, serialize),
      ...(this.madeWith.length > 0 && { madeWith: this.madeWith.map(saved => serialize(saved)) }),
      version: CalculationDefinitionVersions.Latest,
    };
  }

  /** For a new definition. */
  onCreate(): void {
    if (usesExtensions(this)) this.updateExtensions('model first created', this);
  }

  /** Once the engine has the dataset. The functions that the text calls must be there by now. */
  onZorbelLoadComplete(dataset: Dataset, functions?: CalculationFunctions, isCustom = false): void {
    // The order counts: functions and signals come first, then the extensions' own hooks, then
    // their upgrade, and open() last, when what the text refers to is in place.
    if (functions) this.options.functions = functions;
    this.options.isCustom = isCustom;
    this.initCalculationDefinitionSignalsAccess(dataset);
    for (const extension of this.extensions as readonly LoadsWithEngine[]) extension.onZorbelLoadComplete?.(this);
    if (usesExtensions(this)) this.updateExtensions('model upgraded', this);
    this.open();
  }

  /** The copy is a plain definition, with copies of the extensions. */
  clone(options: CloneDefinitionOptions & CalculationDefinitionOptions = {}): CalculationDefinition {
    return cloneCalcDefinition(options, this, CalculationDefinition);
  }

  get displayName(): string {
    const state = this.graph.functionNodes[0]?.state;
    if (!state) return kNoCalculation;
    // A display name such as 'Custom 2' is shortened to 'Custom'. Otherwise the function's own
    // name is used and not the node's display name. Only the first function is looked at, however
    // many there are.
    return state.displayName.startsWith('Custom') ? 'Custom' : state.func.name;
  }

  /** Its presence tells that the definition has a diagram. */
  onShow(): void {
    this.open();
  }

  // Computing

  /** One for each input of the text. Signals are handles of the engine. */
  getInputValuesWithDefaults(dataset: Dataset): unknown[] {
    return this.inputNodes.map(node => {
      if (!isSourceNode(node)) return node.state.default;
      // A source without a signal falls back on the dataset's first signal, so only an empty
      // dataset leaves it with nothing to use.
      const signalId = requireExists(node.state.signalId ?? dataset.signals.at(0)?.id, 'There is no signal to use.');
      // Makes a handle that the caller has to release, as apply() does.
      return dataset.zorbelCalculations.createCalcSource(requireZorbelId(signalId) ?? '');
    });
  }

  /** What the text makes of the dataset's signals: descriptions of outputs, no samples. */
  apply(dataset: Dataset, functions: object): Result<Record<string, unknown>> {
    const calculation = this.evaluate();
    if (calculation.isError) return Result.error(calculation.error);
    const inputs = this.getInputValuesWithDefaults(dataset);
    try {
      // A failure while the text runs becomes an error Result, so the caller tests the Result for
      // it instead of catching.
      return Result.ok(throwPluginError(calculation.value.apply(inputs, functions)) as Record<string, unknown>);
    } catch (error) {
      return Result.error(getErrorObject(error));
    } finally {
      // Runs after success and failure alike; otherwise a failing text would leave the engine's
      // handles unreleased.
      releaseAnyInputSources(inputs);
    }
  }

  /** For others to call by this name. */
  toFunction(withName: string): { func: ScriptFunction; functionJs: string } {
    this.prepareFunctions();
    const { graph } = this;
    graph.rationalize();
    const functionJs = calculationGraphToJS(withName, graph, true);
    // Made from the very text that is answered with it, so the two cannot differ.
    return { func: VarnCalculationFunction.fromString(functionJs, false), functionJs };
  }

  // Names of the signals that are made: what is asked for, before the engine makes it unique

  getRequestedSignalNames(): Map<string, string> {
    return this.namesOfOutputs(getRequestedSignalName);
  }
  queryRequestedSignalNames(declaration: NameDeclaration): Map<string, string> {
    return this.namesOfOutputs(node => queryRequestedSignalName(node, declaration));
  }
  queryRequestedSignalName(outputName: string, declaration: NameDeclaration): string | undefined {
    return this.queryRequestedSignalNames(declaration).get(outputName);
  }
  setRequestedSignalName(outputName: string, requestedName: string | undefined): void {
    // An undefined name is passed on as it is, for an output without a requested name; only a
    // given name is sanitised.
    this.editOutput(outputName, state => state.setRequestedSignalName(requestedName && sanitiseString(requestedName)));
  }
  setOutputDescription(outputName: string, description: string): void {
    this.editOutput(outputName, state => state.updateDescription(description));
  }
  /** Names from older recordings, for outputs that have none. */
  upgradeRequestedSignalNames(outputSignals: ReadonlyMap<string, string | undefined>): void {
    this.batch(() => {
      // Read once, before the loop changes names. If output a is known as 'X', and 'Y' for a and
      // 'Z' for b are passed in, a keeps 'X' and b gets 'Z'.
      const known = this.getRequestedSignalNames();
      for (const [outputName, name] of outputSignals) {
        this.editOutput(outputName, state => !known.has(outputName) && state.setRequestedSignalName(name));
      }
    });
  }

  private namesOfOutputs(nameOf: (node: OutputNode) => string | undefined): Map<string, string> {
    return new Map(
      this.graph.outputNodes.flatMap((node): [string, string][] => {
        const name = nameOf(node);
        // Outputs without a name are left out of the map, so has() tells whether an output has
        // one.
        return name ? [[node.state.displayName, name]] : [];
      }),
    );
  }
  private editOutput(name: string, work: (state: OutputNodeState) => unknown): void {
    this.edit({ type: 'output changed' }, graph => {
      const node = graph.outputNodes.find(({ state }) => state.displayName === name);
      if (!node) throw new Error(`There is no output node named: ${name}`);
      work(node.state);
    });
  }
}

function releaseAnyInputSources(inputs: readonly unknown[]): void {
  // The inputs are a mix: plain default values are passed over, and an object is released if it
  // has such a method.
  for (const input of inputs) if (isObject(input)) (input as { release?(): void }).release?.();
}

/** Sources are matched by what identifies a signal in every copy of its dataset. */
export function cloneCalcDefinition<Definition extends CalculationDefinition>(
  { dataset, copyVisibility, ...options }: CloneDefinitionOptions & CalculationDefinitionOptions,
  existing: CalculationDefinition,
  Clazz: new (options: CalculationDefinitionOptions) => Definition,
): Definition {
  // The existing definition's functions win over any in the options, so the copied text finds what
  // it calls.
  const copy = new Clazz({ ...options, functions: existing.options.functions });
  copy.autoLayout = existing.autoLayout;
  copy.setFunctionJs(existing.functionJs);
  copy.inputParameters = existing.inputParameters;
  copy.madeWith = existing.madeWith;
  // A source whose local id is found in the new dataset takes the id of the signal there. If it is
  // not found, or no dataset is given, the old id stays.
  copy.inputSources = existing.inputSources.map(
    source => (source && dataset?.signals.findByLocalId(source.localId)?.id) ?? source,
  );
  if (dataset) copy.initCalculationDefinitionSignalsAccess(dataset);
  // A new definition may have got extensions of its own.
  copy.clearExtensions();
  existing.copyExtensionsTo(copy, dataset);
  // Only now are text, values, sources and extensions all in place.
  copy.open();
  // Only an explicit false shows everything, and an incomplete graph is left as it is.
  if (copyVisibility === false && !copy.graph.isIncomplete) {
    // Asked before toggling, as a toggle would hide a signal that is already shown.
    for (const { state } of copy.graph.nodes) if (!state.isOutputSignalVisible(0)) state.toggleOutputSignalVisible(0);
  }
  return copy;
}
