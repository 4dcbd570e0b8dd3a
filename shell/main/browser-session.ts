/** One life of the browser: its windows, the main page in it, and what is done when that page hangs or crashes. */
import { report } from 'shell/host/report';
import type { Browser, BrowserEnd, BrowserSetup } from './browser';
import type { BrowserConnection } from './browser-connection';
import { BrowserWindows } from './browser-windows';
import type { EngineServiceRoad } from './engine-road';
import { HangWatch } from './hang-watch';
import { noticePage } from './local-server';
import { MainPage } from './main-page';
import { NoticeWindow } from './notice-window';
import { placeOnScreen, type WindowPlace } from './window-state';

export interface BrowserSessionOptions {
  /** Just started */
  browser: Browser;
  setup: BrowserSetup;
  origin: string;
  cookie: { name: string; value: string };
  bounds: WindowPlace | undefined;
  /** The page is gone with its process; it is loaded again as soon as this returns. */
  onCrash(after: 'hang' | 'crash'): void;
  /** The main window is closed, and nobody asked the page. */
  onClosed(): void;
  onDevTools(areOpen: boolean): void;
  showLog(): Promise<void>;
  engine: Pick<EngineServiceRoad, 'whenAnswering' | 'whenFilesGetOn' | 'isStuck' | 'isStimulating' | 'stopStimuli'>;
  /** The page has begun to end the program. */
  isClosing(): boolean;
  /** The page lets the user do nothing before its files have got on. */
  waitsForFiles(): boolean;
}

export class BrowserSession {
  readonly ended: Promise<BrowserEnd>;
  /** Resolves when the browser holds the run's secret, and may ask for pages. */
  readonly admission: Promise<void>;
  /** Settles when the main window stands. */
  readonly begun: Promise<void>;
  private readonly browser: Browser;
  private parts:
    | { connection: BrowserConnection; windows: BrowserWindows; page: MainPage; watch: HangWatch }
    | undefined;
  private notice: NoticeWindow | undefined;
  private restartAsked = false;
  private devToolsWereOpen = false;
  private followsStart = false;

  constructor(private readonly options: BrowserSessionOptions) {
    this.browser = options.browser;
    this.ended = this.browser.ended;
    this.admission = this.admit();
    this.admission.catch(() => {}); // told by `ended`
    this.begun = this.begin();
    this.ended.then(() => this.parts?.watch.stop());
  }

  get windows(): BrowserWindows {
    return this.running.windows;
  }

  get page(): MainPage {
    return this.running.page;
  }

  /** Closes all windows, whatever they show, and resolves when the main window is gone. The browser ends after that. */
  async close(): Promise<void> {
    this.parts?.watch.stop();
    const isGone = this.waitForMainWindow();
    this.browser.connection.send('Browser.close').catch(() => {});
    const patience = setTimeout(() => this.browser.kill(), 5000);
    void this.ended.then(() => clearTimeout(patience));
    await Promise.race([isGone, this.ended]);
  }

  private async waitForMainWindow(): Promise<void> {
    const windows = this.parts?.windows;
    if (!windows) await this.ended;
    else if (windows.mainIsOpen) {
      await new Promise<void>(done => {
        windows.onChange = () => !windows.mainIsOpen && done();
      });
    }
  }

  private get running() {
    if (!this.parts) throw new Error('The browser has not started yet.');
    return this.parts;
  }

  private async admit(): Promise<void> {
    const { origin, cookie } = this.options;
    const secret = { ...cookie, url: origin, httpOnly: true, sameSite: 'Strict' as const };
    await this.browser.connection.send('Storage.setCookies', { cookies: [secret] });
  }

  private async begin(): Promise<void> {
    const { origin, onClosed } = this.options;
    const { connection } = this.browser;
    const windows = new BrowserWindows(connection);
    const session = await windows.begin();
    const page = await MainPage.take(session, origin, {
      onLoad: () => {
        this.parts?.watch.reset();
        void this.followStart();
      },
      onCrash: () => void this.restartPage(),
    });
    const watch = new HangWatch({
      ask: () => {
        const { engine, isClosing, waitsForFiles } = this.options;
        // Everybody else goes on while a drive is late.
        const needsFiles = isClosing() || waitsForFiles();
        return Promise.all([page.evaluate('1'), engine.whenAnswering(), needsFiles && engine.whenFilesGetOn()]);
      },
      isPaused: () => windows.mainHasDevTools,
      onChange: hangs => void (hangs ? this.askAboutHang() : this.notice?.close()),
    });
    this.parts = { connection, windows, page, watch };
    void this.followStart(); // it may have loaded already
    windows.onChange = () => {
      if (!windows.mainIsOpen) onClosed();
      if (windows.mainHasDevTools === this.devToolsWereOpen) return;
      this.devToolsWereOpen = windows.mainHasDevTools;
      this.options.onDevTools(this.devToolsWereOpen);
    };
    await Promise.all([
      this.admission,
      connection.send('Browser.setDownloadBehavior', { behavior: 'deny' }),
      this.placeWindow(windows),
    ]);
  }

  private async placeWindow(windows: BrowserWindows): Promise<void> {
    const screens = await windows.readScreens().catch(() => []); // an older browser does not tell
    const { maximised, ...bounds } = placeOnScreen(this.options.bounds, screens);
    await windows.setBounds(bounds, maximised);
  }

  /** A page whose scripts fail would leave the window empty. */
  private async followStart(): Promise<void> {
    if (!this.parts || this.followsStart) return;
    this.followsStart = true;
    const { windows, page } = this.parts;
    const failure = await page.findStartFailure();
    if (failure) {
      report('The main window did not start.', failure);
      await page
        .explainFailedStart(() => windows.mainIsOpen, this.options.showLog)
        .catch(error => report('The user was not told of it:', error));
    }
    this.followsStart = false;
    if (failure && windows.mainIsOpen) await page.startAgain().catch(() => {}); // it may close just then
  }

  private async askAboutHang(): Promise<void> {
    const { connection, windows, page, watch } = this.running;
    const { setup, origin, engine, isClosing } = this.options;
    const isStuck = await engine.isStuck();
    if (!watch.isHanging) return; // it has answered meanwhile
    const explanation = isClosing() ? '#closing' : isStuck ? '#engine' : '';
    report(isStuck ? 'The engine service or a drive does not respond.' : 'The main window does not respond.');
    const address = `${origin}${noticePage}${explanation}`;
    this.notice = new NoticeWindow({ connection, setup, windows }, address, engine);
    if (!(await this.notice.ask())) return watch.goOnWaiting();
    // Another window would only have to be closed again.
    if (isClosing()) return this.options.onClosed();
    this.restartAsked = true;
    page.crash();
  }

  private async restartPage(): Promise<void> {
    const { windows, page, watch } = this.running;
    const after = this.restartAsked ? 'hang' : 'crash';
    this.restartAsked = false;
    watch.reset();
    this.options.onCrash(after);
    await windows.closeChildren(({ url }) => url.includes(noticePage));
    await page.reload(false);
  }
}
