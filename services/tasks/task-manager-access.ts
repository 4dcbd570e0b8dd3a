export { getTaskManager } from 'libs/varn-tasks/varn-task-manager';
export { kTaskManagerPopupId } from 'libs/varn-tasks/varn-task-manager-interfaces';
