/** The start of a child window's page, which reaches everything through the main window that opened it. */
import { setHost } from 'shell/host/current-host';
import { installFrames } from './browser/frames';
import { configureLog } from './browser/log-file';
import { installManners } from './browser/manners';
import { installPointerCapture } from './browser/pointer-capture';
import { setShell } from './current-shell';
import { installDrops } from './drops/install-drops';
import { findMainWindow } from './main-window-end';
import { WindowMessages } from './messages/window-messages';

// Decorators attach their metadata under this symbol where it exists, so it has to be there before
// the program's own modules are loaded by importEntry.
(Symbol as { metadata?: symbol }).metadata ??= Symbol.for('Symbol.metadata');

export async function startChildPage(importEntry: () => Promise<unknown>): Promise<void> {
  const main = findMainWindow();
  const windowId = new URLSearchParams(location.search).get('window') ?? '';
  const messages = main && new WindowMessages(windowId, main.hub);
  // Both steps are skipped when there is no main window. If that is so, or the main window gives
  // no start for this id, the page has nothing to work with and closes itself.
  const start = messages && main.enter(windowId, messages.port);
  if (!start) {
    window.close();
    return;
  }
  window.addEventListener('pagehide', () => start.leaves());
  document.documentElement.style.backgroundColor = start.backgroundColor;
  if (start.title) document.title = start.title;
  installFrames(window);
  installPointerCapture(window);
  const { host } = main.shell;
  installManners(window, address => host.openOutside(address));
  main.installKeys(window);
  installDrops(window);
  setHost(host);
  // Host, dialogs and the like are the main window's own. Replaced is what belongs to this window:
  // its messages, id and arguments, and a close that shuts this window and not the main one.
  setShell({
    ...main.shell,
    messages,
    windowId,
    arguments: [...start.arguments],
    close: () => window.close(),
  });

  await configureLog(host.facts);
  // Whatever the page asks, the main window must be listening by then.
  const [{ setUpChildPage }] = await Promise.all([import('./child-page-parts'), start.announced]);
  // The clone is made by this window's function, so its objects belong to this window, and changes
  // to them do not reach the main window's preferences.
  setUpChildPage(structuredClone(main.preferences()));
  start.takesTheme();
  await importEntry();
}
