/*
 * Offers a list of recordings from which one is given to a chart. The constructor builds the
 * list's options around the `switchTo` callback and hands them to the general list model, while
 * the owner reports the current choice through `setActiveSubjectSet`.
 */
import type { SubjectSet } from 'libs/chart-dataset/subject-set';
import { RecordingsListModel } from 'libs/recordings-navigation/recordings-list-model';
import {
  type ChartViewAccess,
  type ListedRecordings,
  makeRecordingsListOptions,
} from 'libs/recordings-navigation/recordings-list-options';
import type { Groups } from 'libs/varn-groups/groups';
import type { SearchesModel } from 'libs/varn-project/searches-model';
import { getUIStore } from 'libs/varn-state/ui-store-access';
import { action, observableRef } from 'mobx';

/** The list from which a chart is given another recording. Its search is its own and is not stored. */
export class RecordingsPickerModel extends RecordingsListModel {
  /**
   * Observed by reference: observers notice another subject set, not a change within the same one.
   * It is undefined until it is set.
   */
  @observableRef accessor activeSubjectSet: SubjectSet | undefined;

  constructor(
    switchTo: (subjectSet: SubjectSet) => void,
    searches: SearchesModel,
    groups: Groups,
    recordings: ListedRecordings,
    chartViews: ChartViewAccess | undefined,
  ) {
    const options = makeRecordingsListOptions(switchTo, recordings, groups, chartViews, getUIStore());
    super(options, searches, groups, recordings, chartViews, false);
  }

  @action setActiveSubjectSet(subjectSet: SubjectSet | undefined): void {
    this.activeSubjectSet = subjectSet;
  }
}
