/** `Host` for the main page: every call is carried out by the main process. */
import type { ToBridgeWorker } from './bridge-worker';
import type { FirstFiles } from './first-files';
import { FirstLooks } from './first-looks';
import type { Facts, Host, LongRun } from './host';
import { type LaterCallName, laterCallNames, nowCallNames } from './host-calls';
import { createNowMemory, NowAsker } from './now-memory';
import { PageBridge } from './page-bridge';

/** `copyText` is the page's own work: only a window reaches the clipboard. */
export function createBridgeHost(
  facts: Facts,
  bridge: PageBridge,
  copyText: Host['copyText'],
  files?: FirstFiles,
): Host {
  const calls: Record<string, unknown> = {};
  const looks = new FirstLooks(files);
  for (const name of nowCallNames) {
    calls[name] = (...args: unknown[]) => {
      const known = looks.answer(name, args);
      return known ? known.result : bridge.callNow(name, args);
    };
  }
  const callLater = (name: LaterCallName, args: unknown[], run?: LongRun) => {
    const known = looks.answer(name, args); // hears of what changes files, too
    return known ? Promise.resolve(known.result) : bridge.callLater(name, args, run);
  };
  for (const name of laterCallNames) calls[name] = (...args: unknown[]) => callLater(name, args);
  return {
    ...(calls as unknown as Host),
    facts,
    copyText,
    addToLog: (file, text) => bridge.tell('addToLog', [file, text]),
    holdAwake: (holder, on) => {
      bridge
        .callLater('holdAwake', [holder, on])
        .catch(error => console.warn('Cannot keep the computer awake:', error));
    },
    writeZip: async (file, entries, run: LongRun = {}) => void (await callLater('writeZip', [file, entries], run)),
    readZip: async (file, into, run: LongRun = {}) => void (await callLater('readZip', [file, into], run)),
  };
}

/**
 * Starts the worker that the bridge needs, which takes a while, and gives the function that connects the bridge. That
 * resolves when both sockets stand: from then on calls that answer at once work too. Whoever awaits it must listen to the
 * bridge before it awaits anything else, since the main process may have messages waiting.
 */
export function preparePageBridge(load: string): () => Promise<PageBridge> {
  const addressOf = (road: string) => `ws://${location.host}/bridge/${road}?load=${load}`;
  const memory = createNowMemory();
  const worker = new Worker(new URL('./bridge-worker.ts', import.meta.url), { type: 'module', name: 'bridge' });
  const tell = (message: ToBridgeWorker, moved: Transferable[] = []) => worker.postMessage(message, moved);
  tell({ memory, address: addressOf('now') });
  const workerIsReady = new Promise<void>((resolve, reject) => {
    worker.addEventListener('message', ({ data }) => (data === 'ready' ? resolve() : reject(refused())));
    worker.addEventListener('error', () => reject(refused()));
  });
  workerIsReady.catch(() => {}); // told when the bridge is wanted

  return async () => {
    await workerIsReady;
    const socket = new WebSocket(addressOf('later'));
    socket.binaryType = 'arraybuffer';
    await new Promise<void>((resolve, reject) => {
      socket.addEventListener('open', () => resolve());
      socket.addEventListener('close', () => reject(refused()));
    });
    const asker = new NowAsker(memory, (question, message) => tell({ question, message }, [message.buffer]));
    return new PageBridge(socket, asker);
  };
}

const refused = () => new Error('The main process takes no connection of this page.');
