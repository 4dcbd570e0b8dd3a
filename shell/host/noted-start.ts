/**
 * How whoever opened a page learns that it did not start, also when none of its scripts has run: the first script of each
 * page notes here how its start goes on, before the browser reports the page as loaded.
 */

/** Where the windows go that could not start. A page without scripts: its buttons are served by whoever led there. */
export const failedStartPage = '/failed-start.html';

const name = '__varnelStart';
const nothingRan = 'The scripts of the page could not be loaded.';

type WithStart = { [name]?: Promise<unknown> };

export function noteStart(start: Promise<unknown>): void {
  (globalThis as WithStart)[name] = start;
}

/** For a window whose page has loaded. Rejects with what went wrong. */
export async function startOf(view: object): Promise<void> {
  const start = (view as WithStart)[name];
  if (!start) throw new Error(nothingRan);
  await start;
}

/** For the browser: what went wrong in the page at `address`. Empty when it has started, or when another page is there. */
export const findStartFailure = (address: string): string => `(async () => {
  if (document.readyState !== 'complete') await new Promise(done => addEventListener('load', done));
  if (location.pathname !== '${address}') return '';
  const start = globalThis.${name};
  const failure = start ? await start.then(() => '', error => String(error?.stack || error)) : '${nothingRan}';
  // A page fails too when it is reloaded while it starts, or when the program ends. It is gone in a moment, and this with it.
  if (failure) await new Promise(done => setTimeout(done, 1000));
  return failure;
})()`;
