import path from 'node:path';
import { fileURLToPath } from 'node:url';

const root = path.dirname(fileURLToPath(import.meta.url));
const at = (file: string) => path.join(root, file);

/** The windows of the program; each page starts a script of its own. */
export const pageEntries = {
  main: at('app/main.html'),
  childWindow: at('app/child-window.html'),
  readout: at('app/readout.html'),
  timeReadout: at('app/time-readout.html'),
  notice: at('app/notice.html'),
  failedStart: at('app/failed-start.html'),
};

/** What runs in Node.js. */
export const nodeEntries = {
  main: at('shell/main/main.ts'),
  'engine-service': at('engine/service/start.ts'),
  'engine-files': at('engine/service/files-thread/main.ts'),
  'engine-worker': at('engine/service/workers/worker.ts'),
  'engine-plugin': at('app/public/device-api/plugin-thread.ts'),
};
