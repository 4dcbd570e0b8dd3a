/** The models of the two panels. What they do is tried in a copy of the dataset, and reaches the recording as one action. */
import { appliedCalculations } from 'libs/applied-signal-calculation/applied-calculations-access';
import { SignalCalculation, type SignalCalculationOptions } from 'libs/signal-calculation/signal-calculation';
import type { CalculationDefinition } from 'libs/signal-calculation-definition/calculation-definition';
import { isCalculationDefinitionCloneable } from 'libs/signal-calculation-definition/calculation-definition-interfaces';
import type { CalculationFunctions } from 'libs/signal-calculation-functions/calculation-functions';
import { liteCalculationGraphTraits } from 'libs/signal-calculation-graph/calculation-graph-traits';
import type { CalculationEditorOptions } from 'libs/signal-calculation-view/calculation-view-model-base';
import { requireExists } from 'libs/utility/assert';
import type { ChannelSignal } from 'libs/varn-channels/channel-signals';
import { isPropertiesPanelsContainer } from 'libs/varn-properties/models/panels-container';
import { getUIStore } from 'libs/varn-state/ui-store-access';
import { ownsPopup } from 'libs/varn-state/varn-state-interfaces';
import { type CancellableViewModel, defineViewModel } from 'libs/varn-view-templates/define-view-model';
import { centerGraphReaction, cloneStateForCalculationPreview, type PreviewState } from './calculation-preview';
import { DeleteCalculationModel } from './delete-calculation-model';
import { SimpleCalculationViewModel } from './simple-calculation-view-model';
import {
  kAddCalculation,
  kDataViewExtension,
  kDeleteCalculationExtension,
  kUpdateCalculation,
} from './simple-signal-calculations-interfaces';

/**
 * The options go to the editor as they are; buildCalcOptions is also passed to the preview.
 */
export interface PanelOptions extends CalculationEditorOptions {
  buildCalcOptions?: Partial<SignalCalculationOptions>;
}

interface PanelState extends PreviewState<{ channelSignal: ChannelSignal }> {
  /** A copy for the real dataset, taken before the preview goes. */
  definitionToApply?: CalculationDefinition;
}

/** What the lane's menu lists for it. */
const kAddCalculationPopup = 'add calculation';

export type CalculationPanelViewModel = CancellableViewModel<PanelState>;

/**
 * Returns undefined on purpose: the panel makes no action of its own, and the real change follows
 * in onDidApply. What counts here is the side effect, the definition put aside in the state.
 */
function takeDefinition(state: PanelState, showsAllSignals: boolean): undefined {
  const { definition } = state.discardable.calculation;
  // The dataset of the real signal, not that of the preview: the copy must be tied to the one in
  // which it will be used.
  const { dataset } = state.extra.channelSignal.signal;
  // A definition that cannot be cloned is handed on itself. Visibility is copied when editing, so
  // hidden outputs stay hidden, but not when adding, where all results are to be seen.
  state.definitionToApply = isCalculationDefinitionCloneable(definition)
    ? definition.clone({ dataset, copyVisibility: !showsAllSignals })
    : definition;
}

const AddPanel = defineViewModel().cancellable<PanelState>({
  makeApplyAction: state => takeDefinition(state, true),
  onDidApply({ extra: { channelSignal }, definitionToApply }, container) {
    // Without a channel there is no place for the new signal, so this throws before anything is
    // changed.
    const channel = requireExists(channelSignal.channelView.descriptor);
    // The new signal may move the lane to another group, which makes it anew: then it opens what is listed, not this panel.
    const popups = ownsPopup(getUIStore());
    if (popups?.activePopup?.type === kAddCalculationPopup) {
      popups.setActivePopup({ type: 'signals', channel, dismissibleByOverlay: true });
    }
    appliedCalculations(requireExists(channel.descriptors)).uaApplySignalCalculation(requireExists(definitionToApply), {
      channel,
      includeSourceSignalsInChannel: false,
    });
    // The calculation has been applied by now. Only closing the tabs depends on the kind of
    // container, and elsewhere nothing has to be closed.
    if (!isPropertiesPanelsContainer(container)) return;
    container.closeActiveTab(true);
    container.closeActiveTab(true); // the panel below it, which hides the chart with the new signal
  },
});

/**
 * Unlike adding, this leaves popups and tabs alone: the signal keeps its place, and only its
 * calculation gets another definition.
 */
const EditPanel = defineViewModel().cancellable<PanelState>({
  makeApplyAction: state => takeDefinition(state, false),
  onDidApply({ extra: { channelSignal }, definitionToApply }) {
    // Looked up again at the moment of applying. If the signal has lost its calculation since the
    // panel opened, the edit is dropped without an error.
    calculationOf(channelSignal)?.uaUseCalculationDefinition(requireExists(definitionToApply));
  },
});

/**
 * A signal's calculation can be of another class, so the instanceof check both guards and narrows
 * the type. Other kinds count as having none.
 */
const calculationOf = ({ signal }: ChannelSignal): SignalCalculation | undefined =>
  signal.calculation instanceof SignalCalculation ? signal.calculation : undefined;

export function makeAddCalculationViewModel(
  channelSignal: ChannelSignal,
  functions: CalculationFunctions,
  options: PanelOptions,
): CalculationPanelViewModel {
  const { buildCalcOptions } = options;
  const preview = cloneStateForCalculationPreview(
    { type: 'for add', source: channelSignal.signal },
    { extra: { channelSignal }, functions, buildCalcOptions, makeGraphTraits: liteCalculationGraphTraits },
  );
  // A failed preview has already disposed its clone, so throwing here leaves nothing behind.
  if (preview.type === 'failed') throw new Error(preview.reason);
  return buildPanel(AddPanel, preview.state, options, kAddCalculation);
}

export function makeEditCalculationViewModel(
  channelSignal: ChannelSignal,
  functions: CalculationFunctions,
  options: PanelOptions,
): CalculationPanelViewModel {
  // The calculation of the real dataset. It is checked before the costly clone is made, and the
  // preview then finds its counterpart by id.
  const calculation = calculationOf(channelSignal);
  if (!calculation) throw new Error("The signal didn't have a calculation");
  const { buildCalcOptions } = options;
  const preview = cloneStateForCalculationPreview(
    { type: 'for edit', calculation },
    { extra: { channelSignal }, functions, buildCalcOptions, makeGraphTraits: liteCalculationGraphTraits },
  );
  if (preview.type === 'failed') throw new Error(`makeEditCalculationViewModel() failed: ${preview.reason}`);
  // The editor works on the copy in the state; the real calculation goes along as 'edited' so that
  // it can tell which one is meant.
  const panel = buildPanel(EditPanel, preview.state, { ...options, edited: calculation }, kUpdateCalculation);
  // Gets the real calculation too, not the copy, because deleting acts on the recording and not on
  // the preview.
  panel.addExtension(kDeleteCalculationExtension, new DeleteCalculationModel(calculation, channelSignal));
  return panel;
}

type ShownInChart = ConstructorParameters<typeof SimpleCalculationViewModel>[0]['blocksViewFromChart'];

/**
 * Takes over the state from its callers: once the panel is built, the state goes when the view
 * model is disposed, and if building fails it goes here. Either way the callers have nothing to
 * clean up.
 */
function buildPanel(
  Panel: typeof AddPanel,
  state: PanelState,
  options: PanelOptions,
  confirmButtonText: string,
): CalculationPanelViewModel {
  const { calculation, definitionView, descriptors } = state.discardable;
  try {
    const { viewModel } = Panel.build(state);
    // The editor's own confirm leads to viewModel.apply(), the same way as the panel's button, so
    // both take the definition and change the recording once. The view model therefore has to
    // exist before the editor.
    const editor = new SimpleCalculationViewModel(
      {
        calculation,
        definitionView,
        descriptors,
        options,
        blocksViewFromChart: state.extra.channelSignal.channelView.blocksView as object as ShownInChart,
      },
      { confirmButtonText, onDidApply: () => viewModel.apply() },
    );
    viewModel.addExtension(kDataViewExtension, editor);
    // The reaction starts here, and what is pushed is the function that stops it. Without it the
    // autorun would go on watching a diagram whose panel has closed.
    viewModel.disposeFunctions.push(centerGraphReaction(state), () => state.dispose());
    return Object.assign(viewModel, { desiredWidth: 976, desiredHeight: 340 });
  } catch (error) {
    // Also right when the view model already has the state's disposal in its list, as a second
    // dispose() does nothing.
    state.dispose();
    throw error;
  }
}
