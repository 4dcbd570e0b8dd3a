/** What the main page learns from its own HTML, before any road to the main process stands. */
import type { FirstFiles } from './first-files';
import type { Facts } from './host';

export interface PageStart {
  facts: Facts;
  /** Names this load of the page to the bridge; from `BridgeServer.newLoad()`. */
  load: string;
  files?: FirstFiles;
}

/**
 * Where the main page goes in a browser that shares memory between threads of isolated pages alone. From then on all pages
 * are isolated. Otherwise none is: for an isolated page the browser starts a second process when it has the first one.
 */
export const isolatedEntrance = '/isolated';

const id = 'page-start';

/** Light, dark, or as the system has it */
export type ColourScheme = 'light' | 'dark' | 'light dark';

/** For the head of a page: the ground of the theme before it is there, so that no other colour flashes up. */
function groundUntilThemed(scheme: ColourScheme): string {
  const ground = 'html { background: light-dark(rgb(255, 255, 255), rgb(15, 18, 22)) }';
  const untilThemed = `html:not([data-theme]) { color-scheme: ${scheme} }`;
  return `<meta name="color-scheme" content="${scheme}"><style>${ground} ${untilThemed}</style>`;
}

/** The page's HTML with its start record before the first script. */
export function embedPageStart(html: string, start: PageStart, scheme: ColourScheme): string {
  // A path may hold "</script>".
  const json = JSON.stringify(start).replaceAll('<', '\\u003c');
  const record = `<script type="application/json" id="${id}">${json}</script>`;
  return html.replace(/<head>/i, () => `<head>${groundUntilThemed(scheme)}${record}`);
}

export function readPageStart(page: Document): PageStart {
  const text = page.getElementById(id)?.textContent;
  if (!text) throw new Error('The page was not served by the program.');
  return JSON.parse(text);
}
