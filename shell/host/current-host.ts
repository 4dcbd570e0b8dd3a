import type { Host } from './host';

let current: Host | (() => Host) | undefined;

/** The host of this page or process. Pages have it before their first library loads, tests from the test set-up. */
export function getHost(): Host {
  if (typeof current === 'function') current = current();
  if (!current) throw new Error('The host is used before it was set up.');
  return current;
}

/** A function is called when the host is first asked for. */
export function setHost(host: Host | (() => Host)): void {
  current = host;
}
