import { objectNoRefs, Persistable, persistableClass, varnSerializable } from 'libs/persistence/index';
import { requireExists } from 'libs/utility/assert';
import { RegionSearchModel } from './region-search-model';
import type { RecordingsWithRegions } from './regions-of-recordings';

/** What the regions view keeps in the project: the search for the regions that it shows. */
@persistableClass('RegionsViewStore')
export class RegionsViewStore extends Persistable {
  @varnSerializable(objectNoRefs()) accessor _regionsSearch: RegionSearchModel | undefined;

  /** Without recordings the store is about to be read. */
  constructor(recordings?: RecordingsWithRegions) {
    super();
    if (recordings) this._regionsSearch = new RegionSearchModel([], recordings);
  }
  setDependencies(recordings: RecordingsWithRegions): void {
    this.regionsSearch.setDependencies(recordings);
  }

  get regionsSearch(): RegionSearchModel {
    return requireExists(this._regionsSearch);
  }
}
