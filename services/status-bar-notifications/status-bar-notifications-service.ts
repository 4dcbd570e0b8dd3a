/*
 * Registers, on being loaded, a service that adds two tools to the left of the status bar. Each
 * modelProvider picks what its component gets as the model: the access to the services for the
 * notifications, the project itself for the messages of other recordings.
 */
import { defineService, ServiceBase } from 'libs/service-api';
import type { StatusBarTool } from 'libs/service-api/service-api-interfaces';
import { MessagesOfOtherRecordings } from './messages-of-other-recordings';
import { ServicesStatusBarNotifications } from './status-bar-notifications';

const kName = 'Statusbar Notifications';

export class ServiceImpl extends ServiceBase {
  readonly statusBarTools: StatusBarTool[] = [
    {
      id: kName,
      component: ServicesStatusBarNotifications,
      location: 'left',
      modelProvider: project => project.servicesAccess,
    },
    {
      id: 'Messages of other recordings',
      component: MessagesOfOtherRecordings,
      location: 'left',
      modelProvider: project => project,
    },
  ];
}

defineService(new ServiceImpl(kName));
