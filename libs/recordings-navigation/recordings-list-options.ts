/** The ways from the list of recordings to the project around it. */
import type { SubjectDescriptor } from 'libs/chart-dataset/subject-descriptor';
import type { SubjectSet } from 'libs/chart-dataset/subject-set';
import type { Tag } from 'libs/chart-dataset/tags';
import type { Group } from 'libs/varn-groups/group';
import type { Groups } from 'libs/varn-groups/groups';
import { kChartViewId } from 'libs/varn-project/known-models';
import type { FullProject } from 'libs/varn-project/project-interfaces';
import type { Recording } from 'libs/varn-recordings/recording';
import type { AnyUIStore } from 'libs/varn-state/ui-store-access';

/** A recording of the project, open or not. */
export interface ListedHolder {
  readonly recordingId: string;
  readonly name: string;
  readonly tags: readonly Tag[];
  readonly subjects: readonly SubjectDescriptor[];
  readonly dateOfCreationOrLastRecording: Date;
}

/** What the list reads of the project's recordings. */
export interface ListedRecordings {
  readonly recordingHolders: readonly ListedHolder[];
  /** The open ones. */
  readonly allRecordings: readonly Recording[];
  readonly allSubjectSets: readonly SubjectSet[];
  readonly allSubjects: readonly SubjectDescriptor[];
  getAllTags(includeSubjectsAndChannels: boolean): readonly Tag[];
  get(recordingId: string): Recording | undefined;
}

export interface ChartViewAccess {
  /** The view that is shown. */
  readonly chartView?: { readonly recording?: { readonly id: string }; readonly subjectSetRef?: SubjectSet };
  /** The project has no chart to navigate. */
  readonly isMissing?: boolean;
  uaNavigateToSubjectSet(subjectSet: SubjectSet): unknown;
}

/** Looked up at each use: the chart may join the project later than who steers it. */
export function chartViewsOf(project: FullProject): ChartViewAccess {
  const find = () => project.getProjectModelById(kChartViewId);
  return {
    get chartView() {
      return find()?.chartView;
    },
    get isMissing() {
      return !find();
    },
    uaNavigateToSubjectSet: subjectSet => find()?.uaNavigateToSubjectSet?.(subjectSet),
  };
}

export interface RecordingsListOptions {
  tagsFromDatasets(): readonly Tag[];
  tagsFromSavedGroups(): readonly Tag[];
  handleGroupNameChanged(group: Pick<Group, 'id'>, newName: string): void;
  allSubjectSets(): readonly SubjectSet[];
  allSubjects(): readonly SubjectDescriptor[];
  onSelectSubjectSet(subjectSet: SubjectSet): void;
  /** Shows it in the chart; in a project without one, selects it. */
  onNavigateToSubjectSet(subjectSet: SubjectSet): void;
}

export const makeRecordingsListOptions = (
  onSelectSubjectSet: RecordingsListOptions['onSelectSubjectSet'],
  recordings: ListedRecordings,
  groups: Groups,
  chartViews: ChartViewAccess | undefined,
  uiStore: AnyUIStore | undefined,
): RecordingsListOptions => ({
  tagsFromDatasets: () => recordings.getAllTags(true),
  tagsFromSavedGroups: () => groups.getAsTags(),
  handleGroupNameChanged: (group, newName) => void groups.uaSetGroupName(group.id, newName),
  allSubjectSets: () => recordings.allSubjectSets,
  allSubjects: () => recordings.allSubjects,
  onSelectSubjectSet,
  onNavigateToSubjectSet(subjectSet) {
    if (chartViews?.isMissing) {
      onSelectSubjectSet(subjectSet);
      return;
    }
    chartViews?.uaNavigateToSubjectSet(subjectSet);
    uiStore?.showActiveChartViewPropertiesInSidebar?.();
  },
});
