import { Persistable, persistableClass } from 'libs/persistence';
import type { ChartViewAccess, ListedRecordings } from 'libs/recordings-navigation/recordings-list-options';
import { requireExists } from 'libs/utility/assert';
import type { Group } from 'libs/varn-groups/group';
import type { Groups } from 'libs/varn-groups/groups';
import { kGroupPropertiesId } from 'libs/varn-state/ui-store';
import { getUIStore } from 'libs/varn-state/ui-store-access';
import { action, computed, observableRef } from 'mobx';
import { ActiveGroupModel, makeActiveGroupOptions } from './active-group-model';

interface OfProject {
  groups: Groups;
  recordings: ListedRecordings;
  chartViewAccess: ChartViewAccess;
}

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
  @observableRef private accessor ofProject: OfProject | undefined;

  constructor(options: Partial<Options> = {}) {
    super();
    this.options = { ...kDefaultOptions, ...options };
  }

  @action init(groups: Groups, recordings: ListedRecordings, chartViewAccess: ChartViewAccess): void {
    this.ofProject = { groups, recordings, chartViewAccess };
  }

  get groups(): Groups {
    return requireExists(this.ofProject, 'Unable to get groups').groups;
  }
  get recordings(): ListedRecordings {
    return requireExists(this.ofProject, 'Unable to get recordings').recordings;
  }
  get chartViewAccess(): ChartViewAccess {
    return requireExists(this.ofProject, 'Unable to get chartViewAccess').chartViewAccess;
  }

  /** The same as long as the group is the same. */
  @computed get maybeActiveGroup(): ActiveGroupModel | undefined {
    const { groups, activeGroup: group } = this;
    if (!group) return undefined;
    const options = makeActiveGroupOptions(group, this.recordings, groups, this.chartViewAccess);
    return new ActiveGroupModel(group, options);
  }

  @computed private get activeGroup(): Group | undefined {
    return this.options.activeGroup(this.groups);
  }

  onDidShow(): void {}
  dispose(): void {}
}
