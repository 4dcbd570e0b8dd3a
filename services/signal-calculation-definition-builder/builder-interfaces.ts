export const kCalculationDefinitionBuilderServiceId = 'Custom Calculation Builder Service';
/** Of the view, by which others find it. */
export const kCalculationDefinitionBuilderViewId = 'Custom Calculation Builder';
/** The extensions of its view model. The exports of scripts use the first one. */
export const kBuilderExtension = 'builder';
export const kDataViewExtension = 'data view';
