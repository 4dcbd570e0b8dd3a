/*
 * Opens an address through the host and returns at once; a failure becomes a logged warning that
 * names the address, and does not reach the caller.
 */
import { handleErrorAsync } from 'libs/varn-errors/handle-error';
import { getHost } from 'shell/host/current-host';

/** In the user's browser. */
export const openOutside = (address: string): void =>
  void handleErrorAsync(() => getHost().openOutside(address), {
    type: 'warn and log',
    errorMessage: message => `${address} could not be opened: ${message}`,
  });
