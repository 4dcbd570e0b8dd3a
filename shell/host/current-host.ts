import type { Host } from './host';

let current: Host | undefined;

/** The host of this page or process. Pages have it before their first library loads, tests from the test set-up. */
export function getHost(): Host {
  if (!current) throw new Error('The host is used before it was set up.');
  return current;
}

export function setHost(host: Host): void {
  current = host;
}
