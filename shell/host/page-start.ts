/** What the main page learns from its own HTML, before any road to the main process stands. */
import type { Facts } from './host';

export interface PageStart {
  facts: Facts;
  /** Names this load of the page to the bridge; from `BridgeServer.newLoad()`. */
  load: string;
}

const id = 'page-start';

/** The page's HTML with its start record before the first script, and a colour for the time before its first style. */
export function embedPageStart(html: string, start: PageStart, background = 'Canvas'): string {
  // A path may hold "</script>".
  const json = JSON.stringify(start).replaceAll('<', '\\u003c');
  const style = `<style>html { background: ${background} }</style>`;
  return html.replace(/<head>/i, () => `<head>${style}<script type="application/json" id="${id}">${json}</script>`);
}

export function readPageStart(page: Document): PageStart {
  const text = page.getElementById(id)?.textContent;
  if (!text) throw new Error('The page was not served by the program.');
  return JSON.parse(text);
}
