import type { IdOf } from 'libs/utility/id-of';
import type { GroupsProjectModel } from './groups-project-model';

/** Names the service and its model in stored projects: never change it. */
export const kGroupsService = 'Groups' as IdOf<GroupsProjectModel>;
export const kGroupsPanelId = 'groups-panel';
/** Also how the menu finds the tab. */
export const kGroupsPanelTitle = 'Groups';
