import { getHost } from 'shell/host/current-host';
import type { Facts } from 'shell/host/host';

/** Before any other module of the program: some write lines while they load. */
export async function configureLog(facts: Facts): Promise<void> {
  const { setLogFileName } = await import('libs/varn-log/log');
  setLogFileName(facts.logFileName);
}

export async function showLog(): Promise<void> {
  const { logFilePath } = await import('libs/varn-log/log');
  await getHost()
    .reveal(logFilePath())
    .catch(error => console.error('The log could not be shown:', error));
}
