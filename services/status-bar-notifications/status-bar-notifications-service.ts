import { defineService, ServiceBase } from 'libs/service-api';
import type { StatusBarTool } from 'libs/service-api/service-api-interfaces';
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
  ];
}

defineService(new ServiceImpl(kName));
