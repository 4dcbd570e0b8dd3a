import { getServices } from 'libs/service-api/service-api';
import type { SignalCalculation } from 'libs/signal-calculation/signal-calculation';
import { getAppModalAccess } from 'libs/varn-state/app-modal-access';
import { kCalculationDefinitionBuilderViewId } from 'services/signal-calculation-definition-builder/builder-interfaces';
import {
  type CustomCalculationBuilderOptions,
  makeCustomCalculationBuilderViewModel,
} from 'services/signal-calculation-definition-builder/custom-calculation-builder-view-model';

/** For anything beyond one function. */
export function showCustomCalcBuilder(calculation: SignalCalculation, options: CustomCalculationBuilderOptions): void {
  const view = getServices()
    .flatMap(({ views = [] }) => views)
    .find(({ name }) => name === kCalculationDefinitionBuilderViewId);
  if (!view) {
    console.warn(
      `Open calculation builder failed. No service implements a view of id: ${kCalculationDefinitionBuilderViewId}`,
    );
    return;
  }
  const model = makeCustomCalculationBuilderViewModel(calculation, calculation.definition.functions, options);
  getAppModalAccess().setActiveModal(model, view.component, {
    blockMouseEvents: true,
    isModal: true,
    useStrongSneezeguard: true,
  });
}
