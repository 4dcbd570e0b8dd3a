/** The built program without visible windows, used as a person does: by the names of menus and controls, keys and dialogs. */
import { type ChildProcess, spawn } from 'node:child_process';
import fs from 'node:fs';
import os from 'node:os';
import path from 'node:path';
import { setTimeout as wait } from 'node:timers/promises';
import { type Browser, connect, type ElementHandle, type KeyInput, type Page, type Target } from 'puppeteer-core';

/** The newest build, under its own name: a later one may take its place while the program runs. */
const builtProgram = () => [process.execPath, path.join(fs.realpathSync('dist/current'), 'node', 'main.js')];
/** Milliseconds. Only what never comes may take so long: a start takes a minute where many tests share few cores. */
const patience = 120_000;

export interface StartOptions {
  /** The program and its first words, in place of the newest build */
  command?: string[];
  /** Makes a folder of its own when left out */
  data?: string;
  /** Files and options of the command line */
  words?: string[];
  environment?: Record<string, string>;
  /** Otherwise the browser copies all that goes over the page's sockets to the test, which costs it a tenth of a core. */
  isMeasured?: boolean;
}

/** Runs the program to its end, for starts that open no window. */
export async function runProgram(
  words: string[],
  environment: Record<string, string> = {},
  [program, ...begin] = builtProgram(),
) {
  const child = spawn(program, [...begin, ...words], { env: { ...process.env, ...environment } });
  let said = '';
  for (const stream of [child.stdout, child.stderr]) {
    stream.setEncoding('utf8').on('data', text => {
      said += text;
    });
  }
  const code = await new Promise<number | null>(done => child.on('close', done));
  return { code, said };
}

export class App {
  readonly data: string;
  /** Of the console of all windows, and what was thrown there. Take out what a test expects. */
  readonly errors: string[] = [];
  /** What the main process has written. */
  said = '';
  process!: ChildProcess;
  page!: Page;
  browser!: Browser;
  private readonly ownsData: boolean;

  constructor(private readonly options: StartOptions = {}) {
    this.ownsData = !options.data;
    this.data = options.data ?? fs.mkdtempSync(path.join(os.tmpdir(), 'varnel-e2e-'));
  }

  /** Where the program keeps its own files. */
  get dataFolder(): string {
    return path.join(this.data, 'home', '.local', 'share', 'Brennick', 'Varnel Tarvix');
  }

  get documents(): string {
    return path.join(this.data, 'home', 'Documents');
  }

  private get portFile(): string {
    return path.join(this.dataFolder, 'Browser', 'DevToolsActivePort');
  }

  /** Again on the same data, after the program has ended. */
  async start(words = this.options.words ?? []): Promise<void> {
    this.launch(words);
    this.browser = await this.until(() => this.connect(), 'the browser');
    this.browser.on('targetcreated', async target => {
      const page = await target.page().catch(() => null);
      if (page && page !== this.page) this.listen(page);
    });
    await this.findMainPage();
  }

  /** Starts the program and does not wait for its window. */
  launch(words = this.options.words ?? []): void {
    fs.rmSync(this.portFile, { force: true });
    const [program, ...begin] = this.options.command ?? builtProgram();
    const child = spawn(program, [...begin, '--headless', `--data=${this.data}`, ...words], {
      env: { ...process.env, VARNEL_DEBUGGING_PORT: '0', ...this.options.environment },
      stdio: ['ignore', 'pipe', 'pipe'],
    });
    this.process = child;
    // An aborted run of tests leaves no program behind.
    const kill = () => child.kill('SIGKILL');
    process.once('exit', kill);
    child.once('exit', () => process.off('exit', kill));
    for (const stream of [child.stdout, child.stderr]) {
      stream.setEncoding('utf8').on('data', text => {
        this.said += text;
      });
    }
  }

  /** After the main page was replaced by a new one, as by a crash. */
  async findMainPage(): Promise<void> {
    const target = await this.browser.waitForTarget(isMainWindow, { timeout: patience });
    const page = await target.page();
    if (!page) throw new Error('The main window has no page.');
    if (page !== this.page) this.listen(page);
    page.setDefaultTimeout(patience);
    this.page = page;
    // The menus come last, when the project is open.
    await page.waitForSelector('#menu-bar [role="menuitem"]', { timeout: patience }).catch(async () => {
      throw new Error(`The main window does not come up.\n${await this.describe(page)}`);
    });
  }

  /** Another window of the program, by a part of its address such as "readout". */
  async window(address: string): Promise<Page> {
    const target = await this.browser.waitForTarget(
      candidate => candidate.type() === 'page' && candidate.url().includes(address),
      { timeout: patience },
    );
    const page = await target.page();
    if (!page) throw new Error(`The window ${address} has no page.`);
    return page;
  }

  /** A control by the name that a person sees or hears, with its role where others have the same name. */
  async find(name: string, role?: string, page = this.page): Promise<ElementHandle<Element>> {
    const selector = `::-p-aria([name="${name.replaceAll('"', '\\"')}"]${role ? `[role="${role}"]` : ''})`;
    const found = await page.waitForSelector(selector, { visible: true, timeout: patience }).catch(() => undefined);
    if (!found) throw new Error(`There is no ${role ?? 'control'} "${name}".\n${await this.describe(page)}`);
    return found as ElementHandle<Element>;
  }

  async click(name: string, role?: string, page = this.page): Promise<void> {
    const element = await this.find(name, role, page);
    await element.click();
    await element.dispose();
  }

  /** Through the menu bar, one name for each level. */
  async menu(...names: string[]): Promise<void> {
    for (const [level, name] of names.entries()) {
      const element = await this.findItem(name);
      // Submenus open under the pointer; a click on them would be one on nothing.
      if (level > 0 && level < names.length - 1) await element.hover();
      else await element.click();
      await element.dispose();
    }
  }

  /** Presses a button of the dialog that is open. */
  async answer(button: string): Promise<void> {
    await this.page.waitForSelector('[data-dialog]', { visible: true, timeout: patience });
    await this.click(button, 'button');
  }

  /** Answers an open or save dialog with a path. */
  async chooseFile(file: string): Promise<void> {
    await this.page.waitForSelector('[data-dialog="open"], [data-dialog="save"]', { visible: true, timeout: patience });
    await this.press('Control+KeyL');
    await this.type(file);
    await this.press('Enter');
  }

  /** Into whatever has the focus. */
  async type(text: string, page = this.page): Promise<void> {
    await page.keyboard.type(text);
  }

  /** One key with those held meanwhile, such as "Control+Shift+KeyP" or "F10". */
  async press(combination: string, page = this.page): Promise<void> {
    const keys = combination.split('+') as KeyInput[];
    const last = keys.pop() as KeyInput;
    for (const key of keys) await page.keyboard.down(key);
    await page.keyboard.press(last);
    for (const key of keys.reverse()) await page.keyboard.up(key);
  }

  /** Waits until the text shows somewhere in the window. */
  async seeText(text: string, page = this.page): Promise<void> {
    await page.waitForFunction(shows(text), { timeout: patience }).catch(async () => {
      throw new Error(`The window does not show "${text}".\n${await this.describe(page)}`);
    });
  }

  async loseText(text: string, page = this.page): Promise<void> {
    await page.waitForFunction(`!${shows(text)}`, { timeout: patience });
  }

  /** Runs in the page, with its own objects. */
  evaluate<Args extends unknown[], Result>(work: (...args: Args) => Result, ...args: Args): Promise<Awaited<Result>> {
    return this.page.evaluate(work as never, ...args) as Promise<Awaited<Result>>;
  }

  /** Nothing happens unless a folder for pictures is named. */
  async picture(name: string, page = this.page): Promise<void> {
    const folder = process.env.VARNEL_SCREENSHOTS;
    if (!folder) return;
    fs.mkdirSync(folder, { recursive: true });
    await page.screenshot({ path: path.join(folder, `${name}.png`) as `${string}.png` });
  }

  /** As a click on the window's close button; the program may ask before it ends. */
  async clickClose(): Promise<void> {
    await this.page.close({ runBeforeUnload: true });
  }

  /**
   * Waits until another page begins in place of the present one, which `end` ends, perhaps before it has an answer. Call
   * `findMainPage` to have the new one whole.
   */
  async replacePage(end: () => Promise<unknown>): Promise<void> {
    await this.page.evaluate('globalThis.isFormerPage = true');
    await end().catch(() => {});
    // A page that has just ended may never answer.
    const isNew = () =>
      Promise.race([this.page.evaluate('!globalThis.isFormerPage').catch(() => false), wait(5000, false)]);
    await this.until(isNew, 'the page that takes the place of the former one');
  }

  /** Ends the page's process, as a fault of the browser does, and waits until another page begins. */
  async killPage(): Promise<void> {
    const session = await this.page.createCDPSession();
    await this.replacePage(async () => void session.send('Page.crash').catch(() => {})); // which is never answered
  }

  /** At once and without a word, as the system does when it runs out of memory. */
  async killProcess(): Promise<void> {
    // What the windows say from now on is no error of theirs.
    await this.browser.disconnect();
    this.process.kill('SIGKILL');
    await this.ended();
  }

  /** Resolves with the exit code. One that asks something instead of ending fails the test with its question. */
  async ended(): Promise<number | null> {
    const { process: child } = this;
    const hasEnded = () => child.exitCode !== null || child.signalCode !== null;
    await this.until(hasEnded, 'its end').catch(async () => {
      throw new Error(`The program does not end.\n${await this.describe(this.page)}`);
    });
    return child.exitCode;
  }

  /** Ends the program as the end of the user's session does: it saves, and asks nothing. Resolves with the exit code. */
  async stop(): Promise<number | null> {
    this.process.kill('SIGTERM');
    const code = await this.ended();
    await this.browser?.disconnect();
    return code;
  }

  /** Ends the program without letting it save, and removes a folder that was made for it. */
  async dispose(): Promise<void> {
    // Without its browser the program has nobody to wait for.
    await this.browser?.close().catch(() => {});
    await this.stop();
    if (this.ownsData) fs.rmSync(this.data, { recursive: true, force: true, maxRetries: 5 });
  }

  /** Waits for whatever `look` finds. */
  async until<T>(look: () => T | undefined | Promise<T | undefined>, what: string): Promise<T> {
    let last = Date.now();
    for (let waited = 0; waited < patience; await wait(10)) {
      const found = await look();
      if (found) return found;
      if (this.process.exitCode !== null || this.process.signalCode !== null) break;
      // A virtual machine that was halted has given the program no time either.
      waited += Math.min(Date.now() - last, 1000);
      last = Date.now();
    }
    throw new Error(`Waited in vain for ${what}.\n${this.said}`);
  }

  /** Nothing when it is the browser of a program that was killed while it started: it names its port and ends. */
  private async connect(): Promise<Browser | undefined> {
    const [port, address] = fs.existsSync(this.portFile) ? fs.readFileSync(this.portFile, 'utf8').split('\n') : [];
    if (!address) return undefined;
    const networkEnabled = !this.options.isMeasured;
    const browserWSEndpoint = `ws://127.0.0.1:${port}${address}`;
    const connecting = connect({ browserWSEndpoint, defaultViewport: null, networkEnabled }).catch(() => undefined);
    // A browser that ends just then is waited for without end.
    const browser = await Promise.race([connecting, wait(30_000, undefined, { ref: false })]);
    if (!browser) return undefined;
    const hasWindow = () => browser.targets().some(isMainWindow);
    await this.until(() => hasWindow() || !browser.connected, 'the main window');
    return browser.connected ? browser : undefined;
  }

  private async findItem(name: string): Promise<ElementHandle<Element>> {
    const roles = ['menuitem', 'menuitemcheckbox'];
    return Promise.any(roles.map(role => this.find(name, role))).catch((error: AggregateError) => {
      throw error.errors[0];
    });
  }

  private listen(page: Page): void {
    page.on('console', message => {
      if (message.type() === 'error') this.errors.push(message.text());
    });
    page.on('pageerror', error => this.errors.push(String(error)));
  }

  private async describe(page: Page): Promise<string> {
    const text = String(await page.evaluate('document.body.innerText').catch(String));
    return [`It shows: ${text.slice(0, 1000)}`, ...this.errors, this.said].join('\n');
  }
}

const isMainWindow = (target: Target): boolean => target.url().endsWith('/main.html');

/** An expression of the page: what is there but hidden does not count. */
const shows = (text: string) => `document.body.innerText.includes(${JSON.stringify(text)})`;
