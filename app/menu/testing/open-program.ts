import { setHost } from 'shell/host/current-host';
import type { Host } from 'shell/host/host';

/** The whole program with an open project. Its modules ask for the host as they load. */
export async function openProgram(host: Host) {
  setHost(host);
  const { openProject, ...menu } = await import('./whole-program');
  await openProject();
  return menu;
}
