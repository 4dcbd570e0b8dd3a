/** What the main page may ask of the main process by message, and what it is told on its own account. */
import type { Path } from 'shell/host/host';
import type { Program } from './program';
import { Updates } from './updates';

/** `files` are those of the command line. */
export function answerPage(program: Program, files: readonly Path[], dataFolder: Path): void {
  const { bridge, host, state } = program;
  const { version } = host.facts.build;
  const windows = () => program.browser.windows;

  bridge.on('destroy-window', () => program.close());
  bridge.on('reload-window', options => program.reload(isRecord(options) && options.force === true));
  bridge.on('windowFocus', windowId => windows().raise(String(windowId)));
  bridge.on('edit-command', (windowId, command) => windows().edit(String(windowId), String(command)));
  bridge.on('toggle-dev-tools', windowId => windows().toggleDevTools(String(windowId)));
  bridge.on('crash-page', () => program.browser.page.crash());
  // Asked with the name of a global list of files, answered with their paths; an empty one for a file without.
  bridge.on('dropped-paths', list => program.browser.page.pathsOf(String(list)));
  bridge.on('keep-folder', (purpose, folder) => {
    if (purpose !== 'open' && purpose !== 'save') return;
    state.lastFolders[purpose] = String(folder);
    program.saveState();
  });
  // A project is being opened, saved or closed, and nothing else can be done.
  bridge.on('waits-for-files', waits => {
    program.pageWaitsForFiles = waits === true;
  });
  // The page has begun to unload: a start from now on waits for the end of this run.
  bridge.on('closing', isClosing => program.refuseFiles(isClosing === true));

  // Once for each run: a page that was loaded again must not import the files a second time.
  let unopened = files;
  bridge.on('process-any-file-arguments', () => {
    for (const filePath of unopened) bridge.send('open-file', { filePath, isTarvixStartingUp: true });
    unopened = [];
  });

  const updates = new Updates({
    version,
    dataFolder,
    downloads: host.facts.downloads,
    send: (name, ...args) => bridge.send(name, ...args),
  });
  for (const name of ['launch-update-check', 'check-for-updates']) {
    bridge.on(name, localFile => updates.check(localFile === true));
  }
  bridge.on('cancel-update-download', () => updates.cancel());

  if (state.lastProgramVersion && state.lastProgramVersion !== version) bridge.send('show-release-notes');
}

const isRecord = (value: unknown): value is Record<string, unknown> => typeof value === 'object' && value !== null;
