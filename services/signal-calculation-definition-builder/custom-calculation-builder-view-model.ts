/** The builder as others open it, and what its confirmation does to the calculation. */
import type { SignalCalculation } from 'libs/signal-calculation/signal-calculation';
import type { CalculationDefinition } from 'libs/signal-calculation-definition/calculation-definition';
import { isCalculationDefinitionCloneable } from 'libs/signal-calculation-definition/calculation-definition-interfaces';
import type { CalculationDefinitionViewModel } from 'libs/signal-calculation-definition/calculation-definition-view-model';
import { customizableExtn } from 'libs/signal-calculation-definition/extensions/calculation-definition-customize';
import { updateConsumerDefinitionToCallCustomFunction } from 'libs/signal-calculation-definition/extensions/custom-calculation-function';
import type { CalculationFunctions } from 'libs/signal-calculation-functions/calculation-functions';
import {
  type CalculationEditorOptions,
  type CalculationEditorParts,
  CalculationViewModelBase,
} from 'libs/signal-calculation-view/calculation-view-model-base';
import type { ModalUndoHistory } from 'libs/undohistory/modal-undo-history';
import { requireExists } from 'libs/utility/assert';
import { getProject } from 'libs/varn-project/project-access';
import { type CancellableViewModel, defineViewModel } from 'libs/varn-view-templates/define-view-model';
import {
  cloneStateForCalculationPreview,
  type PreviewState,
} from 'services/simple-signal-calculations/calculation-preview';
import { kBuilderExtension, kDataViewExtension } from './builder-interfaces';
import { CalculationDefinitionBuilderModel } from './calculation-definition-builder-model';

export interface CustomCalculationBuilderOptions extends CalculationEditorOptions {
  /** The preview begins with the range that it shows. */
  initialScrollZoom?: CalculationEditorParts<object>['blocksViewFromChart'];
  /** When the calculation has taken up what was built. */
  onApply?: () => void;
  customConfirmButtonText?: string;
}

interface BuilderState extends PreviewState<{ calculationBeingCustomized: SignalCalculation; onApply?: () => void }> {
  /** Made before the preview goes. */
  customized?: CalculationDefinition | undefined;
}

export type CustomCalculationBuilderViewModel = CancellableViewModel<BuilderState>;

const Builder = defineViewModel().cancellable<BuilderState>({
  type: 'app modal',
  makeApplyAction(state) {
    const { calculation } = state.discardable;
    state.customized = customize(state.extra.calculationBeingCustomized, calculation.definition);
    return undefined;
  },
  onDidApply({ customized, extra: { calculationBeingCustomized: calculation, onApply } }) {
    if (!customized) return;
    void calculation.use(customized);
    void calculation.completeEffects().then(onApply);
  },
});

/** The calculation's definition as one that calls what was built; nothing where that is not possible. */
function customize(calculation: SignalCalculation, built: CalculationDefinition): CalculationDefinition | undefined {
  const { dataset, definition: current } = calculation;
  const definition = isCalculationDefinitionCloneable(current) ? current.clone({ dataset }) : current;
  const { customizable } = customizableExtn(definition);
  if (!customizable) return undefined;
  const retainSignalNames = customizable.customFunction !== undefined;
  const { uniqueFunctionName, definition: content } = customizable.customize(built.clone({ dataset }));
  updateConsumerDefinitionToCallCustomFunction(definition, uniqueFunctionName, content, { retainSignalNames });
  return definition;
}

/** With a preview of the results in a copy of the dataset. */
export class CustomCalculationViewModel extends CalculationViewModelBase<CalculationDefinitionViewModel> {
  get customConfirmButtonText(): string | undefined {
    return this.parts.customConfirmButtonText;
  }
}

export function makeCustomCalculationBuilderViewModel(
  sourceCalc: SignalCalculation,
  functions: CalculationFunctions,
  options: CustomCalculationBuilderOptions = {},
): CustomCalculationBuilderViewModel {
  const { onApply, initialScrollZoom: blocksViewFromChart, customConfirmButtonText } = options;
  const preview = cloneStateForCalculationPreview(
    { type: 'for customize', calculation: sourceCalc },
    { extra: { calculationBeingCustomized: sourceCalc, onApply }, functions },
  );
  if (preview.type === 'failed') {
    throw new Error(`makeCustomCalculationBuilderViewModel() failed: ${preview.reason}`);
  }
  const { state } = preview;
  try {
    const { calculation, descriptors, definitionView } = state.discardable;
    const { viewModel } = Builder.build(state);
    viewModel.addExtension(
      kBuilderExtension,
      new CalculationDefinitionBuilderModel(
        definitionView,
        functions,
        requireExists(getProject(), 'There is no project whose library could be used'),
        calculation,
        viewModel.history as ModalUndoHistory,
      ),
    );
    viewModel.addExtension(
      kDataViewExtension,
      new CustomCalculationViewModel({
        calculation,
        definitionView,
        descriptors,
        options,
        blocksViewFromChart,
        customConfirmButtonText,
      }),
    );
    viewModel.disposeFunctions.push(() => state.dispose());
    return viewModel;
  } catch (error) {
    state.dispose();
    throw error;
  }
}
