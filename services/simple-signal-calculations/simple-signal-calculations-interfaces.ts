import { localise } from 'libs/localisation/localise';
import type { IdOf } from 'libs/utility/id-of';
import type { DeleteCalculationModel } from './delete-calculation-model';
import type { SimpleCalculationViewModel } from './simple-calculation-view-model';

export const kSignalCalculationsServiceId = 'SignalCalculations';
export const kAddCalculationPropertiesId = 'Add Calculation Properties';
/** Of the panel that changes a calculation. */
export const kChannelSimpleCalculationSettingsId = 'Signal Calculation Properties';

/** What confirms the panels, and the builder opened from them. */
export const kAddCalculation = localise('simple-calculation.add', 'Add Calculation');
export const kUpdateCalculation = localise('simple-calculation.update', 'Update Calculation');

/** The extensions of the panels' view models. */
export const kDataViewExtension = 'data view' as IdOf<SimpleCalculationViewModel>;
export const kDeleteCalculationExtension = 'delete calculation' as IdOf<DeleteCalculationModel>;
