import { generateUniqueName } from 'libs/chart-dataset/generate-unique-name';
import { makeTag, type Tag } from 'libs/chart-dataset/tags';
import { localise } from 'libs/localisation/localise';
import { userAction } from 'libs/undohistory';
import { announceName } from 'libs/undohistory/name-keepers';
import { requireExists } from 'libs/utility/assert';
import { generateUUID } from 'libs/utility/uuid';
import { getProjectOrThrow } from 'libs/varn-project/project-access';
import { action, observable, observableShallow } from 'mobx';
import { z } from 'zod';
import { Group, GroupSchema } from './group';
import { CreateGroupAction, DeleteGroupAction, SetGroupNameAction } from './group-actions';

/** What the table calls the subjects that are in no group: no group can have this name. */
export const kNoGroup = 'No group';
export const kNewGroupName = localise('groups.new-group-name', 'New group');

/** Stored number: never change it. */
const kGroupsVersion = 1;

export const GroupsSchema = z.object({
  savedGroups: z.array(GroupSchema),
  activeGroupId: z.string().optional(),
  version: z.number(),
});

export type StoredGroups = z.infer<typeof GroupsSchema>;

export interface CreateGroupOptions {
  groupId?: string;
  name?: string;
  showProperties?: boolean;
}

/** The subject groups of a project, each under a name of its own. */
export class Groups {
  @observableShallow accessor savedGroups: Group[] = [];
  /** The one whose properties are shown. It may be gone. */
  @observable accessor activeGroupId: string | undefined;

  static read({ savedGroups, activeGroupId }: StoredGroups): Groups {
    const groups = new Groups();
    groups.savedGroups = savedGroups.map(group => Group.read(group));
    groups.activeGroupId = activeGroupId;
    return groups;
  }

  write(): StoredGroups {
    const { savedGroups, activeGroupId } = this;
    return { savedGroups: savedGroups.map(group => group.write()), activeGroupId, version: kGroupsVersion };
  }

  get(groupId: string): Group | undefined {
    return this.savedGroups.find(({ id }) => id === groupId);
  }

  @action setActiveGroup({ id }: Pick<Group, 'id'>): void {
    this.activeGroupId = id;
  }

  /** The name, or a numbered form of it, that no other group has. Capitals count. */
  ensureGroupNameIsUnique(group: Group, name: string): string {
    const others = this.savedGroups.filter(other => other !== group);
    return generateUniqueName(name || kNewGroupName, [kNoGroup, ...others.map(other => other.name)]);
  }

  /** The group is not in the project yet. */
  createGroup(groupId: string, name: string): Group {
    const group = new Group(groupId, '');
    group.setName(this.ensureGroupNameIsUnique(group, name));
    return group;
  }

  /** A group whose name is taken stays out. */
  @action addGroup(group: Group): void {
    if (!this.savedGroups.some(({ name }) => name === group.name)) this.savedGroups.push(group);
  }

  addStoredGroup(record: unknown): void {
    this.addGroup(Group.read(GroupSchema.parse(record)));
  }

  @action setGroupName(groupId: string, name: string): void {
    const group = requireExists(this.get(groupId));
    const from = group.name;
    group.setName(this.ensureGroupNameIsUnique(group, name));
    announceName({ of: 'group', id: groupId, from, to: group.name });
  }

  @action deleteGroup(groupId: string): void {
    this.savedGroups = this.savedGroups.filter(({ id }) => id !== groupId);
  }

  getAsTags(): Tag[] {
    return this.savedGroups.map(({ name }) => makeTag(name, 'GROUP'));
  }

  @userAction uaSetGroupName(groupId: string, name: string) {
    return new SetGroupNameAction(getProjectOrThrow(), { groupId, name });
  }
  @userAction uaDeleteGroup(groupId: string) {
    return new DeleteGroupAction({ project: getProjectOrThrow(), inputs: { groupId } });
  }
  @userAction uaCreateGroup({ groupId = generateUUID(), name = '', showProperties = true }: CreateGroupOptions = {}) {
    return new CreateGroupAction(getProjectOrThrow(), { groupId, name, showProperties });
  }
}
