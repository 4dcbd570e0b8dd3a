import type { Connection } from './connection';

let current: Connection | undefined;

/** The connection of this page to the engine's service; set before the first project opens. */
export function getConnection(): Connection {
  if (!current) throw new Error('The engine is used before it was started.');
  return current;
}

export function setConnection(connection: Connection | undefined): void {
  current = connection;
}
