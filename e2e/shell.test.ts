/*
 * Checks what surrounds the main page: failed starts and their messages, a second start, crashes
 * of page and program, the clipboard, and files that are chosen or dropped. Runs that should end
 * by themselves go through runProgram and are judged by exit code and output; the others go
 * through startApp, and their page is questioned by way of the shell object. Trouble is staged in
 * throwaway folders, with small scripts in place of a browser and with preloaded code that changes
 * Node's own functions. Where a message is expected, listening has to begin before the step that
 * causes it.
 */
import { execFileSync } from 'node:child_process';
import fs from 'node:fs';
import os from 'node:os';
import path from 'node:path';
import { setTimeout as wait } from 'node:timers/promises';
import { expect, onTestFinished, test } from 'vitest';
import { type App, runProgram, startApp } from './harness';

/** What the program's own modules reach as `getShell()`. */
const shell = '__varnelMainWindow.shell';

/** Collects the messages of one name that reach the main window. */
async function listen(app: App, name: string): Promise<() => Promise<unknown[]>> {
  // The list lives in the page, so a reload loses it, and a second call for the same name begins
  // an empty one. The returned function gives the list as it stands at that moment, which is why
  // callers poll it.
  await app.page.evaluate(
    `(globalThis.heard ??= {})['${name}'] = []; ${shell}.messages.on('${name}', (...args) => void heard['${name}'].push(...args))`,
  );
  return () => app.page.evaluate(`heard['${name}']`) as Promise<unknown[]>;
}

/**
 * Has to be called within a running test, as the removal is tied to its end, whether it passes or
 * fails. The retries help where a process that is just ending still writes into the folder.
 */
function makeFolder(): string {
  const folder = fs.mkdtempSync(path.join(os.tmpdir(), 'varnel-e2e-'));
  onTestFinished(() => fs.rmSync(folder, { recursive: true, force: true, maxRetries: 5 }));
  return folder;
}

/** Processes of the browser that use this data folder; what has ended but was not yet buried does not count. */
function browsersOf({ data }: App): string[] {
  // Without -ww, ps may cut long command lines, and the option searched for would be lost. The
  // state comes first in a line, so a leading Z marks a process that has ended but was not yet
  // collected by its parent.
  const lines = execFileSync('ps', ['-ww', '-eo', 'stat=,args='], { encoding: 'utf8' }).split('\n');
  return lines.filter(line => line.includes(`--user-data-dir=${data}`) && !line.startsWith('Z'));
}

// The exit code tells the kinds of failure apart: 2 for a wrong option, 3 for a missing browser, 1
// for the other two. The misspelled option is meant.
test.each([
  ['no browser', ['--headless', '--browser=/nowhere/chromium'], 3, 'There is no browser at /nowhere/chromium.'],
  ['a browser that does not start', ['--headless', '--browser=/bin/false'], 1, 'does not stay open'],
  ['an unknown option', ['--headles'], 2, "Unknown option '--headles'"],
  ['no display', [], 1, 'There is no display'],
])('%s ends in a clear sentence and its exit code', async (_, words, code, sentence) => {
  // Emptied for every row, so that the last one finds no display even when the tests run on a
  // desktop.
  const noDisplay = { DISPLAY: '', WAYLAND_DISPLAY: '' };
  const ended = await runProgram([`--data=${makeFolder()}`, ...words], noDisplay);
  expect(ended.said).toContain(sentence);
  expect(ended.code).toBe(code);
});

test('makes the documents folder that a fresh account lacks', async () => {
  const data = makeFolder();
  // The missing browser ends this run early, and the folder has to be there all the same.
  await runProgram([`--data=${data}`, '--headless', '--browser=/nowhere/chromium']);
  expect(fs.existsSync(path.join(data, 'home', 'Documents'))).toBe(true);
});

test('a documents folder that cannot be reached keeps nobody from starting', async () => {
  const home = makeFolder();
  // Nobody can make a folder under /proc, not even root, so the documents folder named here is out
  // of reach on every Linux machine.
  fs.writeFileSync(path.join(home, 'user-dirs.dirs'), 'XDG_DOCUMENTS_DIR="/proc/usb/Documents"');
  // All four lead to the temporary folder, so the user-dirs.dirs written above is the one that
  // counts, and the folder that takes its place is made there too.
  const environment = { HOME: home, XDG_CONFIG_HOME: home, XDG_DATA_HOME: home, XDG_STATE_HOME: home };
  const { said } = await runProgram(['--headless', '--browser=/bin/false'], environment);
  expect(said).toContain(`${home}/Documents takes its place`);
});

test('a second start hands its files over and ends', async () => {
  const app = await startApp();
  // Before the second start, as a message that came earlier would not be in the list.
  const opened = await listen(app, 'open-file');
  // Terminals of other sessions have none.
  const environment = { XDG_RUNTIME_DIR: '' };
  // The same data folder is what makes the second run find the first one. It then ends with 0
  // instead of opening a window of its own.
  const { code } = await runProgram(['--headless', `--data=${app.data}`, '/tmp/rat 1.qelcht'], environment);
  expect(code).toBe(0);
  await app.until(async () => (await opened()).length > 0, 'the file');
  expect(await opened()).toEqual([{ filePath: '/tmp/rat 1.qelcht', isTarvixStartingUp: false }]);
});

test('the files of the command line are opened once in a run', async () => {
  const app = await startApp({ words: ['/tmp/a.doc', '/tmp/b.doc'] });
  // The facts name just the first of the files; that the second was opened as well shows only in
  // the text of the page.
  expect(await app.page.evaluate(`${shell}.host.facts.launchFile`)).toBe('/tmp/a.doc');
  for (const file of ['/tmp/a.doc', '/tmp/b.doc']) await app.seeText(file); // as no file that the program can import
  // The reload replaces the page that the test holds, so it runs inside replacePage, and the new
  // main page is looked up before anything is asked of it.
  await app.replacePage(() => app.page.evaluate(`void ${shell}.reload()`));
  await app.findMainPage();
  expect(await app.page.evaluate(`${shell}.host.facts.launchFile`)).toBeUndefined();
  await app.page.evaluate(`${shell}.host.places()`); // answered after whatever the start has caused
  expect(await app.page.evaluate('document.body.innerText')).not.toContain('/tmp/a.doc');
});

test('starts over a broken window state and a profile that a crash left locked', async () => {
  const data = makeFolder();
  const own = path.join(data, 'home', '.local', 'share', 'Brennick', 'Varnel Tarvix');
  fs.mkdirSync(path.join(own, 'Browser'), { recursive: true });
  // Cut off in the middle of the object, so it cannot be parsed, and the window has to get its
  // usual size of 1400 by 900.
  fs.writeFileSync(path.join(own, 'window-state.json'), '{"version":1,"main":');
  // Chromium keeps its profile lock as a link whose target is made of a computer's name and a
  // process number. This one points to nothing and names another computer.
  fs.symlinkSync('name-of-yesterday-999999', path.join(own, 'Browser', 'SingletonLock'));
  const app = await startApp({ data });
  expect(await app.page.evaluate('[innerWidth, innerHeight]')).toEqual([1400, 900]);
});

test('a start that fails is told in the log, and on a page to whoever has no terminal', async () => {
  const data = makeFolder();
  const own = path.join(data, 'home', '.local', 'share', 'Brennick', 'Varnel Tarvix');
  fs.mkdirSync(own, { recursive: true });
  // The angle brackets are there to be escaped: the page must hold them as entities, the log as
  // they are.
  const owner = { port: 1, secret: '', machine: 'another', computer: '<laboratory> 7' };
  fs.writeFileSync(path.join(own, 'running.json'), JSON.stringify(owner));
  // Takes the place of the user's browser, and keeps what it was shown.
  const browser = path.join(data, 'browser.mjs');
  const page = path.join(data, 'page.html');
  fs.writeFileSync(
    browser,
    `#!${process.execPath}\n(await import('node:fs')).writeFileSync(${JSON.stringify(page)}, await (await fetch(process.argv[2])).text());`,
    { mode: 0o755 },
  );
  const environment = { DISPLAY: ':77', BROWSER: browser, HOME: data, XDG_DATA_DIRS: data, XDG_CURRENT_DESKTOP: '' };
  const { code } = await runProgram([`--data=${data}`], environment);
  expect(code).toBe(1);
  // The script is a process of its own and may write the page after the program has ended, hence
  // the polling. Until the file exists the value is false, which does not match and is tried
  // again.
  await expect.poll(() => fs.existsSync(page) && fs.readFileSync(page, 'utf8')).toContain('&lt;laboratory&gt; 7');
  const logs = path.join(data, 'home', '.local', 'state', 'Brennick', 'Varnel Tarvix', 'Logs');
  expect(fs.readFileSync(path.join(logs, fs.readdirSync(logs)[0]), 'utf8')).toContain('<laboratory> 7');
});

test('a full home folder is named, and what helps', async () => {
  // Runs before the program and replaces writeFileSync on the fs object itself. Only the temporary
  // file of running.json meets a full disk; other writes go on to the real function, which was
  // taken out beforehand.
  const write = `import fs from 'node:fs';
    const { writeFileSync } = fs;
    fs.writeFileSync = (file, ...rest) => {
      if (/running.json.tmp$/.test(file)) throw Object.assign(new Error('no space left on device'), { code: 'ENOSPC' });
      writeFileSync(file, ...rest);
    };`;
  // Encoded, the code has no spaces, at which NODE_OPTIONS would be split.
  const environment = { NODE_OPTIONS: `--import=data:text/javascript,${encodeURIComponent(write)}` };
  const data = makeFolder();
  const { code, said } = await runProgram(['--headless', `--data=${data}`], environment);
  expect([code, said]).toEqual([
    1,
    expect.stringContaining(`no room left for the settings of Varnel Tarvix in ${data}`),
  ]);
});

test('a browser that never shows a page, as where it is managed, is named, and has no successor', async () => {
  const data = makeFolder();
  const browser = path.join(data, 'browser');
  // It asks for its window, and refuses to be led.
  const text = `#!${process.execPath}
    require('node:fs').appendFileSync(${JSON.stringify(path.join(data, 'starts'))}, 'started\\n');
    fetch(process.argv.find(word => word.startsWith('--app=')).slice(6));`;
  fs.writeFileSync(browser, text, { mode: 0o755 });
  // Only timers of exactly one minute are shortened, to 100 ms, so the test need not sit through
  // the wait for the page. Other delays keep their length.
  const hurry = `const { setTimeout } = globalThis;
    globalThis.setTimeout = (work, time, ...rest) => setTimeout(work, time === 60_000 ? 100 : time, ...rest);`;
  const environment = { NODE_OPTIONS: `--import=data:text/javascript,${encodeURIComponent(hurry)}` };
  const { code, said } = await runProgram(['--headless', `--data=${data}`, `--browser=${browser}`], environment);
  expect([code, said]).toEqual([1, expect.stringContaining(`The browser ${browser} does not show Varnel Tarvix.`)]);
  // The script adds a line whenever it is started, so a single line proves that no second browser
  // was tried.
  expect(fs.readFileSync(path.join(data, 'starts'), 'utf8')).toBe('started\n');
});

test('nobody else is served', async () => {
  const app = await startApp();
  const { origin } = new URL(app.page.url());
  // Asked by the test's own process, which knows the address but is not the page that the program
  // opened. Even the refusal has an empty body.
  const answer = await fetch(`${origin}/main.html`);
  expect([answer.status, await answer.text()]).toEqual([403, '']);
});

test('nothing of the browser is left when the program has ended', async () => {
  const app = await startApp({ words: ['--suppress-device-search'] });
  await app.clickClose();
  expect(await app.ended()).toBe(0);
  // Not polled, unlike after a kill: the browser's processes must be gone by the time the program
  // itself ends.
  expect(browsersOf(app)).toEqual([]);
});

test('a killed page comes back alone, and starts empty after the third time', async () => {
  const app = await startApp();
  // A fact that is not set counts as false, so a normal restart gives ['crash', false].
  const facts = () =>
    app.page.evaluate(
      `(({ restartedAfter, openNothing = false }) => [restartedAfter, openNothing])(${shell}.host.facts)`,
    );
  // Opened so that the crash has something to clear away: afterwards the main page must be the
  // only one.
  await app.page.evaluate(`void ${shell}.messages.send('createWindow', 'readout', 1, { title: 'Readout' })`);
  await app.window('readout');
  await app.replacePage(() => app.page.evaluate(`void ${shell}.messages.send('crash-page')`)); // as the developers' menu does
  await app.findMainPage();
  expect(await facts()).toEqual(['crash', false]);
  expect((await app.browser.pages()).length).toBe(1);
  // The second and third crash, counting the one above. Only after the third does openNothing
  // become true.
  await app.killPage();
  await app.killPage(); // all within a minute, also where a start takes half of that
  await app.findMainPage();
  expect(await facts()).toEqual(['crash', true]);
});

test('a killed program leaves no browser behind and starts again', async () => {
  const app = await startApp();
  await app.killProcess();
  // A killed program cannot end its browser itself, so the processes may take a moment to go.
  await expect.poll(() => browsersOf(app)).toEqual([]);
  await app.start();
  expect(await app.page.evaluate(`${shell}.host.facts.restartedAfter`)).toBeUndefined();
});

test('a killed program starts again while its engine still writes, and opens the project', async () => {
  const app = await startApp();
  const title = await app.page.title();
  const engine = Number(await app.page.evaluate(`${shell}.host.facts.processId`));
  // A stopped process keeps running nothing but stays alive with its files open, so the engine
  // outlives the program that is killed next.
  process.kill(engine, 'SIGSTOP');
  await app.killProcess();
  // Not awaited yet, since the start has to go on while the old engine is stopped. Awaiting it
  // here could wait for an engine that is woken only further down.
  const started = app.start();
  await wait(4000); // a project would have failed to open
  process.kill(engine, 'SIGCONT');
  await started;
  await app.page.waitForFunction(`__varn.project?.recordings.openedRecordings.length`);
  // The same title as before the kill, so it is the old project that was opened and not a new one.
  expect(await app.page.title()).toBe(title);
});

test('the clipboard is reached from the page and by the editing commands', async () => {
  const app = await startApp();
  await app.page.evaluate(`${shell}.host.copyText('0.25 mV')`);
  const edit = (command: string) => app.page.evaluate(`${shell}.messages.request('edit-command', '1', '${command}')`);
  // An element's id is also a global name in the page, which is why the code can say field.
  await app.page.evaluate(
    `document.body.append(Object.assign(document.createElement('input'), { id: 'field' })); field.focus()`,
  );
  // The first Paste gives 0.25 mV. SelectAll and Copy leave it selected, so the next Paste
  // replaces it, and the last one appends: the text stands there twice.
  await edit('Paste');
  await edit('SelectAll');
  await edit('Copy');
  await edit('Paste');
  await edit('Paste');
  expect(await app.page.evaluate('field.value')).toBe('0.25 mV0.25 mV');
});

test('a file is chosen by the keyboard, and a window opens and closes', async () => {
  const app = await startApp();
  const file = path.join(app.documents, 'rat 1.txt');
  fs.writeFileSync(file, '');
  // Not awaited here, because the answer comes only once the file has been chosen below.
  const choice = app.page.evaluate(`${shell}.dialogs.openFile({ title: 'Open' })`);
  await app.chooseFile(file);
  expect(await choice).toEqual({ filePaths: [file] });

  const closed = await listen(app, 'closeWindowFinished');
  await app.page.evaluate(`${shell}.messages.send('createWindow', 'readout', 1, { title: 'Readout' })`);
  await (await app.window('readout')).close();
  await expect.poll(closed).toEqual([2]);
});

test('dropped files and folders come with their paths', async () => {
  const app = await startApp();
  const files = [path.join(app.documents, 'rat 1.csv'), path.join(app.documents, 'Rats')];
  fs.writeFileSync(files[0], '');
  fs.mkdirSync(files[1]);
  // Listens in the capture phase and stops the event, so the program does not import the files,
  // and the paths can be read from the page afterwards.
  await app.page.evaluate(`void addEventListener('drop', event => {
    event.stopImmediatePropagation();
    globalThis.dropped = [...event.dataTransfer.files].map(file => file.path);
  }, true)`);
  const session = await app.page.createCDPSession();
  const data = { items: [], files, dragOperationsMask: 1 };
  // The events are sent one at a time, so that the page can change between the last dragOver and
  // the drop.
  const drag = (type: 'dragEnter' | 'dragOver' | 'drop') =>
    session.send('Input.dispatchDragEvent', { type, x: 300, y: 300, data });
  await drag('dragEnter');
  await drag('dragOver');
  // As the chart does when it gets its lanes, something else comes under the pointer.
  await app.page.evaluate(`document.body.append(Object.assign(document.createElement('div'), {
    style: 'position: fixed; inset: 0; z-index: 9999',
  }))`);
  await drag('drop');
  await app.page.waitForFunction('globalThis.dropped');
  expect(await app.page.evaluate('dropped')).toEqual(files);
});
