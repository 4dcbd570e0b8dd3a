/** The program's windows as the browser sees them, and what only the browser can do with a window. */
import type { Protocol } from 'puppeteer-core';
import type { BrowserConnection, BrowserSpeaker } from './browser-connection';
import type { Bounds } from './window-state';

type TargetInfo = Protocol.Target.TargetInfo;

export const mainWindowId = '1';
const editingCommands = ['Cut', 'Copy', 'Paste', 'SelectAll'];

/**
 * The browser's events keep `targets` up to date, and the other methods look windows up there.
 * `begin` has to come first: it asks for these events and settles which target is the main window.
 */
export class BrowserWindows {
  private readonly targets = new Map<string, TargetInfo>();
  private readonly waiting = new Set<{ matches(target: TargetInfo): boolean; done(target: TargetInfo): void }>();
  /**
   * Holds promises, so that callers who ask while a session is still being made share it.
   */
  private readonly sessions = new Map<string, Promise<BrowserSpeaker>>();
  /**
   * From the target of a developer tools window to the target it was opened for.
   */
  private readonly ownerOfTools = new Map<string, string>();
  private mainTarget = '';
  /** Each change of the windows, as it happens. */
  onChange: () => void = () => {};

  constructor(private readonly connection: BrowserConnection) {
    // The map is brought up to date first, so that waiters and `onChange` find the new state. A
    // waiter removes itself in `done`, which a Set allows during the loop.
    const keep = ({ targetInfo }: { targetInfo: TargetInfo }) => {
      this.targets.set(targetInfo.targetId, targetInfo);
      for (const waiter of this.waiting) if (waiter.matches(targetInfo)) waiter.done(targetInfo);
      this.onChange();
    };
    connection.on('Target.targetCreated', keep);
    connection.on('Target.targetInfoChanged', keep);
    connection.on('Target.targetDestroyed', ({ targetId }) => {
      this.targets.delete(targetId);
      this.sessions.delete(targetId);
      this.onChange();
    });
  }

  /** The first window of the browser is the main window. */
  async begin(): Promise<BrowserSpeaker> {
    // The browser now reports the targets that exist already as well as later ones, so the first
    // window is found even if it opened before this.
    await this.connection.send('Target.setDiscoverTargets', { discover: true });
    const target = await this.waitFor(() => true);
    this.mainTarget = target.targetId;
    return this.sessionOf(target.targetId);
  }

  get mainIsOpen(): boolean {
    return this.isOpen(this.mainTarget);
  }

  isOpen(targetId: string): boolean {
    return this.targets.has(targetId);
  }

  get mainHasDevTools(): boolean {
    return this.devToolsOf(this.mainTarget) !== undefined;
  }

  /** Also windows that open later. */
  waitFor(matches: (target: TargetInfo) => boolean): Promise<TargetInfo> {
    // Workers, frames and other targets that are no pages are passed over.
    const isMatch = (target: TargetInfo) => target.type === 'page' && matches(target);
    // A Map keeps the place of a key that is set again, so of several matches the one reported
    // first is taken.
    const found = [...this.targets.values()].find(isMatch);
    if (found) return Promise.resolve(found);
    return new Promise(resolve => {
      const waiter = {
        matches: isMatch,
        done: (target: TargetInfo) => {
          this.waiting.delete(waiter);
          resolve(target);
        },
      };
      this.waiting.add(waiter);
    });
  }

  sessionOf(targetId: string): Promise<BrowserSpeaker> {
    const known = this.sessions.get(targetId);
    if (known) return known;
    if (!this.targets.has(targetId)) return Promise.reject(new Error('The window is closed.'));
    const session = this.connection.createSession(targetId);
    this.sessions.set(targetId, session);
    // A failed attempt is forgotten, and the next call tries again. The caller still gets the
    // rejection, as `session` itself is returned.
    session.catch(() => this.sessions.delete(targetId));
    return session;
  }

  /** At any time, also out of minimised. A window that is gone stays so. */
  async raise(windowId: string): Promise<void> {
    await (await this.sessionOf(this.targetOf(windowId))).send('Page.bringToFront');
  }

  /** The browser's own command, which raises genuine clipboard events wherever the focus is. */
  async edit(windowId: string, command: string): Promise<void> {
    if (!editingCommands.includes(command)) throw new Error(`There is no editing command "${command}".`);
    const session = await this.sessionOf(this.targetOf(windowId));
    // The protocol writes its commands with a small first letter: `SelectAll` becomes `selectAll`.
    // The key event names no key and serves only to carry the command.
    const commands = [command.charAt(0).toLowerCase() + command.slice(1)];
    await session.send('Input.dispatchKeyEvent', { type: 'rawKeyDown', commands });
    await session.send('Input.dispatchKeyEvent', { type: 'keyUp' });
  }

  async toggleDevTools(windowId: string): Promise<void> {
    const targetId = this.targetOf(windowId);
    const tools = this.devToolsOf(targetId);
    if (tools) {
      await this.connection.send('Target.closeTarget', { targetId: tools });
      return;
    }
    try {
      const opened = await this.connection.send('Target.openDevTools', { targetId });
      // Lets `devToolsOf` tell the tools of a child window from those of the main window.
      this.ownerOfTools.set(opened.targetId, targetId);
    } catch {
      // An older browser opens them by F12 alone. Without a name the page does not know the key, and leaves it alone.
      const f12 = { windowsVirtualKeyCode: 123, nativeVirtualKeyCode: 123 };
      const session = await this.sessionOf(targetId);
      await session.send('Input.dispatchKeyEvent', { type: 'rawKeyDown', ...f12 });
      await session.send('Input.dispatchKeyEvent', { type: 'keyUp', ...f12 });
    }
  }

  /** Also windows that have no address yet. */
  async closeChildren(isKept: (target: TargetInfo) => boolean = () => false): Promise<void> {
    // Spares the main window, developer tools and whatever `isKept` picks, such as the notice
    // window when a crashed page is loaded again.
    const children = [...this.targets.values()].filter(
      target => target.type === 'page' && target.targetId !== this.mainTarget && !isDevTools(target) && !isKept(target),
    );
    // A window that closes by itself meanwhile makes its command fail; the others are still
    // closed, and the caller gets no error.
    await Promise.allSettled(children.map(({ targetId }) => this.connection.send('Target.closeTarget', { targetId })));
  }

  /**
   * Gives the part of each screen that windows may use, without taskbars and the like. Rejects
   * where the browser does not know the command, so callers need a fallback.
   */
  async readScreens(): Promise<Bounds[]> {
    const { screenInfos } = await (await this.sessionOf(this.mainTarget)).send('Emulation.getScreenInfos');
    return screenInfos.map(screen => ({
      x: screen.availLeft,
      y: screen.availTop,
      width: screen.availWidth,
      height: screen.availHeight,
    }));
  }

  async readBounds(): Promise<Bounds & { maximised: boolean }> {
    const { bounds } = await this.connection.send('Browser.getWindowForTarget', { targetId: this.mainTarget });
    // The protocol marks all these fields as optional, hence the zeros.
    const { left: x = 0, top: y = 0, width = 0, height = 0, windowState } = bounds;
    return { x, y, width, height, maximised: windowState === 'maximized' };
  }

  async setBounds({ x, y, width, height }: Bounds, maximised = false, targetId = this.mainTarget): Promise<void> {
    const { windowId } = await this.connection.send('Browser.getWindowForTarget', { targetId });
    const set = (bounds: Protocol.Browser.Bounds) =>
      this.connection.send('Browser.setWindowBounds', { windowId, bounds });
    // Two commands, because the protocol refuses a maximised state together with a position or
    // size. The plain bounds go first, as those the window returns to when it is no longer
    // maximised.
    await set({ left: x, top: y, width, height });
    if (maximised) await set({ windowState: 'maximized' });
  }

  /** Child windows carry their number in their address. */
  private targetOf(windowId: string): string {
    if (windowId === mainWindowId) return this.mainTarget;
    // `new URL` throws on an address it cannot read, hence the check before it. An address ending
    // in `?window=2` belongs to window `2`.
    const isMeant = ({ url }: TargetInfo) => URL.canParse(url) && new URL(url).searchParams.get('window') === windowId;
    return [...this.targets.values()].find(isMeant)?.targetId ?? '';
  }

  /** The browser does not say whose tools a window holds. Those that were not opened here are the main window's. */
  private devToolsOf(targetId: string): string | undefined {
    // Searches only windows that are open now, so an entry left in `ownerOfTools` by closed tools
    // has no effect.
    const tools = [...this.targets.values()].filter(isDevTools).map(target => target.targetId);
    return tools.find(tool => (this.ownerOfTools.get(tool) ?? this.mainTarget) === targetId);
  }
}

const isDevTools = ({ url }: TargetInfo) => url.startsWith('devtools://');
