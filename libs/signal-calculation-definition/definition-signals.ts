/*
 * Links the diagram's sources and outputs to signals of a dataset. Sources are matched by
 * position, the entry in `inputSources` belonging to the source node at the same index, while
 * outputs are matched by name in a map that is filled through `setOutputSignal`. The dataset and
 * the default source come from the init method; before it has run, lookups find no signals.
 * Choosing other signals does not alter the text, so those methods tell the listeners themselves.
 */
import { QelEnumDataType } from 'engine/protocol/enums';
import type { Dataset } from 'libs/chart-dataset/dataset';
import type { Signal } from 'libs/chart-dataset/signal';
import type { SignalId } from 'libs/chart-dataset/signal-id';
import { assertExists, requireExists } from 'libs/utility/assert';
import { action, observable } from 'mobx';
import type { CalculationDefinitionSignalsAccess } from './calculation-definition-interfaces';
import { DefinitionText } from './definition-text';

interface MadeFromSignals {
  canUseSignalAsSource(signal: Signal): boolean;
}

/** Ties a definition to a dataset: which signals it takes, and which its outputs have become. */
export abstract class DefinitionSignals extends DefinitionText implements CalculationDefinitionSignalsAccess {
  dataset: Dataset | undefined;
  defaultSource: SignalId | undefined;
  /** By output name. */
  readonly outputSignalsFromMostRecentApply = observable.map<string, SignalId>(undefined, { deep: false });

  initCalculationDefinitionSignalsAccess(dataset: Dataset | undefined): void {
    this.dataset = requireExists(
      dataset,
      'initCalculationDefinitionSignalsAccess() failed: A valid dataset must be provided.',
    );
    this.defaultSource = this.dataset.signals.at(0)?.id;
    // Only empty entries are filled: [undefined, B] becomes [A, B] when A is the dataset's first
    // signal. An empty dataset leaves them empty.
    this.inputSources = this.inputSources.map(source => source ?? this.defaultSource);
  }

  // Sources

  updateDefaultSource(source: SignalId | undefined): void {
    this.defaultSource = source;
  }
  isInputSource(signalId: SignalId): boolean {
    return this.inputSources.some(source => source?.equals(signalId));
  }
  /** The dataset's own ids hear from the engine, copies do not. */
  refreshSourceSignalIds(): void {
    this.inputSources = this.inputSources.map(source => {
      if (!source) return source;
      const signal = this.dataset?.signals.get(source);
      // A source that the dataset does not have is reported without stopping, and its former id is
      // kept so that the list keeps its length and order.
      return assertExists(signal, 'A source of a calculation is not in its dataset', { nonFatal: true })?.id ?? source;
    });
  }
  /**
   * Reading this also refreshes `inputSources`. Empty entries count as ready, and so does a
   * calculation without sources.
   */
  get allSourcesHaveZorbelIds(): boolean {
    this.refreshSourceSignalIds();
    return this.inputSources.every(source => !source || (source.zorbelId !== undefined && !this.isIdle(source)));
  }
  /** A calculated signal has its former id also while its own calculation is not carried out. */
  private isIdle(source: SignalId): boolean {
    const signal = this.dataset?.signals.get(source);
    if (!signal?.isCalculated || source.zorbelId === undefined) return false;
    // Only a definite false counts as idle; when the dataset's system is not there to ask, the
    // answer is undefined and the source passes.
    return this.dataset?.datasetSysSafe?.channelExists(source.zorbelId) === false;
  }

  get allSignals(): readonly Signal[] {
    return this.dataset?.signals.all ?? [];
  }
  get availableSources(): readonly Signal[] {
    // Outputs whose signal or calculation is not found add nothing to the list. If none is left,
    // `every` holds for all signals and the whole dataset is on offer.
    const outputs = [...this.outputSignalsFromMostRecentApply.values()].flatMap(
      id => (this.dataset?.signals.get(id)?.calculation as MadeFromSignals | undefined) ?? [],
    );
    return this.allSignals.filter(signal => outputs.every(calculation => calculation.canUseSignalAsSource(signal)));
  }

  @action setSources(sources: readonly (SignalId | undefined)[]): void {
    // Copied, so that later changes to the caller's array do not reach the definition.
    this.inputSources = [...sources];
    void this.emit({ type: 'input changed' });
  }
  getSourceSignal(sourceName: string): SignalId | undefined {
    return this.inputSources[this.indexOfSource(sourceName)] ?? this.defaultSource;
  }
  /**
   * A string is looked up as a `zorbelId`. If no signal results, the source stays as it is and
   * nobody is told, but an unknown source name throws even then, because the index is found first.
   */
  @action setSourceSignal(sourceName: string, source: SignalId | string | undefined): void {
    const signalId = typeof source === 'string' ? this.dataset?.signals.findByZorbelId(source)?.id : source;
    const index = this.indexOfSource(sourceName);
    if (!signalId) return;
    this.batch(() => {
      // `with` makes a new array, which the reference-observed field needs to notice the change,
      // and it throws for an index outside the list.
      this.inputSources = this.inputSources.with(index, signalId);
    });
    // The batch contains no `edit`, so it has no change of its own to tell.
    void this.emit({ type: 'input changed' });
  }
  /**
   * Adds only the list entry; the caller has to add the source node in the same edit.
   */
  protected addInputSource(): SignalId | undefined {
    this.inputSources = [...this.inputSources, this.defaultSource];
    return this.defaultSource;
  }
  private indexOfSource(name: string): number {
    const index = this.graph.sourceNodes.findIndex(({ state }) => state.displayName === name);
    if (index < 0) throw new Error(`setSourceSignal failed. Could not find ${name} from in source nodes`);
    return index;
  }

  /** What inputs of functions may prefer. */
  readonly sourceOutputType = (signalId: SignalId): number => {
    // Float stands in when there is no dataset or no engine id to ask with.
    if (!this.dataset || signalId.zorbelId === undefined) return QelEnumDataType.Float;
    const source = this.dataset.zorbelCalculations.createCalcSource(signalId.zorbelId);
    // The type is read before the source is released, and the release is needed because the source
    // was created just for this question.
    const { outputType } = source;
    source.release();
    return outputType ?? QelEnumDataType.Float;
  };

  // Outputs

  setOutputSignal(outputName: string, signalId: SignalId): void {
    this.outputSignalsFromMostRecentApply.set(outputName, signalId);
  }
  signalForOutput(outputName: string): Signal | undefined {
    // The signal may have left the dataset since it was recorded; the answer is then undefined, as
    // for an unknown name.
    const id = this.outputSignalsFromMostRecentApply.get(outputName);
    return id && this.dataset?.signals.get(id);
  }
  get visibleSignals(): readonly SignalId[] {
    if (!this.defaultSource) return [];
    // While a function is missing, the diagram does not say which are hidden.
    if (this.graph.isIncomplete) return [...this.outputSignalsFromMostRecentApply.values()];
    return this.graph.nodes.flatMap(({ state }) => state.visibleOutputSignals);
  }
  /** The text says which outputs are hidden. */
  onOutputSignalVisibilityChanged(): void {
    // The nodes hold the new visibility already, so the edit has no work but to write the text.
    // This type of change leaves the diagram's nodes in place.
    this.edit({ type: 'output signal visibility changed' }, () => {});
  }
}
