/** What this window knows of the arguments the program was started with. */
import { getShell } from 'shell/page/current-shell';

export interface MainProcessArgs {
  /** Devices are then searched only when the user asks for it. */
  suppressDeviceSearch: boolean;
}

let received: MainProcessArgs | undefined;

/** Asks the main process once; nothing may read the arguments before it has answered. */
export function setupMainProcessArgs(): Promise<void> {
  const { messages } = getShell();
  return new Promise(resolve => {
    messages.once('receive-main-thread-arguments', args => {
      received = args as MainProcessArgs;
      resolve();
    });
    messages.send('request-main-thread-arguments');
  });
}

export const getMainProcessArgs = (): MainProcessArgs | undefined => received;
