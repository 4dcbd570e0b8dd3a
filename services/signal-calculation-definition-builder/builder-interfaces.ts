import type { IdOf } from 'libs/utility/id-of';
import type { CalculationDefinitionBuilderModel } from './calculation-definition-builder-model';
import type { CustomCalculationViewModel } from './custom-calculation-builder-view-model';

export const kCalculationDefinitionBuilderServiceId = 'Custom Calculation Builder Service';
/** Of the view, by which others find it. */
export const kCalculationDefinitionBuilderViewId = 'Custom Calculation Builder';
/** The extensions of its view model. The exports of scripts use the first one. */
export const kBuilderExtension = 'builder' as IdOf<CalculationDefinitionBuilderModel>;
export const kDataViewExtension = 'data view' as IdOf<CustomCalculationViewModel>;
