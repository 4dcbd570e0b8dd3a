/** The page in the main window: brings it up, answers for it where its own thread cannot, and notices when it is gone. */
import { failedStartPage, findStartFailure } from 'shell/host/noted-start';
import type { BrowserSpeaker } from './browser-connection';
import { mainPage } from './local-server';
import { pressedButton } from './pressed-button';

export interface MainPageEvents {
  onLoad(): void;
  /** Its process has ended, and with it the content of all windows. */
  onCrash(): void;
}

export class MainPage {
  private constructor(
    private readonly session: BrowserSpeaker,
    private readonly origin: string,
  ) {}

  static async take(session: BrowserSpeaker, origin: string, events: MainPageEvents): Promise<MainPage> {
    const page = new MainPage(session, origin);
    session.on('Page.javascriptDialogOpening', ({ type }) => {
      // The page wants to be asked before it closes: it stays, saves, and then asks for the end itself.
      session.send('Page.handleJavaScriptDialog', { accept: type !== 'beforeunload' }).catch(() => {});
    });
    session.on('Page.frameNavigated', ({ frame }) => {
      if (frame.parentId) return;
      if (/^(https?|file|data):/.test(frame.url) && !frame.url.startsWith(`${origin}/`))
        void page.leaveForeignPage().catch(() => {});
      else void page.allowVeto();
    });
    session.on('Page.loadEventFired', () => {
      void page.allowVeto();
      events.onLoad();
    });
    session.on('Inspector.targetCrashed', () => events.onCrash());
    await Promise.all([session.send('Page.enable'), session.send('Inspector.enable')]);
    // It may stand already.
    void page.allowVeto();
    return page;
  }

  /** Away from a foreign address, and never back to it. */
  private async leaveForeignPage(): Promise<void> {
    await this.session.send('Page.navigate', { url: `${this.origin}${mainPage}` });
    await this.session.send('Page.resetNavigationHistory');
  }

  /** What went wrong, once the page has started or failed to. Nothing when all is well, or when the page has gone. */
  async findStartFailure(): Promise<string | undefined> {
    return String((await this.evaluate(findStartFailure(mainPage)).catch(() => '')) ?? '') || undefined;
  }

  /** Tells the user that the page did not start. Resolves when it shall be tried again, or when the window is closed. */
  async explainFailedStart(isOpen: () => boolean, showLog: () => Promise<void>): Promise<void> {
    // It may ask to stay and save, but there is nothing to save yet.
    await this.evaluate(`addEventListener('beforeunload', event => event.stopImmediatePropagation(), true)`);
    await this.evaluate(`location.replace('${failedStartPage}')`);
    while ((await pressedButton(async () => this.session, isOpen)) === 'log') await showLog();
  }

  async startAgain(): Promise<void> {
    // A script that arrived damaged would be used for good.
    await this.session.send('Network.clearBrowserCache');
    await this.evaluate(`location.replace('${mainPage}')`);
  }

  async evaluate(expression: string, userGesture = false): Promise<unknown> {
    const { result, exceptionDetails } = await this.session.send('Runtime.evaluate', {
      expression,
      userGesture,
      awaitPromise: true,
      returnByValue: true,
    });
    if (exceptionDetails) throw new Error(exceptionDetails.exception?.description ?? exceptionDetails.text);
    return result.value;
  }

  async reload(pastCache: boolean): Promise<void> {
    await this.session.send('Page.reload', { ignoreCache: pastCache });
  }

  /** Ends the page's process. The browser never answers this call; the crash is told as every other one. */
  crash(): void {
    this.session.send('Page.crash').catch(() => {});
  }

  /** Where the files of a drop lie, which the page itself is not told. `list` is the name of a global array of them. */
  async pathsOf(list: string): Promise<string[]> {
    if (!/^\w+$/.test(list)) throw new Error(`"${list}" is no name of a list.`);
    const count = Number(await this.evaluate(`${list}.length`));
    return Promise.all(
      Array.from({ length: count }, async (_, index) => {
        const { result } = await this.session.send('Runtime.evaluate', { expression: `${list}[${index}]` });
        if (!result.objectId) return '';
        const { path } = await this.session.send('DOM.getFileInfo', { objectId: result.objectId });
        await this.session.send('Runtime.releaseObject', { objectId: result.objectId });
        return path;
      }),
    );
  }

  /** Until a page has had a gesture, the browser closes it without asking, and unsaved work is lost. */
  private async allowVeto(): Promise<void> {
    await this.evaluate('0', true).catch(() => {}); // the page has gone on to the next one
  }
}
