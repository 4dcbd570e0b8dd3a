/*
 * Turns the active search and the typed tags into the rows of the recordings list. A search by
 * type first yields subject sets from the ordered holders, which are then narrowed by the typed
 * tags and matched to open recordings; what has no open recording drops out. A saved tag search
 * takes another path and goes through the subjects of the open recordings directly. The active
 * search is kept either by the project's searches or by the list itself, as fixed at construction,
 * and both are read and set through the same two members. The counts beside the searches are
 * worked out separately, from the open datasets.
 */
import type { SubjectDescriptor } from 'libs/chart-dataset/subject-descriptor';
import { SubjectSet } from 'libs/chart-dataset/subject-set';
import type { Tag } from 'libs/chart-dataset/tags';
import { compareNames } from 'libs/utility/compare-names';
import type { Groups } from 'libs/varn-groups/groups';
import { kScheduledRecordingsModelId } from 'libs/varn-project/known-models';
import { getProject } from 'libs/varn-project/project-access';
import { queryFullProject } from 'libs/varn-project/project-interfaces';
import type { SearchesModel } from 'libs/varn-project/searches-model';
import type { Recording } from 'libs/varn-recordings/recording';
import { type ActiveSearch, isInRange, SearchDescriptor } from 'libs/varn-searches/search-descriptor';
import { DateTime } from 'luxon';
import { action, computed, observableRef } from 'mobx';
import type { ChartViewAccess, ListedHolder, ListedRecordings, RecordingsListOptions } from './recordings-list-options';
import { RecordingsSearchModel } from './recordings-search-model';
import { intersectSubjectSetsWithTags, intersectSubjectSetWithTags, subjectContainedInSearch } from './tag-search';

/** A recording, or one subject of it. */
export interface RecordingListItem {
  readonly recording: Recording;
  /**
   * A function, so that the name is read when a row asks for it and not when the items are built.
   */
  readonly nameAccess: () => string;
  /** To be shown with it. */
  readonly tags: readonly Tag[];
  /**
   * Without a subject it means the whole recording. Tags may have narrowed it to some channels: a
   * search for the channel EMG gives a set whose channels are EMG alone.
   */
  readonly subjectSet: SubjectSet;
  /** The chart shows it. */
  readonly isActive: boolean;
}

/**
 * The recordings and subjects that the active search finds. Recordings that are not open are counted by the project and
 * never listed. Everything follows from the project as it is now.
 */
export class RecordingsListModel {
  /**
   * It is handed this model while the model is still being built. Fields declared further down,
   * such as ownActiveSearch, have no value until its constructor has returned.
   */
  readonly search = new RecordingsSearchModel(this);
  /**
   * Used only when persistState is false. It is observed by reference, so a change must replace
   * the descriptor, as setActiveSearch does.
   */
  @observableRef private accessor ownActiveSearch = new SearchDescriptor('ALL SESSIONS');

  constructor(
    readonly options: RecordingsListOptions,
    readonly searches: SearchesModel,
    readonly groups: Groups,
    readonly recordings: ListedRecordings,
    readonly chartViews: ChartViewAccess | undefined,
    /** The search is the project's and is saved with it. Otherwise it is this list's own. */
    readonly persistState: boolean,
  ) {}

  get activeSearch(): SearchDescriptor {
    return this.persistState ? this.searches.activeSearch : this.ownActiveSearch;
  }
  @action setActiveSearch(search: ActiveSearch): void {
    if (this.persistState) this.searches.uaSetActiveSearch(search);
    else this.ownActiveSearch = new SearchDescriptor(search);
  }

  /** The chart shows it, alone or with the rest of its recording. */
  private isShown({ recordingId, subject }: SubjectSet): boolean {
    // Without a chart, or with a chart that shows no recording, the id is undefined and no row
    // counts as shown.
    const { recording, subjectSetRef } = this.chartViews?.chartView ?? {};
    const shown = subjectSetRef?.subject;
    // A missing subject on either side matches. If the chart shows Ines of Day 1, the row of Day 1
    // and its row for Ines are active and the one for Jonas is not; if it shows all of Day 1, all
    // three are.
    return recording?.id === recordingId && (!subject || !shown || subject.equals(shown));
  }

  /** By name, after the one that a running schedule makes its recordings from. */
  @computed get orderedRecordings(): readonly ListedHolder[] {
    const sourceId = getScheduleSourceId();
    // Gives 0 for the schedule's source and 1 for the others. With bee as the source, Ant against
    // bee is 1 - 0, so bee comes first. Between two others the difference is 0 and the name
    // decides, as it does throughout when no schedule runs.
    const isLater = ({ recordingId }: ListedHolder) => Number(recordingId !== sourceId);
    return this.recordings.recordingHolders.toSorted((a, b) => isLater(a) - isLater(b) || compareNames(a.name, b.name));
  }

  // What the searches find

  getAllRecordings(): SubjectSet[] {
    return this.orderedRecordings.map(makeRecordingSet);
  }
  getAllSubjects(): SubjectSet[] {
    // A recording without subjects adds no entry here, though getAllRecordings still has it.
    return this.orderedRecordings.flatMap(({ recordingId, subjects }) =>
      subjects.map(subject => new SubjectSet({ recordingId, subject })),
    );
  }
  getUntaggedRecordings(): SubjectSet[] {
    return this.orderedRecordings.filter(({ tags }) => tags.length === 0).map(makeRecordingSet);
  }
  getHistory(search: ActiveSearch): SubjectSet[] {
    return this.orderedRecordings
      .filter(({ dateOfCreationOrLastRecording: date }) => isInRange(dayOf(date), search))
      .map(makeRecordingSet);
  }

  /** Subjects, in the order of the project's recordings. */
  getSubjectsMatchingTags(tags: readonly Tag[]): RecordingListItem[] {
    return this.recordings.allRecordings.flatMap(recording =>
      recording.dataset.subjects.items.flatMap(subject => {
        const whole = new SubjectSet({ recordingId: recording.id, subject });
        // Gives a set narrowed to what the tags match, or nothing, in which case the empty array
        // makes flatMap skip the subject.
        const subjectSet = intersectSubjectSetWithTags(recording.dataset, whole, this.groups, tags);
        return subjectSet ? this.makeItem(recording, subjectSet, () => recording.name) : [];
      }),
    );
  }
  getSearchRecordingItems(): RecordingListItem[] {
    return this.getSubjectsMatchingTags(this.search.searchTags);
  }

  filterBySearch(subjectSets: readonly SubjectSet[]): SubjectSet[] {
    const datasets = this.recordings.allRecordings.map(({ dataset }) => dataset);
    return intersectSubjectSetsWithTags(datasets, subjectSets, this.groups, this.search.searchTags);
  }

  /** Nothing when the search is no longer saved. */
  getFilteredRecordingItems(): RecordingListItem[] {
    const { tags } = this.activeSearch;
    // Asked at each read, because the removed search stays the active one. GroupsContainer makes
    // the same check to explain the empty list.
    return this.searches.isSaved(tags) ? this.getSubjectsMatchingTags(tags) : [];
  }

  @computed get items(): readonly RecordingListItem[] {
    if (this.activeSearch.isTagsSearch) return this.getFilteredRecordingItems();
    return this.filterBySearch(this.getSubjectSets()).flatMap(subjectSet => {
      // The holders include recordings that are not open. For those there is no Recording to show,
      // so they end here.
      const recording = this.recordings.get(subjectSet.recordingId);
      return recording ? this.makeItem(recording, subjectSet, () => recording.dataset.metadata.name) : [];
    });
  }

  /** Recordings of a period; subjects of everything else. */
  numberOfItemsInSearch(search: ActiveSearch): number {
    const tags = typeof search === 'string' ? this.search.searchTags : search;
    // A period counts recordings and leaves the loop early below, so that subjects are not added
    // on top. Saved tags count subjects: if one of two recordings with one subject each has the
    // tag, the result is 1.
    const countsSubjects = typeof search !== 'string' || search === 'ALL SUBJECTS';
    let count = 0;
    for (const { dataset } of this.recordings.allRecordings) {
      if (isInRange(dayOf(dataset.getDateOfCreationOrLastRecording()), search)) count++;
      if (!countsSubjects) continue;
      const isFound = (subject: SubjectDescriptor) => subjectContainedInSearch(dataset, this.groups, subject, tags);
      count += dataset.subjects.items.filter(isFound).length;
    }
    return count;
  }

  private getSubjectSets(): SubjectSet[] {
    const { searchType } = this.activeSearch;
    switch (searchType) {
      case 'ALL SUBJECTS':
        return this.getAllSubjects();
      case 'UNTAGGED':
        return this.getUntaggedRecordings();
      case 'TODAY':
      case 'YESTERDAY':
      case 'WEEK':
      case 'MONTH':
      case 'YEAR':
      case 'OLDER':
        return this.getHistory(searchType);
      // ALL SESSIONS arrives here. Tag searches do not, since items handles them first. A new
      // search type without a case of its own would list all recordings.
      default:
        return this.getAllRecordings();
    }
  }

  private makeItem(recording: Recording, subjectSet: SubjectSet, nameAccess: () => string): RecordingListItem {
    return {
      recording,
      nameAccess,
      tags: recording.dataset.metadata.getTags(subjectSet.subject, false),
      subjectSet,
      isActive: this.isShown(subjectSet),
    };
  }
}

const makeRecordingSet = ({ recordingId }: ListedHolder): SubjectSet => new SubjectSet({ recordingId });

/**
 * Drops the time of day in Luxon's default zone, so that periods are compared in whole days: 00:10
 * and 23:50 of one date become the same moment.
 */
const dayOf = (date: Date): DateTime => DateTime.fromJSDate(date).startOf('day');

/** The recording whose settings a running schedule uses. */
export function getScheduleSourceId(): string | undefined {
  const schedule = queryFullProject(getProject())?.getProjectModelById(kScheduledRecordingsModelId);
  // Undefined without a full project, without a schedule or with the schedule switched off. The
  // order by name then has no exception.
  return schedule?.sampler.state.enabled ? schedule.state.sourceRecordingId : undefined;
}
