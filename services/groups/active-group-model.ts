import type { SubjectDescriptor } from 'libs/chart-dataset/subject-descriptor';
import {
  type ChartViewAccess,
  type ListedRecordings,
  makeRecordingsListOptions,
  type RecordingsListOptions,
} from 'libs/recordings-navigation/recordings-list-options';
import { compareNames } from 'libs/utility/compare-names';
import type { Group } from 'libs/varn-groups/group';
import type { Groups } from 'libs/varn-groups/groups';
import { action, observable } from 'mobx';

/** How the editor of a group reaches the project. Choosing a subject anywhere puts it into the group. */
export interface ActiveGroupOptions extends RecordingsListOptions {
  handleGroupDeleted(group: Group): void;
}

export const makeActiveGroupOptions = (
  group: Group,
  recordings: ListedRecordings,
  groups: Groups,
  chartViews: ChartViewAccess,
): ActiveGroupOptions => ({
  ...makeRecordingsListOptions(
    ({ subject }) => subject && group.isCandidateSubjectForGroup(subject) && void group.uaAddSubjectToGroup(subject),
    recordings,
    groups,
    chartViews,
    undefined, // the sidebar goes on showing the group
  ),
  handleGroupDeleted: ({ id }) => void groups.uaDeleteGroup(id),
});

/** What the editor of one group shows. */
export class ActiveGroupModel {
  @observable accessor showMemberPicker = false;

  constructor(
    readonly group: Group,
    readonly options: ActiveGroupOptions,
  ) {}

  get allSubjects(): readonly SubjectDescriptor[] {
    return this.options.allSubjects();
  }
  /** Those that are no members yet, by name. */
  get candidateSubjects(): SubjectDescriptor[] {
    return this.allSubjects
      .filter(subject => this.group.isCandidateSubjectForGroup(subject))
      .toSorted((a, b) => compareNames(a.name, b.name));
  }
  get hasCandidateSubjects(): boolean {
    return this.group.hasCandidateSubjects(this.allSubjects);
  }

  @action setShowMemberPicker(isShown: boolean): void {
    this.showMemberPicker = isShown;
  }
  addSubjectToGroup(subject: SubjectDescriptor): void {
    void this.group.uaAddSubjectToGroup(subject);
  }
  handleGroupNameChanged(name: string): void {
    this.options.handleGroupNameChanged(this.group, name);
  }
  handleGroupDeleted(): void {
    this.options.handleGroupDeleted(this.group);
  }
}
