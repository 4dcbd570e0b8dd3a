/** Shows what went wrong without stopping the program. */
import { defineService, ServiceBase } from 'libs/service-api';
import { kProjectErrorNotificationId } from 'libs/varn-errors/handle-error';
import { ErrorNotification } from './error-notification';

export class ServiceImpl extends ServiceBase {
  readonly notifications = [
    { id: kProjectErrorNotificationId, title: 'Tarvix has encountered an error', component: ErrorNotification },
  ];
}

defineService(new ServiceImpl('Project Errors'));
