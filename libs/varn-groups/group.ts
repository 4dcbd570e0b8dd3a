import {
  type StoredSubjectDescriptor,
  SubjectDescriptor,
  SubjectDescriptorSchema,
} from 'libs/chart-dataset/subject-descriptor';
import { userAction } from 'libs/undohistory';
import { normaliseName } from 'libs/utility/alike-names';
import { getProjectOrThrow } from 'libs/varn-project/project-access';
import { kGroupPropertiesId } from 'libs/varn-state/ui-store';
import { action, computed, observable, observableShallow } from 'mobx';
import { z } from 'zod';
import {
  AddSubjectToGroupAction,
  RemoveAllSubjectsFromGroupAction,
  RemoveSubjectFromGroupAction,
  SetGroupCommentsAction,
} from './group-actions';

export const kGroupPropertiesTitle = 'Group Properties';

/** Stored numbers: never change one. */
export enum GroupVersions {
  First = 1,
  HoistedState = 2,
  Latest = 2,
}

const fields = {
  name: z.string(),
  comments: z.string(),
  id: z.string(),
  subjects: z.array(SubjectDescriptorSchema),
};

export const GroupSchema = z.union([
  z.object({ state: z.object(fields), version: z.number() }),
  z.object({ ...fields, version: z.number() }),
]);

export type StoredGroup = z.infer<typeof GroupSchema>;

/** A named set of subjects. A subject is known by its name, in whichever recordings it occurs. */
export class Group {
  readonly propertiesId = kGroupPropertiesId;
  readonly propertiesTitle = kGroupPropertiesTitle;
  @observable accessor name: string;
  @observable accessor comments = '';
  @observableShallow accessor subjects: SubjectDescriptor[];

  constructor(
    readonly id: string,
    name: string,
    subjects: readonly SubjectDescriptor[] = [],
  ) {
    this.name = name;
    this.subjects = [...subjects];
  }

  static read(record: StoredGroup): Group {
    const { id, name, comments, subjects } = 'state' in record ? record.state : record;
    const group = new Group(
      id,
      name,
      subjects.map(subject => SubjectDescriptor.read(subject)),
    );
    group.comments = comments;
    return group;
  }

  write(): { name: string; comments: string; id: string; subjects: StoredSubjectDescriptor[]; version: number } {
    const { name, comments, id, subjects } = this;
    return { name, comments, id, subjects: subjects.map(subject => subject.write()), version: GroupVersions.Latest };
  }

  clone(): Group {
    return Group.read(this.write());
  }

  @action setName(name: string): void {
    this.name = name;
  }
  @action setComments(comments: string): void {
    this.comments = comments;
  }

  /** A subject may be there more than once. */
  @action addSubject(subject: SubjectDescriptor): void {
    this.subjects.push(subject);
  }
  /** However often it is there. */
  @action removeSubject(subject: SubjectDescriptor): void {
    this.subjects = this.subjects.filter(member => !member.equals(subject));
  }
  @action removeAllSubjects(): void {
    this.subjects = [];
  }
  /** Sorts the given list by name. */
  @action setSubjects(subjects: SubjectDescriptor[]): void {
    this.subjects = subjects.sort((a, b) => a.name.localeCompare(b.name));
  }

  /** The table asks for each of its subjects, column by column. */
  @computed private get names(): ReadonlySet<string> {
    return new Set(this.subjects.map(({ name }) => name));
  }
  hasSubject(subjectName: string): boolean {
    return this.names.has(normaliseName(subjectName));
  }
  isCandidateSubjectForGroup(subject: SubjectDescriptor): boolean {
    return subject.hasSubject && !this.subjects.some(member => member.equals(subject));
  }
  hasCandidateSubjects(subjects: readonly SubjectDescriptor[]): boolean {
    return subjects.some(subject => this.isCandidateSubjectForGroup(subject));
  }

  dispose(): void {}

  @userAction uaSetComments(comments: string) {
    return new SetGroupCommentsAction(getProjectOrThrow(), { groupId: this.id, comments });
  }
  @userAction uaAddSubjectToGroup(subject: SubjectDescriptor) {
    return new AddSubjectToGroupAction({ project: getProjectOrThrow(), inputs: { groupId: this.id, subject } });
  }
  @userAction uaRemoveSubjectFromGroup(subject: SubjectDescriptor) {
    return new RemoveSubjectFromGroupAction({ project: getProjectOrThrow(), inputs: { groupId: this.id, subject } });
  }
  @userAction uaRemoveAllSubjects() {
    return new RemoveAllSubjectsFromGroupAction({ project: getProjectOrThrow(), inputs: { groupId: this.id } });
  }
}
