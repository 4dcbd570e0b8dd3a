/** Names the service and its model in stored projects: never change it. */
export const kGroupsService = 'Groups';
export const kGroupsPanelId = 'groups-panel';
/** Also how the menu finds the tab. */
export const kGroupsPanelTitle = 'Groups';
