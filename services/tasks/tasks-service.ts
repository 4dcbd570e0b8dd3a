/** Makes long work visible: in the status bar, and when there is much of it, in a list that opens from there. */
import { defineService, ServiceBase } from 'libs/service-api';
import type { StatusBarTool } from 'libs/service-api/service-api-interfaces';
import { TaskOverview } from 'libs/varn-tasks/components/status-bar-task-overview';
import { StatusBarTaskPopup } from './status-bar-task-popup';
import { getTaskManager, kTaskManagerPopupId } from './task-manager-access';

export class ServiceImpl extends ServiceBase {
  readonly statusBarTools: StatusBarTool[] = [
    { id: 'TaskManagerStatusBar', component: TaskOverview, location: 'left', modelProvider: getTaskManager },
  ];
  readonly propertiesPanels = [{ id: kTaskManagerPopupId, title: 'Tasks', component: StatusBarTaskPopup }];
}

defineService(new ServiceImpl('Tasks'));
