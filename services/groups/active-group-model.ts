import type { SubjectDescriptor } from 'libs/chart-dataset/subject-descriptor';
import type { Group } from 'libs/varn-groups/group';
import type { Groups } from 'libs/varn-groups/groups';
import type { ProjectRecordings } from 'libs/varn-project/recording-interfaces';
import { action, observable } from 'mobx';

/** How the editor of a group reaches the project. */
export interface ActiveGroupOptions {
  /** Of all recordings. */
  readonly allSubjects: readonly SubjectDescriptor[];
  handleGroupNameChanged?(group: Group, newName: string): void;
  handleGroupDeleted?(group: Group): void;
}

export const makeRecordingsListOptions = (recordings: ProjectRecordings, groups: Groups): ActiveGroupOptions => ({
  get allSubjects() {
    return recordings.allSubjects;
  },
  handleGroupNameChanged: (group, newName) => void groups.uaSetGroupName(group.id, newName),
  handleGroupDeleted: group => void groups.uaDeleteGroup(group.id),
});

/** What the editor of one group shows. */
export class ActiveGroupModel {
  @observable accessor showMemberPicker = false;

  constructor(
    readonly group: Group,
    readonly options: ActiveGroupOptions,
  ) {}

  get allSubjects(): readonly SubjectDescriptor[] {
    return this.options.allSubjects;
  }
  /** Those that are no members yet, by name. */
  get candidateSubjects(): SubjectDescriptor[] {
    return this.allSubjects
      .filter(subject => this.group.isCandidateSubjectForGroup(subject))
      .toSorted((a, b) => a.name.localeCompare(b.name));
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
    this.options.handleGroupNameChanged?.(this.group, name);
  }
  handleGroupDeleted(): void {
    this.options.handleGroupDeleted?.(this.group);
  }
}
