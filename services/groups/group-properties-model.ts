import { Persistable, persistableClass } from 'libs/persistence';
import { requireExists } from 'libs/utility/assert';
import type { Group } from 'libs/varn-groups/group';
import type { Groups } from 'libs/varn-groups/groups';
import type { ProjectRecordings } from 'libs/varn-project/recording-interfaces';
import { kGroupPropertiesId } from 'libs/varn-state/ui-store';
import { getUIStore } from 'libs/varn-state/ui-store-access';
import { action, computed, observableRef } from 'mobx';
import { ActiveGroupModel, makeRecordingsListOptions } from './active-group-model';

interface Options {
  activeGroup(groups: Groups): Group | undefined;
}

/** A group is active only while its properties are shown. */
const kDefaultOptions: Options = {
  activeGroup({ activeGroupId, savedGroups }) {
    if (getUIStore()?.idOfActiveProperties !== kGroupPropertiesId || activeGroupId === undefined) return undefined;
    return savedGroups.find(({ id }) => id === activeGroupId);
  },
};

/** What the properties view of groups shows. Everything in it is made again when a project opens. */
@persistableClass('GroupPropertiesModel')
export class GroupPropertiesModel extends Persistable {
  readonly options: Options;
  @observableRef private accessor ofProject: { groups: Groups; recordings: ProjectRecordings } | undefined;

  constructor(options: Partial<Options> = {}) {
    super();
    this.options = { ...kDefaultOptions, ...options };
  }

  @action init(groups: Groups, recordings: ProjectRecordings): void {
    this.ofProject = { groups, recordings };
  }

  get groups(): Groups {
    return requireExists(this.ofProject, 'Unable to get groups').groups;
  }
  get recordings(): ProjectRecordings {
    return requireExists(this.ofProject, 'Unable to get recordings').recordings;
  }

  /** The same as long as the group is the same. */
  @computed get maybeActiveGroup(): ActiveGroupModel | undefined {
    const { groups, activeGroup } = this;
    return activeGroup && new ActiveGroupModel(activeGroup, makeRecordingsListOptions(this.recordings, groups));
  }

  @computed private get activeGroup(): Group | undefined {
    return this.options.activeGroup(this.groups);
  }

  onDidShow(): void {}
  dispose(): void {}
}
