/** Offers the builder to whoever looks for it by its name. */
import { defineService, ServiceBase } from 'libs/service-api/service-api';
import { kCalculationDefinitionBuilderServiceId, kCalculationDefinitionBuilderViewId } from './builder-interfaces';
import { CalculationDefinitionBuilderModal } from './custom-calculation-builder';

export class CustomCalculationBuilderService extends ServiceBase {
  readonly views = [{ name: kCalculationDefinitionBuilderViewId, component: CalculationDefinitionBuilderModal }];
}

defineService(new CustomCalculationBuilderService(kCalculationDefinitionBuilderServiceId));
