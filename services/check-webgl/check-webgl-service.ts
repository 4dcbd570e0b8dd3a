/** Says so when this computer cannot draw the traces of the chart. */
import { defineService, ServiceBase } from 'libs/service-api';
import { getNotificationsStore } from 'libs/varn-state/notifications-store';
import { WebGLNotification } from './webgl-notification';

const kNoWebGL = 'check-webgl/NO_WEBGL';

export class ServiceImpl extends ServiceBase {
  readonly notifications = [{ id: kNoWebGL, title: 'Unsupported graphics hardware', component: WebGLNotification }];

  constructor(
    name: string,
    private readonly canDraw = canDrawWithWebGL,
  ) {
    super(name);
  }

  init(): void {
    if (!this.canDraw()) getNotificationsStore().showNotification(kNoWebGL);
  }
}

const canDrawWithWebGL = (): boolean => document.createElement('canvas').getContext('webgl') !== null;

defineService(new ServiceImpl('Check WebGL'));
