/*
 * Tries out a calculation in a full copy of the dataset, so that the real one stays untouched
 * until the user confirms. The dataset is cloned, the calculation is made or found in the clone,
 * put into a channel of its own and given a view model for its diagram. There are three ways in: a
 * new calculation on a source, an existing one, or an existing one turned into a custom one. The
 * caller gets either a state, which it must dispose, or a failure with a reason, after which the
 * clone is already gone.
 */
import type { Dataset } from 'libs/chart-dataset/dataset';
import type { Signal } from 'libs/chart-dataset/signal';
import type { IDiagramTraits } from 'libs/diagram/diagram-traits';
import type { SignalCalculation, SignalCalculationOptions } from 'libs/signal-calculation/signal-calculation';
import { getSignalCalculations } from 'libs/signal-calculation/signal-calculations-access';
import {
  defineSignalCalculation,
  editSignalCalculation,
  editSignalCalculationDefinition,
} from 'libs/signal-calculation-api/signal-calculation-builder';
import type { CalculationDefinition } from 'libs/signal-calculation-definition/calculation-definition';
import {
  isCalculationGraphDefinition,
  isEditableCalculationGraphDefinition,
} from 'libs/signal-calculation-definition/calculation-definition-interfaces';
import { CalculationDefinitionViewModel } from 'libs/signal-calculation-definition/calculation-definition-view-model';
import { customizableExtn } from 'libs/signal-calculation-definition/extensions/calculation-definition-customize';
import type { CalculationFunctions } from 'libs/signal-calculation-functions/calculation-functions';
import { calculationGraphTraits } from 'libs/signal-calculation-graph/calculation-graph-traits';
import type { GraphNode } from 'libs/signal-calculation-graph/calculation-graph-types';
import { ChannelDescriptor } from 'libs/varn-channels/channel-descriptor';
import { DatasetChannelDescriptors } from 'libs/varn-channels/dataset-channel-descriptors';
import { autorun } from 'mobx';

export type PreviewOperation =
  | { type: 'for add'; source: Signal }
  | { type: 'for edit'; calculation: SignalCalculation }
  /** Turns it into a calculation of several functions. */
  | { type: 'for customize'; calculation: SignalCalculation };

export interface PreviewOptions<Extra> {
  /** Handed on in the state, and disposed with it. */
  extra: Extra & { dispose?(): void };
  functions: CalculationFunctions;
  /** For the diagram; that of an editor, unless given. */
  makeGraphTraits?(definition: CalculationDefinition): IDiagramTraits<GraphNode>;
  /**
   * Used only when a calculation is added; the other two operations find theirs ready in the
   * clone.
   */
  buildCalcOptions?: Partial<SignalCalculationOptions>;
}

/**
 * For cases that can be told to the caller in words. Exceptions are not turned into this; they are
 * thrown on.
 */
type Failure = { type: 'failed'; reason: string };

/**
 * What a calculation would give, tried in a copy of the dataset. Nothing of `discardable` may reach the real dataset but a
 * copy of the definition. The owner disposes the state once it has taken that.
 */
export interface PreviewState<Extra = unknown> {
  extra: Extra;
  /**
   * All of these live in the cloned dataset or hang on it, so none may be used after dispose().
   */
  discardable: {
    calculation: SignalCalculation;
    dataset: Dataset;
    /** One channel, with the calculation's results and its sources. */
    descriptors: DatasetChannelDescriptors;
    definitionView: CalculationDefinitionViewModel;
  };
  dispose(): void;
}

/** The engine keeps the last result of a calculation that has failed since: it is none of the one that is shown. */
class PreviewDescriptor extends ChannelDescriptor {
  /**
   * Signals without a calculation, such as the sources, pass the filter: for them hasFailed is
   * undefined, and only a true value drops a signal.
   */
  override signals(dataset: Pick<Dataset, 'signals'>): Signal[] {
    return super.signals(dataset).filter(({ calculation }) => !calculation?.hasFailed);
  }
}

/**
 * Undefined when the signal or calculation has no dataset, for instance because it was taken out.
 */
const datasetForOperation = (operation: PreviewOperation): Dataset | undefined =>
  operation.type === 'for add' ? operation.source.dataset : operation.calculation.dataset;

export function cloneStateForCalculationPreview<Extra>(
  operation: PreviewOperation,
  options: PreviewOptions<Extra>,
): { type: 'succeeded'; state: PreviewState<Extra> } | Failure {
  const original = datasetForOperation(operation);
  if (!original) return { type: 'failed', reason: 'The calculation belongs to no dataset' };
  const { extra, functions, makeGraphTraits = calculationGraphTraits } = options;
  // Data and calculations are both copied, so the preview calculates from the same values as the
  // recording, and calculations that feed the source are there too.
  const dataset = original.clone({ copyCalcs: { type: 'clone all' }, copyData: true });
  // Stays undefined until the clone has a calculation, which lets dispose() run at any stage of
  // the set-up.
  let descriptors: DatasetChannelDescriptors | undefined;
  let isDisposed = false;
  // May be called more than once; the flag is set first, so that even a call from within
  // extra.dispose() ends at once. The descriptors go before the dataset they were built on. The
  // dataset's own disposal is not waited for.
  const dispose = () => {
    if (isDisposed) return;
    isDisposed = true;
    extra.dispose?.();
    descriptors?.dispose();
    void dataset.dispose();
  };
  const failed = (reason: string): Failure => {
    dispose();
    return { type: 'failed', reason };
  };

  try {
    const made = makeCalculationForPreviewOperation(dataset, operation, options);
    if (made.type === 'failed') return failed(made.reason);
    const { calculation } = made;
    descriptors = new DatasetChannelDescriptors(dataset, []);
    // Has to be replaced before a channel is made, or the channel would be an ordinary one and
    // show the stale results of a failed calculation.
    descriptors.makeDescriptor = () => new PreviewDescriptor();
    descriptors.onCreate();
    editSignalCalculation(calculation, functions).addTo(descriptors, 0, true).checkAndUpdate();
    // Read only now, because customizing gives the calculation another definition on the way.
    const { definition } = calculation;
    // The diagram is drawn from a graph, so a definition of another kind cannot be shown. By now
    // there are a clone and descriptors, which failed() releases.
    if (!isCalculationGraphDefinition(definition)) return failed('Requires a graph-based calculation definition');
    const definitionView = new CalculationDefinitionViewModel(definition, makeGraphTraits(definition));
    const discardable = { calculation, dataset, descriptors, definitionView };
    return { type: 'succeeded', state: { extra, discardable, dispose } };
  } catch (error) {
    // The caller gets no state from an exception and so could not dispose the clone itself.
    dispose();
    throw error;
  }
}

/** Keeps the diagram in the middle of its view, until it is stopped. */
export const centerGraphReaction = ({ discardable: { definitionView } }: PreviewState): (() => void) =>
  autorun(() => {
    // Everything observable that is read here starts the reaction again, so added or moved nodes
    // bring the diagram back to the middle. The first run happens at once, and the returned
    // function ends it.
    const { viewport, traits, diagram } = definitionView.diagramView;
    viewport.centerWithinViewport(traits.extent(diagram.nodes));
  });

export function makeCalculationForPreviewOperation(
  dataset: Dataset,
  operation: PreviewOperation,
  { functions, buildCalcOptions }: Pick<PreviewOptions<unknown>, 'functions' | 'buildCalcOptions'>,
): { type: 'succeeded'; calculation: SignalCalculation } | Failure {
  if (operation.type === 'for add') {
    // The operation names a signal of the original dataset. Its counterpart in the clone is found
    // by id; building on the original one would reach into the real dataset.
    const source = dataset.signals.get(operation.source.id);
    if (!source)
      return { type: 'failed', reason: `There is no signal '${operation.source.displayName}' to calculate from` };
    // A new calculation starts as the identity: it gives the source unchanged until another
    // function is chosen.
    const { lastCalc } = defineSignalCalculation({ functions }).identity(source).build(dataset, buildCalcOptions);
    return { type: 'succeeded', calculation: lastCalc };
  }

  // A copy keeps its id, but not its place: calculations that cannot be copied are left out.
  const { id, dataset: original } = operation.calculation;
  const calculation = getSignalCalculations(dataset).get(id);
  if (!calculation) {
    // Worked out only for the message. It is -1 when the calculation has no dataset or is not in
    // the list of its dataset.
    const index = original ? getSignalCalculations(original).indexOf(operation.calculation) : -1;
    return { type: 'failed', reason: `Could not find calculation in the cloned dataset by its index: ${index}` };
  }
  if (operation.type === 'for edit') return { type: 'succeeded', calculation };
  return customizeForPreview(calculation, functions);
}

function customizeForPreview(
  calculation: SignalCalculation,
  functions: CalculationFunctions,
): { type: 'succeeded'; calculation: SignalCalculation } | Failure {
  // Works on the clone's calculation, so a failure halfway changes nothing that is kept.
  const { customizable } = customizableExtn(calculation.definition);
  if (!customizable) return { type: 'failed', reason: 'Cloned calculation definition is not customizable' };
  // If there is a custom function from before, it is used again, but with the inputs that the
  // calculation has now. Without this line it would still calculate from its former ones.
  customizable.customFunction?.takeInputsFrom(calculation.definition);
  // The existing custom definition comes first; only when there is none is a new one built from
  // the present definition.
  const customDefinition =
    customizable.customFunction?.definition ??
    editSignalCalculationDefinition(calculation.definition, { functions }).customize().customDefinition;
  if (!customDefinition) return { type: 'failed', reason: 'Could not customize calculation' };
  // The same calculation, so that its results stay the signals that they are.
  void calculation.use(customDefinition);
  // The definition is read anew from the calculation, since use() was given a different one just
  // before. Only an editable graph can be opened.
  if (isEditableCalculationGraphDefinition(calculation.definition)) calculation.definition.open();
  return { type: 'succeeded', calculation };
}
