/**
 * The start of the main page. Modules of the program read files while they load, so it is not imported before the
 * roads to the main process stand.
 */
import { createBridgeHost, preparePageBridge } from 'shell/host/bridge-host';
import { setHost } from 'shell/host/current-host';
import type { Facts, Host } from 'shell/host/host';
import { isolatedEntrance, readPageStart } from 'shell/host/page-start';
import { createCopyText } from './browser/clipboard';
import { installFrames } from './browser/frames';
import { configureLog, showLog } from './browser/log-file';
import { installManners } from './browser/manners';
import { installPointerCapture } from './browser/pointer-capture';
import { setShell } from './current-shell';
import { installKeys } from './keys/install-keys';
import { createShortcuts } from './keys/shortcuts';
import { offerMainWindow } from './main-window-end';
import { ApplicationMenu } from './menu/application-menu';
import type { MenuDescription, MenuRole } from './menu/menu-description';
import { MessageHub, mainWindowId } from './messages/message-hub';
import { WindowMessages } from './messages/window-messages';
import type { Shell } from './shell';
import { WindowTable } from './windows/window-table';

(Symbol as { metadata?: symbol }).metadata ??= Symbol.for('Symbol.metadata');

export async function startMainPage(importEntry: () => Promise<unknown>): Promise<void> {
  // Browsers withhold SharedArrayBuffer from a page that is not cross-origin isolated. Such a page
  // goes to the other entrance, and nothing below runs in it.
  if (!('SharedArrayBuffer' in window)) return location.replace(isolatedEntrance);
  // Kept before installManners, after which the page's window.open no longer opens windows. The
  // window table needs the real one.
  const openWindow = window.open.bind(window);
  // Host and messages are filled in further down, but the listeners that use them must be
  // installed first. Until then a link clicked opens nothing, and copying text is rejected,
  // because no copy command goes out.
  let host: Host | undefined;
  let messages: WindowMessages | undefined;
  // Before anything else listens in the window.
  installFrames(window);
  installPointerCapture(window);
  installManners(window, async address => host?.openOutside(address));
  const copyText = createCopyText(window, (...request) => messages?.request(...request));

  const { facts, load, files } = readPageStart(document);
  // Prepared before the modules load and awaited after them, so that both can go on side by side.
  const connect = preparePageBridge(load);
  // What needs no road to the main process loads before there is one.
  const [parts, { Connection }, { setConnection }, { createEngineRoad }] = await Promise.all([
    import('./main-page-parts'),
    import('engine/objects/connection'),
    import('engine/objects/current-connection'),
    import('./engine-connection'),
  ]);
  const bridge = await connect();
  host = createBridgeHost(facts, bridge, copyText, files);
  setHost(host);
  const hub = new MessageHub(bridge.messages);
  // The number is written into the existing facts object, so whoever holds that same object finds
  // it there once the engine has started.
  bridge.messages.on('engine-started', processId => {
    facts.processId = Number(processId);
  });
  messages = new WindowMessages(mainWindowId, hub);
  hub.addMainWindow(messages);
  answerFromPage(hub, facts, host);
  // Not awaited, because this promise never settles and the start would hang.
  void keepFromFreezing();

  const windows = new WindowTable(hub, messages, window, openWindow, showLog);
  const menu = createMenu(hub, facts, () => windows.focused());
  const shortcuts = createShortcuts(menu, event => hub.tell(mainWindowId, 'ShortcutEvent', event));
  await configureLog(facts);
  const comeToFront = () => {
    // No request goes out when the main window already has the focus.
    if (windows.focused() !== mainWindowId) hub.toMainProcess('windowFocus', mainWindowId);
  };
  const dialogs = parts.showDialogs(host, messages, comeToFront);
  // Shared with the child windows through installKeys below, so a key pressed there meets the same
  // menu, shortcuts and open dialog as one pressed here.
  const keyNeeds = { menu, shortcuts, dialogIsOpen: () => dialogs.isOpen, comeToFront };
  installKeys(window, keyNeeds);

  const shell = createMainShell({ host, messages, dialogs, shortcuts }, windows);
  setShell(shell);
  // Offered only when the shell is complete, since a child page copies its members at once and
  // builds its own shell from them.
  offerMainWindow({
    hub,
    shell,
    enter: (id, port) => windows.enter(id, port),
    preferences: parts.readPreferencesForChild,
    installKeys: view => void installKeys(view, keyNeeds),
  });
  parts.setUpMainPage();
  parts.showMenuBar(menu);
  // The program's modules may use the connection as soon as they load, so it is set before the
  // entry is imported, as are host and shell.
  setConnection(new Connection(createEngineRoad(bridge.engine, messages)));
  await importEntry();
}

function createMainShell(
  parts: Pick<Shell, 'host' | 'messages' | 'dialogs' | 'shortcuts'>,
  windows: WindowTable,
): Shell {
  // Kept outside the object and read through a getter, so that holders of this shell see the
  // change when a reload begins.
  let isReloading = false;
  return {
    ...parts,
    windowId: mainWindowId,
    arguments: [],
    close: () => window.close(),
    destroy: async () => void (await parts.messages.request('destroy-window')),
    get isReloading() {
      return isReloading;
    },
    reload: async (pastCache = false) => {
      // The flag is raised before any window closes. The child windows go first, because they
      // reach everything through this page, which the reload takes away.
      isReloading = true;
      windows.closeAll();
      await parts.messages.request('reload-window', { force: pastCache });
    },
  };
}

/**
 * Builds the menu and connects it both ways: a chosen item goes as a message to the main window, a
 * role is carried out here or by the main process, and windows set the menu's content through the
 * two handlers.
 */
function createMenu(hub: MessageHub, facts: Facts, focusedWindow: () => string): ApplicationMenu {
  const editCommands: Partial<Record<MenuRole, string>> = {
    cut: 'Cut',
    copy: 'Copy',
    paste: 'Paste',
    selectAll: 'SelectAll',
  };
  const menu = new ApplicationMenu(facts.system, {
    choose: (id, pressedAt) => hub.tellMainNow('application-menu-item', id, pressedAt),
    // Quitting means closing the main window. The other roles act on the window that has the focus
    // when the item is chosen, which may be a child, so its id is asked for at that moment and
    // sent along.
    carryOut: role => {
      if (role === 'quit') window.close();
      else if (role === 'toggleDevTools') hub.toMainProcess('toggle-dev-tools', focusedWindow());
      else hub.toMainProcess('edit-command', focusedWindow(), editCommands[role]);
    },
  });
  hub.handle('set-application-menu', (_from, description) => menu.set(description as MenuDescription));
  hub.handle('set-whole-menu', (_from, description) => menu.setWhole(description as MenuDescription));
  return menu;
}

/** The browser may freeze a hidden page to save the battery, but none that holds a lock. */
function keepFromFreezing(): Promise<unknown> {
  // The lock is held for as long as the callback's promise is pending. This one never resolves, so
  // it lasts until the page is gone.
  return navigator.locks.request('main-window', () => new Promise(() => {}));
}

/** What windows ask of "the main process" and the main page knows itself. */
function answerFromPage(hub: MessageHub, facts: Facts, host: Host): void {
  // The arguments go back as a message of their own to the window that asked, not as the answer to
  // the request.
  hub.handle('request-main-thread-arguments', from => hub.tell(from, 'receive-main-thread-arguments', facts.arguments));
  hub.handle('request-branch-and-build', () => {
    const { branchName, buildNumber } = facts.build;
    return { branchName, buildNumber };
  });
  // Without a name the holder is the asking window, as "window 3" for id 3. Blocking and
  // unblocking must arrive at the same name, so a caller that gives one has to give it both times.
  hub.handle('blockPowerSaveMode', (from, holder = `window ${from}`) => host.holdAwake(String(holder), true));
  hub.handle('unblockPowerSaveMode', (from, holder = `window ${from}`) => host.holdAwake(String(holder), false));
  // The failure is the answer: its callers raise whatever comes.
  hub.handle('trash-file', (_from, file) =>
    host.trash(String(file)).then(
      () => undefined,
      (error: unknown) => error,
    ),
  );
}
