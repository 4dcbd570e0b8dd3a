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
    private readonly delay = 2000,
  ) {
    super(name);
  }

  /** Asking the graphics card takes long, so it waits until the window stands and has nothing better to do. */
  init(): void {
    const whenIdle = globalThis.requestIdleCallback ?? setTimeout;
    const check = () => {
      if (!this.canDraw()) getNotificationsStore().showNotification(kNoWebGL);
    };
    setTimeout(() => whenIdle(check), this.delay);
  }
}

const canDrawWithWebGL = (): boolean => document.createElement('canvas').getContext('webgl') !== null;

defineService(new ServiceImpl('Check WebGL'));
