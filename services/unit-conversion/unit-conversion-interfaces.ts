import { localise } from 'libs/localisation/localise';

export const kUnitConversionServiceId = 'Units Conversion';
/** Of the panel. Lanes open it by this name. */
export const kUnitPropertiesId = 'Unit Properties';

export const kNewUnit = 'New unit...';
export const kNoUnitText = localise('unit-conversion.no-unit', 'No unit');

/** What a conversion holds for. */
export const kUnitModes = ['All and new data', 'New data only', 'Selected blocks'] as const;
export type UnitMode = (typeof kUnitModes)[number];
