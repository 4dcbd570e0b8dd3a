/** The ids by which `queryInterface` is asked for what an engine object offers beyond its own methods. */
import type { Iid } from './types';

export const kDatasetServicesId = 'e9b7e20c-9dbf-11ed-a8fc-0242ac120002';
export const kISetDatasetSamplingFakeSysId = '1264718c-7031-11ed-a1eb-0242ac120002';
export const kChannelCalcsId = 'eea3465c-9c4e-11ed-a8fc-0242ac120002';
export const kCalcSymbolId = 'F77A5FCA-EA20-4A7A-93A4-F48FF39757E3';
export const kCalcVariableId = '481D6E28-A55C-4af4-8876-F6314FBAEF56';
export const kCalcNumberVariableId = '6F873B57-E22F-47a2-93F1-97580F15BFF7';

/** Letter case does not matter. */
export function isSameIid(a: Iid, b: Iid): boolean {
  return a.toLowerCase() === b.toLowerCase();
}
