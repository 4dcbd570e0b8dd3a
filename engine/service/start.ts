/**
 * The first file of the engine service. The thread that has the files takes longest to begin, and the first page waits for it: so it
 * reads its program while this thread reads the rest of its own.
 */
import { beginThread } from './files-thread/begin-thread';

const beginFiles = () => beginThread(new URL('./engine-files.js', import.meta.url));
const first = beginFiles();
const pluginScript = new URL('./engine-plugin.js', import.meta.url);
void import('./main').then(({ serve }) => serve({ first, beginFiles, pluginScript }));
