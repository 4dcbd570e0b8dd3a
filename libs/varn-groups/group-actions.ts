/** Undoable changes of subject groups. */
import { SubjectDescriptor, SubjectDescriptorSchema } from 'libs/chart-dataset/subject-descriptor';
import { serializable } from 'libs/serialiser/serializable';
import {
  ActionType,
  ProjectUserAction,
  ProjectUserActionV2,
  persistableUserAction,
  userActionClass,
} from 'libs/undohistory';
import { requireExists } from 'libs/utility/assert';
import { getUIStore } from 'libs/varn-state/ui-store-access';
import { z } from 'zod';
import type { Group } from './group';
import type { Groups } from './groups';

interface ProjectWithGroups {
  readonly groups: Groups;
}

const getGroup = ({ groups }: ProjectWithGroups, groupId: string): Group => requireExists(groups.get(groupId));

function showGroup({ groups }: ProjectWithGroups, groupId: string): void {
  groups.setActiveGroup({ id: groupId });
  getUIStore()?.showGroupPropertiesInSidebar?.();
}

@persistableUserAction('SetGroupCommentsAction')
export class SetGroupCommentsAction extends ProjectUserAction<
  ProjectWithGroups,
  { groupId: string; comments: string }
> {
  @serializable accessor groupId = '';
  @serializable accessor originalComments = '';
  @serializable accessor comments = '';

  override storeInputs(inputs: { groupId: string; comments: string }): void {
    super.storeInputs(inputs);
    this.originalComments = getGroup(this.getProject(), this.groupId).comments;
  }
  getActionType() {
    return ActionType.Group;
  }
  getDescriptions() {
    return { short: 'Set group comments', long: this.comments };
  }
  do(): void {
    getGroup(this.getProject(), this.groupId).setComments(this.comments);
  }
  undo(): void {
    getGroup(this.getProject(), this.groupId).setComments(this.originalComments);
  }
  override get collapseRepeatedActions() {
    return {
      actionCanBeCollapsed: (newer: SetGroupCommentsAction) => newer.groupId === this.groupId,
      updateToLatestState: (newer: SetGroupCommentsAction) => {
        this.comments = newer.comments;
      },
    };
  }
}

@persistableUserAction('SetGroupNameAction')
export class SetGroupNameAction extends ProjectUserAction<ProjectWithGroups, { groupId: string; name: string }> {
  @serializable accessor groupId = '';
  @serializable accessor originalName = '';
  @serializable accessor name = '';

  override storeInputs(inputs: { groupId: string; name: string }): void {
    super.storeInputs(inputs);
    this.originalName = getGroup(this.getProject(), this.groupId).name;
  }
  getActionType() {
    return ActionType.Group;
  }
  getDescriptions() {
    return { short: 'Set group name', long: this.name };
  }
  do(): void {
    this.getProject().groups.setGroupName(this.groupId, this.name);
  }
  undo(): void {
    this.getProject().groups.setGroupName(this.groupId, this.originalName);
  }
  override get collapseRepeatedActions() {
    return {
      actionCanBeCollapsed: (newer: SetGroupNameAction) => newer.groupId === this.groupId,
      updateToLatestState: (newer: SetGroupNameAction) => {
        this.name = newer.name;
      },
    };
  }
}

interface MemberInputs {
  groupId: string;
  subject: SubjectDescriptor;
}

const MemberSchema = z.object({ subject: SubjectDescriptorSchema, groupId: z.string() });

abstract class GroupMemberAction extends ProjectUserActionV2<ProjectWithGroups, MemberInputs> {
  static schema = MemberSchema;
  subject = new SubjectDescriptor().write() as z.infer<typeof SubjectDescriptorSchema>;
  groupId = '';

  override storeInputs({ groupId, subject }: MemberInputs): void {
    this.groupId = groupId;
    this.subject = subject.write();
  }
  getActionType() {
    return ActionType.Group;
  }
  get member(): SubjectDescriptor {
    return SubjectDescriptor.read(this.subject);
  }
  get group(): Group {
    return getGroup(this.getProject(), this.groupId);
  }
}

@userActionClass('26d0b05b-c8a3-4fb7-9c94-8ff5531f76eb', 'Add subject to group')
export class AddSubjectToGroupAction extends GroupMemberAction {
  getDescriptions() {
    return { short: 'Add subject to group', long: this.member.displayName };
  }
  do(): void {
    this.group.addSubject(this.member);
  }
  /** One that was a member before stays one. */
  undo(): void {
    const { group, member } = this;
    const added = group.subjects.findLast(subject => subject.equals(member));
    group.subjects = group.subjects.filter(subject => subject !== added);
  }
}

@userActionClass('ccc5eef2-3cbd-45a4-b455-bc3b2efb0e65', 'Remove subject from group')
export class RemoveSubjectFromGroupAction extends GroupMemberAction {
  getDescriptions() {
    return { short: 'Remove subject from group', long: this.member.displayName };
  }
  do(): void {
    this.group.removeSubject(this.member);
  }
  undo(): void {
    this.group.addSubject(this.member);
  }
}

@userActionClass('fca361ff-d16a-4e5c-84fa-19a07fdb5683', 'Remove all subjects from group')
export class RemoveAllSubjectsFromGroupAction extends ProjectUserActionV2<ProjectWithGroups, { groupId: string }> {
  static schema = z.object({ originalSubjects: z.array(SubjectDescriptorSchema), groupId: z.string() });
  originalSubjects: z.infer<typeof SubjectDescriptorSchema>[] = [];
  groupId = '';

  override storeInputs(inputs: { groupId: string }): void {
    super.storeInputs(inputs);
    this.originalSubjects = this.group.subjects.map(subject => subject.write());
  }
  getActionType() {
    return ActionType.Group;
  }
  getDescriptions() {
    return { short: 'Remove all subjects from group', long: this.group.name };
  }
  do(): void {
    this.group.removeAllSubjects();
  }
  undo(): void {
    this.group.setSubjects(this.originalSubjects.map(subject => SubjectDescriptor.read(subject)));
  }
  private get group(): Group {
    return getGroup(this.getProject(), this.groupId);
  }
}

interface CreateInputs {
  groupId: string;
  name: string;
  showProperties: boolean;
}

@persistableUserAction('CreateGroupAction')
export class CreateGroupAction extends ProjectUserAction<ProjectWithGroups, CreateInputs> {
  @serializable accessor groupId = '';
  @serializable accessor name = '';
  @serializable accessor showProperties = true;
  @serializable accessor originalActivePropertiesId: string | undefined;

  override storeInputs(inputs: CreateInputs): void {
    super.storeInputs(inputs);
    this.originalActivePropertiesId = getUIStore()?.idOfActiveProperties;
  }
  getActionType() {
    return ActionType.Group;
  }
  getDescriptions() {
    return { short: 'Create new group', long: this.name };
  }
  do(): void {
    const { groups } = this.getProject();
    groups.addGroup(groups.createGroup(this.groupId, this.name));
    if (this.showProperties) showGroup(this.getProject(), this.groupId);
  }
  undo(): void {
    this.getProject().groups.deleteGroup(this.groupId);
    if (this.showProperties) getUIStore()?.persistentStore?.activeProperties.set(this.originalActivePropertiesId);
  }
}

@userActionClass('ffdb51e6-277e-4b44-88f2-5f50040408f8', 'Delete group')
export class DeleteGroupAction extends ProjectUserActionV2<ProjectWithGroups, { groupId: string }> {
  static schema = z.object({ deletedGroup: z.looseObject({ id: z.string(), name: z.string() }) });
  deletedGroup: { id: string; name: string } = { id: '', name: '' };

  override storeInputs({ groupId }: { groupId: string }): void {
    this.deletedGroup = getGroup(this.getProject(), groupId).write();
  }
  getActionType() {
    return ActionType.Group;
  }
  getDescriptions() {
    return { short: 'Delete group', long: this.deletedGroup.name };
  }
  do(): void {
    this.getProject().groups.deleteGroup(this.deletedGroup.id);
    getUIStore()?.showActiveChartViewPropertiesInSidebar?.();
  }
  undo(): void {
    this.getProject().groups.addStoredGroup(this.deletedGroup);
    showGroup(this.getProject(), this.deletedGroup.id);
  }
}
