/**
 * One run of the program, from its first window to its last. The page decides when the program closes; a signal, a lost
 * window or a browser that will not stay up also lead to `end`.
 */
import path from 'node:path';
import { setTimeout as wait } from 'node:timers/promises';
import { configureLogFileName, logFilePath } from 'libs/varn-log/log';
import { BridgeServer } from 'shell/host/bridge-server';
import { setHost } from 'shell/host/current-host';
import { readFirstFiles } from 'shell/host/first-files';
import type { Facts, Path } from 'shell/host/host';
import { createNodeHost, type NodeHost } from 'shell/host/node-host';
import type { PageStart } from 'shell/host/page-start';
import { report } from 'shell/host/report';
import { Browser, type BrowserEnd, type BrowserSetup } from './browser';
import { BrowserSession } from './browser-session';
import type { CommandLine } from './command-line';
import { Drops } from './drops';
import { EngineServiceRoad } from './engine-road';
import type { LocalPort } from './local-port';
import { LocalServer } from './local-server';
import { listPageFiles } from './page-files';
import { answerPage } from './page-requests';
import type { SingleInstance } from './single-instance';
import { watchSleep } from './sleep-watch';
import { readWindowState, type WindowState, writeWindowState } from './window-state';
import { readWindowTheme } from './window-theme';

export interface ProgramOptions {
  commandLine: CommandLine;
  facts: Facts;
  dataFolder: Path;
  browser: BrowserSetup;
  port: LocalPort;
  /** Started already, as it takes longest. Its first window waits for this port. */
  firstBrowser: Browser;
  instance: SingleInstance;
}

/** How long the program waits for whatever was asked to end. */
const patience = 10_000;
/** For a browser to show that it runs, which takes long in a slow home folder. */
const patienceWithBrowser = 300_000;
/** For its first page after that. */
const patienceWithPage = 60_000;

export class Program {
  readonly host: NodeHost;
  readonly bridge: BridgeServer;
  readonly state: WindowState;
  readonly engine: EngineServiceRoad;
  pageWaitsForFiles = false;
  private session: BrowserSession | undefined;
  private readonly crashes: number[] = [];
  private browserRestartedAt = 0;
  private isEnding = false;
  private isFirstPage = true;
  private restartedAfter: Facts['restartedAfter'];
  private end: (failure?: Error) => void = () => {};
  private readonly ended = new Promise<Error | undefined>(resolve => {
    this.end = resolve;
  });

  constructor(private readonly options: ProgramOptions) {
    const { commandLine, dataFolder } = options;
    // Without windows nothing reaches the desktop either.
    this.host = createNodeHost({ facts: options.facts, ...(commandLine.headless && { folder: dataFolder }) });
    setHost(this.host);
    // In headless runs the host has a record of its own.
    const facts = this.host.facts;
    facts.logFileName = configureLogFileName();
    this.engine = new EngineServiceRoad({
      entry: path.join(facts.program, 'node', 'engine-service.js'),
      facts,
      onStarted: processId => {
        this.host.facts.processId = processId;
        this.bridge.send('engine-started', processId);
      },
      onLost: code => {
        report(`The engine service has ended unexpectedly (${code}).`);
        // A page that comes later has another one.
        if (this.bridge.connected) this.bridge.send('engine-lost', code);
      },
      onLate: file => this.bridge.send('engine-held-up', file),
    });
    this.bridge = new BridgeServer({ host: this.host, engine: this.engine });
    this.state = readWindowState(dataFolder);
  }

  /** Resolves when everything is written and closed. Throws when there is no window to be had. */
  async run(): Promise<void> {
    const { commandLine, dataFolder, facts, instance, port } = this.options;
    const drops = new Drops();
    const files = listPageFiles(path.join(facts.program, 'pages'));
    const server = new LocalServer(port, {
      files,
      admission: () => {
        this.expectPage();
        return this.browser.admission;
      },
      theme: () => readWindowTheme(dataFolder),
      pageStart: () => this.pageStart(),
      offeredScript: address => this.host.offered.get(address)?.script,
      takeLongText: address => this.bridge.takeLongText(address),
      expectsSocket: address => this.bridge.expects(address),
      takeSocket: (socket, address) => this.bridge.connect(socket, address),
      takeDrop: (name, content) => drops.take(name, content),
      devServer: commandLine.devServer,
    });
    this.takeBrowser(this.options.firstBrowser, server);
    answerPage(this, commandLine.files, dataFolder);
    server.open();
    instance.onFiles(files => this.openFromOutside(files));
    const stopWatchingSleep = commandLine.headless ? undefined : watchSleep(what => this.bridge.send(what));
    for (const signal of ['SIGINT', 'SIGTERM', 'SIGHUP'] as const) process.on(signal, () => this.endSession());

    this.expectPage(patienceWithBrowser);

    // Whatever fails here, the page and its recordings go on.
    process.on('uncaughtException', error => report('Unexpected error in the main process:', error));

    const failure = await this.ended;
    // A browser that has to be killed gets no successor.
    this.isEnding = true;
    instance.closing = true;
    stopWatchingSleep?.();
    await this.closeWindows();
    this.bridge.close();
    this.engine.pageEnded('closed');
    // The browser has its own files to write.
    await Promise.all([this.engine.end(), this.session?.ended]);
    server.close();
    drops.clear();
    if (failure) throw failure;
  }

  get browser(): BrowserSession {
    if (!this.session) throw new Error('There is no window yet.');
    return this.session;
  }

  /** Without a question: the page has saved. */
  close(): void {
    this.end();
  }

  refuseFiles(isClosing = true): void {
    this.options.instance.closing = isClosing;
  }

  async reload(pastCache: boolean): Promise<void> {
    await this.browser.windows.closeChildren();
    await this.browser.page.reload(pastCache);
  }

  saveState(): void {
    try {
      writeWindowState(this.options.dataFolder, this.state);
    } catch (error) {
      report('The place of the window could not be stored:', error);
    }
  }

  private takeBrowser(browser: Browser, server: LocalServer): void {
    const session = new BrowserSession({
      browser,
      setup: this.options.browser,
      origin: server.origin,
      cookie: server.cookie,
      bounds: this.state.main,
      engine: this.engine,
      isClosing: () => this.options.instance.closing,
      waitsForFiles: () => this.pageWaitsForFiles,
      onCrash: after => this.noteCrash(after),
      onClosed: () => this.end(),
      onDevTools: areOpen => this.bridge.send(areOpen ? 'dev-tools-opened' : 'dev-tools-closed'),
      showLog: () => this.host.reveal(logFilePath()).catch(error => report('The log could not be shown:', error)),
    });
    this.session = session;
    const ended = session.ended.then(end => this.browserEnded(end, server));
    session.admission.then(
      () => this.expectPage(),
      () => {}, // told by `ended`
    );
    session.begun.catch(async error => {
      // A browser that ends meanwhile tells so itself.
      const hasEnded = await Promise.race([ended.then(() => true), wait(patience, false, { ref: false })]);
      if (!hasEnded) report('The window could not be set up:', error);
    });
  }

  /** Whoever has an empty window, or none, is told why in the end. */
  private expectPage(patience = patienceWithPage): void {
    setTimeout(() => this.isFirstPage && this.end(this.withoutPage()), patience).unref();
  }

  /** As on computers of schools and hospitals, whose browsers refuse to be led, or to show an address of this computer. */
  private withoutPage(): Error {
    const { program } = this.options.browser;
    return new Error(
      `The browser ${program} does not show Varnel Tarvix. If it is managed by your organization, ask its administrator to allow remote debugging, the address 127.0.0.1 and cookies of this address, or install another browser: Chromium, Chrome or Edge.`,
    );
  }

  /** A click on close before the first page stands ends the browser too, in good order. */
  private browserEnded({ code, lastWords }: BrowserEnd, server: LocalServer): void {
    if (code === 0 || this.isEnding) {
      // Nobody waits for long before an empty window.
      const wasEmpty = this.isFirstPage && !this.isEnding && process.uptime() * 1000 > patience;
      this.end(wasEmpty ? this.withoutPage() : undefined);
      return;
    }
    report(`The browser has ended unexpectedly (${code}).`, lastWords);
    if (Date.now() - this.browserRestartedAt < patience) {
      const { program } = this.options.browser;
      this.end(
        new Error(`The browser ${program} does not stay open. Install it anew, or another one, and start again.`),
      );
      return;
    }
    this.browserRestartedAt = Date.now();
    this.noteCrash('crash');
    this.takeBrowser(new Browser(this.options.browser, server.origin), server);
  }

  private noteCrash(after: 'hang' | 'crash'): void {
    report(`The main window is restarted after a ${after}.`);
    this.engine.pageEnded('crashed');
    this.options.instance.closing = this.isEnding;
    this.pageWaitsForFiles = false;
    this.crashes.push(Date.now());
    this.restartedAfter = after;
  }

  /** What the last project needs may be why the window is restarted. Else that comes back: it may be stimulating somebody. */
  private async shallOpenNothing(): Promise<boolean> {
    const recent = this.crashes.filter(time => Date.now() - time < 60_000);
    return recent.length >= 3 || this.engine.isStuck();
  }

  private async pageStart(): Promise<PageStart> {
    const { restartedAfter } = this;
    this.restartedAfter = undefined;
    const facts: Facts = { ...this.host.facts, lastFolders: this.state.lastFolders };
    if (restartedAfter) {
      facts.restartedAfter = restartedAfter;
      if (await this.shallOpenNothing()) facts.openNothing = true;
    }
    // A later page of the run must not open the file anew, in place of the project that is open by now.
    if (this.isFirstPage) facts.launchFile = this.options.commandLine.files[0];
    this.isFirstPage = false;
    const { dataFolder } = this.options;
    const files = readFirstFiles(this.host, [dataFolder, path.join(dataFolder, 'Projects')]);
    return { facts, load: this.bridge.newLoad(), files };
  }

  private openFromOutside(files: readonly Path[]): void {
    this.session?.begun.then(() => this.browser.windows.raise('1')).catch(() => {});
    for (const filePath of files) this.bridge.send('open-file', { filePath, isTarvixStartingUp: false });
  }

  /** The user's session ends, or somebody ends the program from outside: the page saves without questions. */
  private endSession(): void {
    if (this.isEnding) return; // a closed terminal and a closed session send several signals
    this.isEnding = true;
    if (!this.bridge.connected) {
      this.end();
      return;
    }
    this.refuseFiles();
    this.bridge.send('end-session');
    setTimeout(() => this.end(), patience).unref();
  }

  private async readBounds() {
    return this.browser.windows.readBounds();
  }

  private async closeWindows(): Promise<void> {
    // Without an answer the window went before the program, or hangs: it opens where it did this time.
    const bounds = await Promise.race([this.readBounds().catch(() => undefined), wait(2000)]);
    // A maximised window tells its present size; it shall return to the one before.
    if (bounds)
      this.state.main = bounds.maximised && this.state.main ? { ...this.state.main, maximised: true } : bounds;
    this.state.lastProgramVersion = this.host.facts.build.version;
    this.saveState();
    await this.session?.close();
  }
}
