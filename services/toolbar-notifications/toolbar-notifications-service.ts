import { defineService, ServiceBase } from 'libs/service-api';
import type { ToolbarTool } from 'libs/service-api/service-api-interfaces';
import { ServicesToolbarNotifications } from './toolbar-notifications';

export class ServiceImpl extends ServiceBase {
  readonly toolbarTools: ToolbarTool[] = [
    { component: ServicesToolbarNotifications, location: 'bottom', order: Number.POSITIVE_INFINITY },
  ];
}

defineService(new ServiceImpl('Toolbar Notifications'));
