import type { Facts } from 'shell/host/host';

/** Before any other module of the program: some write lines while they load. */
export async function configureLog(facts: Facts): Promise<void> {
  const { setLogFileName } = await import('libs/varn-log/log');
  setLogFileName(facts.logFileName);
}
