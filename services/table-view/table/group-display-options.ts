/*
 * Keeps two persisted maps keyed by group name, in which only `true` marks a group as collapsed or
 * disabled. The plain setters change these maps, while the `ua` methods leave them alone and
 * return an action object to their decorators. After loading, `onDeserializeComplete` has to run
 * so that both fields hold observable maps again. Listing the groups or disabling them all also
 * needs the table, given to the constructor or to `setDependencies`.
 */
import { map, Persistable, persistableClass, varnSerializable } from 'libs/persistence/index';
import { untrackedUserAction, userAction } from 'libs/undohistory/index';
import { getProjectOrThrow } from 'libs/varn-project/project-access';
import type { FullProject } from 'libs/varn-project/project-interfaces';
import { action, isObservableMap, observable, observableRef } from 'mobx';
import type { EnabledGroupDescriptor, TableGroup } from './table-definitions';
import {
  SetAllTableGroupsEnabledAction,
  SetTableGroupEnabledAction,
  SetTableGroupExpandedAction,
} from './table-display-actions';

type Marks = Map<string, boolean>;

interface TableWithGroups {
  readonly nonEmptyGroups: readonly TableGroup[];
}

/** Which groups are collapsed, and which are not shown. A group that went and comes back under its name is as it was. */
@persistableClass('TableGroupDisplayOptions')
export class GroupDisplayOptions extends Persistable {
  @varnSerializable(map()) @observableRef accessor collapsed: Marks = observable.map<string, boolean>();
  @varnSerializable(map()) @observableRef accessor disabled: Marks = observable.map<string, boolean>();
  project: FullProject | undefined;

  constructor(public dataAccess?: TableWithGroups) {
    super();
  }
  @action onCreate(): void {
    this.collapsed = observable.map<string, boolean>();
    this.disabled = observable.map<string, boolean>();
  }
  @action override onDeserializeComplete(): void {
    // Map and record alike are copied entry by entry into a new observable map, so fields that
    // reading left untouched keep their marks.
    this.collapsed = toObservable(this.collapsed);
    this.disabled = toObservable(this.disabled);
  }
  setDependencies(project: FullProject, dataAccess: TableWithGroups): void {
    this.project = project;
    this.dataAccess = dataAccess;
  }
  private get access(): TableWithGroups {
    if (this.dataAccess) return this.dataAccess;
    throw new Error('no data access available');
  }
  private get openProject(): FullProject {
    return this.project ?? getProjectOrThrow();
  }

  isGroupExpanded(groupName: string): boolean {
    // A name without an entry gives `undefined`, so groups never seen before start out expanded.
    return this.collapsed.get(groupName) !== true;
  }
  @action setGroupExpanded(groupName: string, isExpanded: boolean): void {
    // The map holds the opposite of the argument: expanding 'Control' stores `false` and does not
    // remove the entry.
    this.collapsed.set(groupName, !isExpanded);
  }
  @untrackedUserAction uaSetGroupExpanded(groupName: string, isExpanded: boolean) {
    return new SetTableGroupExpandedAction(this, groupName, isExpanded);
  }

  isGroupEnabled(groupName: string): boolean {
    return this.disabled.get(groupName) !== true;
  }
  @action setGroupEnabled(groupName: string, isEnabled: boolean): void {
    this.disabled.set(groupName, !isEnabled);
  }
  @userAction uaSetGroupEnabled(groupName: string, enabled: boolean) {
    return new SetTableGroupEnabledAction({ project: this.openProject, inputs: { groupName, enabled } });
  }

  @action setAllGroupsEnabled(isEnabled: boolean): void {
    // Enabling swaps in an empty map, which also forgets marks of groups that are empty now.
    // Disabling marks only the groups that have content at this moment, and throws without a
    // table.
    if (isEnabled) this.disabled = observable.map<string, boolean>();
    else for (const { name } of this.access.nonEmptyGroups) this.disabled.set(name, true);
  }
  get enabledGroups(): EnabledGroupDescriptor[] {
    return this.access.nonEmptyGroups.map(({ name }) => ({ groupName: name, enabled: this.isGroupEnabled(name) }));
  }
  @userAction uaSetAllGroupsEnabled(enabled: boolean) {
    return new SetAllTableGroupsEnabledAction({ project: this.openProject, inputs: { enabled } });
  }
}

/** What was read is a plain record when the object had no map at the time. */
const toObservable = (marks: Marks | Record<string, boolean>): Marks =>
  observable.map<string, boolean>(marks instanceof Map || isObservableMap(marks) ? [...marks] : Object.entries(marks));
