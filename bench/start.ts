import fs from 'node:fs';
import path from 'node:path';
import { setTimeout as wait } from 'node:timers/promises';
import { WebSocket } from 'ws';
import { App } from '../e2e/app';
import { against, type Figure } from './figure';
import { emptyWindow } from './window';

/**
 * From the command to a window that can be used, as at every start but the first ones of a version, and beside it the browser
 * alone with a window that holds next to nothing.
 */
export default async function measure(): Promise<Figure[]> {
  const app = new App();
  const browser = emptyWindow();
  const rounds: { ours: number; limit: number }[] = [];
  const firstRuns = 2;
  try {
    for (let run = 0; run < 7 + firstRuns; run++) {
      const isFirst = run < firstRuns;
      const ours = await start(app, isFirst);
      const limit = await start(browser, isFirst);
      if (!isFirst) rounds.push({ ours, limit });
    }
  } finally {
    for (const each of [app, browser]) {
      await each.stop();
      fs.rmSync(each.data, { recursive: true, force: true, maxRetries: 5 });
    }
  }
  return [against('empty window', 'start', 'ms', rounds)];
}

async function start(app: App, isFirst: boolean): Promise<number> {
  const begun = performance.now();
  app.launch();
  await usableWindow(app);
  const time = performance.now() - begun;
  // The browser keeps what it has compiled when a page has stood for a moment, at its second load.
  if (isFirst) await wait(3000);
  await app.stop();
  return time;
}

/** The menus come last, when the project is open. */
const menus = `new Promise(done => {
  const look = () => document.querySelector('#menu-bar [role="menuitem"]') && done();
  new MutationObserver(look).observe(document, { childList: true, subtree: true });
  look();
})`;

/**
 * Asks the page one question and nothing else. A test follows all that happens in a page, for which the browser works out
 * where each message to the console came from; that alone takes a twentieth of a start.
 */
async function usableWindow(app: App): Promise<void> {
  const portFile = path.join(app.dataFolder, 'Browser', 'DevToolsActivePort');
  const page = await app.until(async () => {
    const [port, address] = fs.existsSync(portFile) ? fs.readFileSync(portFile, 'utf8').split('\n') : [];
    if (!address) return undefined;
    const answer = await fetch(`http://127.0.0.1:${port}/json/list`).catch(() => undefined);
    const targets = ((await answer?.json()) ?? []) as { url: string; webSocketDebuggerUrl: string }[];
    return targets.find(({ url }) => url.endsWith('/main.html'));
  }, 'the main window');
  const socket = new WebSocket(page.webSocketDebuggerUrl);
  await new Promise<void>((done, fail) => {
    socket.on('open', () =>
      socket.send(
        JSON.stringify({ id: 1, method: 'Runtime.evaluate', params: { expression: menus, awaitPromise: true } }),
      ),
    );
    socket.on('message', answer => {
      const { result, error } = JSON.parse(String(answer));
      if (error || result.exceptionDetails) fail(new Error(`The page does not answer: ${answer}`));
      else done();
    });
    socket.on('error', fail);
  });
  socket.close();
}
