/** The generators of the project that was opened last, for those who are used by the list itself. */
import { observable } from 'mobx';
import type { RegionGeneratorList } from './region-generator-list';

export const currentGenerators = observable.box<RegionGeneratorList | undefined>(undefined, { deep: false });
