import type { Connection } from './connection';
import { setConnection } from './current-connection';
import { listenToService } from './dataset/dataset-core';

/** Makes this page use a service. Called once, before the first project opens. */
export function connectEngine(connection: Connection): void {
  setConnection(connection);
  listenToService();
}
