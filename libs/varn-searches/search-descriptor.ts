/** What the list of recordings shows: a built-in search, or the recordings with certain tags. */
import { type Tag, TagSchema } from 'libs/chart-dataset/tags';
import { list, object, Persistable, persistableClass, varnSerializable } from 'libs/persistence/index';
import { realTime } from 'libs/utility/real-time';
import { DateTime, type DurationLike } from 'luxon';
import { computed, observable, observableRef } from 'mobx';

const kLabels = {
  'ALL SESSIONS': 'All recordings',
  'ALL SUBJECTS': 'All subjects',
  UNTAGGED: 'Untagged',
  TODAY: 'Today',
  YESTERDAY: 'Yesterday',
  WEEK: 'Past week',
  MONTH: 'Past month',
  YEAR: 'Past year',
  OLDER: 'Older',
} as const;

export type SearchType = keyof typeof kLabels;
export type ActiveSearch = SearchType | readonly Tag[];

@persistableClass('SearchDescriptor')
export class SearchDescriptor extends Persistable {
  /** Absent in a search for tags. */
  @varnSerializable() @observable accessor searchType: SearchType | undefined;
  @varnSerializable(list(object(TagSchema))) @observableRef accessor tags: readonly Tag[] = [];

  constructor(search?: ActiveSearch) {
    super();
    if (typeof search === 'string') this.searchType = search;
    else if (search) this.tags = search;
  }

  get activeSearch(): ActiveSearch {
    return this.searchType || this.tags;
  }
  get isTagsSearch(): boolean {
    return this.tags.length > 0;
  }
}

export const getSearchLabel = (search: ActiveSearch | string): string =>
  typeof search === 'string' && Object.hasOwn(kLabels, search) ? kLabels[search as SearchType] : 'Saved search';

/** Whoever observes it hears of midnight. */
const startOfToday = computed(() => +realTime().startOf('day'));

/** Whether a day, given by its start in local time, belongs to a search for a period. The periods overlap. */
export function isInRange(date: Date | DateTime, searchRange: ActiveSearch): boolean {
  const day = DateTime.isDateTime(date) ? date : DateTime.fromJSDate(date);
  const today = startOfToday.get();
  // Where the clocks change at midnight, some days begin an hour later.
  const after = (duration: DurationLike) => +day.plus(duration).startOf('day');
  switch (searchRange) {
    case 'TODAY':
      return +day === today;
    case 'YESTERDAY':
      return after({ days: 1 }) === today;
    case 'WEEK':
      return after({ days: 7 }) > today;
    case 'MONTH':
      return after({ months: 1 }) > today;
    case 'YEAR':
      return after({ years: 1 }) > today;
    case 'OLDER':
      return after({ years: 1 }) < today;
    default:
      return false;
  }
}
