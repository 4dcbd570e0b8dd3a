/**
 * The child windows of the program, opened, watched and closed by the main window. Whoever opened one is told of every
 * closing, whatever caused it, and no answer is ever owed, also when the browser opens no window.
 */
import { startOf } from 'shell/host/noted-start';
import { type MessageHub, mainWindowId } from 'shell/page/messages/message-hub';
import type { WindowPort } from 'shell/page/messages/window-messages';
import type { Messages } from 'shell/page/shell';
import { type Bounds, type ChildStart, ChildWindow, type WindowOptions } from './child-window';
import { explainFailedStart, hasLoaded } from './failed-child';
import { fedKinds, proxiedKind, type WindowKind } from './window-kinds';

const lookEvery = 250; // milliseconds
const loadsWithin = 20_000;
/** Pixels. The browser tells only the size of what is in a window. */
const titleBarHeight = 32;
const sideBorders = 8;
const themeToggleKey = 'varn-theme-toggle';

interface DataRecord {
  dataKey: string;
  data: unknown;
}

/** Data for a window whose page has not asked for any yet. */
interface Feed {
  initial: DataRecord | undefined;
  waiting: DataRecord[];
  hasTheme: boolean;
  isOpen: boolean;
}

interface Entry {
  window: ChildWindow;
  feed: Feed;
  start: ChildStart;
  announce(): void;
  loadTimer: ReturnType<typeof setTimeout>;
  /** What its page says of its start is listened to. */
  isFollowed: boolean;
}

interface MainView extends Pick<Window, 'screenX' | 'screenY' | 'outerWidth'> {
  /** Older browsers do not say where it begins. */
  screen: { availLeft?: number; availTop?: number; availWidth: number; availHeight: number };
}

type OpenWindow = (address: string, target: string, features: string) => Window | null;

export class WindowTable {
  private readonly entries = new Map<string, Entry>();
  private lastId = Number(mainWindowId);
  private timer: ReturnType<typeof setInterval> | undefined;

  constructor(
    private readonly hub: MessageHub,
    messages: Messages,
    private readonly mainView: MainView,
    /** The browser's own `window.open` */
    private readonly openWindow: OpenWindow,
    private readonly showLog: () => void,
  ) {
    hub.handle('open-win', (from, options) => this.openProxied(from, options as NativeOptions));
    hub.handle('close-window', (_from, id) => this.close(String(id), 'silently'));
    hub.handle('window-events', (from, event) => this.takeEvent(from, event));
    messages.on('window-announced', id => this.entries.get(String(id))?.announce());
    // Ids of observables begin with the number of the window that reads them.
    hub.handle('observable:', (_from, id, answer) => hub.tell(String(id).split(':')[0], `observable:${id}`, answer));
    hub.handle('theme-change', (_from, themeId) => this.tellProxied('theme-change', themeId));
    hub.handle('createWindow', (from, type, requestId, options) =>
      this.openFed(from, String(type), requestId, options as FedOptions),
    );
    hub.handle('closeWindow', (from, id) => {
      if (this.entries.has(String(id))) this.close(String(id));
      else hub.tell(from, 'closeWindowFinished', id);
    });
    hub.handle('sendChildWindowData', (_from, id, record) => this.feed(String(id), record as DataRecord));
    hub.handle('sendMainWindowData', (_from, id, record) =>
      hub.tell(mainWindowId, 'sendMainWindowData', Number(id), record),
    );
    hub.handle('initialData', (_from, id) => this.openFeed(String(id)));
  }

  /** For the first script of a child's page; nothing for a page that was left over or loaded by hand. */
  enter(id: string, port: WindowPort): ChildStart | undefined {
    const entry = this.entries.get(id);
    if (entry) this.hub.add(id, port);
    return entry?.start;
  }

  /** The window with the focus; the main window when none has it. */
  focused(): string {
    for (const [id, { window }] of this.entries) if (window.hasFocus()) return id;
    return mainWindowId;
  }

  closeAll(): void {
    for (const id of [...this.entries.keys()]) this.close(id);
  }

  private openProxied(from: string, options: NativeOptions): string {
    const id = String(++this.lastId);
    const additional = options.webPreferences?.additionalArguments ?? options.additionalArguments ?? [];
    if (!this.open(id, from, proxiedKind, options, additional)) throw new Error('The browser opened no window.');
    return id;
  }

  private openFed(from: string, type: string, requestId: unknown, options: FedOptions = {}): void {
    const id = ++this.lastId;
    const kind = fedKinds.get(type);
    if (!kind) console.error(`There is no window of the type "${type}".`);
    const { bounds, title, backgroundColor, initialData } = options;
    const isOpen = kind && this.open(String(id), from, kind, { ...bounds, title, backgroundColor }, [], initialData);
    this.hub.tell(from, 'createWindowFinished', requestId, id);
    if (!isOpen) this.hub.tell(from, 'closeWindowFinished', id);
  }

  private open(
    id: string,
    owner: string,
    kind: WindowKind,
    options: WindowOptions,
    args: readonly string[],
    initial?: DataRecord,
  ): boolean {
    const { width = kind.width, height = kind.height } = options;
    const room = this.findRoom(width, height);
    const { x = room.x, y = room.y } = options;
    const [left, top, ...size] = [x, y, width, height].map(Math.round);
    const place = `left=${left},top=${top},width=${size[0]},height=${size[1]}`;
    const view = this.openWindow(addressOf(kind, id), '_blank', `popup,${place}`);
    if (!view) return false;
    const feed: Feed = { initial: structuredClone(initial), waiting: [], hasTheme: false, isOpen: false };
    let announce = () => {};
    const announced = new Promise<void>(resolve => {
      announce = resolve;
    });
    const start: ChildStart = {
      id,
      arguments: [...args],
      title: options.title ?? '',
      backgroundColor: options.backgroundColor ?? '',
      announced,
      takesTheme: () => {
        feed.hasTheme = true;
      },
      leaves: () => void setTimeout(() => this.look(), 50),
    };
    const window = new ChildWindow(id, owner, kind, { ...options, x, y, width, height }, view);
    this.entries.set(id, { window, feed, start, announce, loadTimer: this.limitLoading(id), isFollowed: false });
    this.timer ??= setInterval(() => this.look(), lookEvery);
    // Behind the answer on the same road: when it arrives, the owner listens to the new window.
    queueMicrotask(() => this.hub.tell(mainWindowId, 'window-announced', id));
    return true;
  }

  /**
   * Beside the main window, below the child windows that stand there, or in the next column to the left where the screen
   * ends. When it is full, over the first one.
   */
  private findRoom(width: number, height: number): { x: number; y: number } {
    const { screenX, screenY, outerWidth, screen } = this.mainView;
    const { availLeft = 0, availTop = 0, availWidth, availHeight } = screen;
    const first = { x: Math.min(screenX + outerWidth, availLeft + availWidth - width), y: screenY };
    const others = [...this.entries.values()].map(({ window }) => ({ ...window.options, ...window.bounds }) as Bounds);
    for (let { x } = first; x >= availLeft; x -= width + sideBorders) {
      for (let { y } = first; y + height <= availTop + availHeight; ) {
        const inTheWay = others.find(
          other =>
            other.x < x + width &&
            x < other.x + other.width &&
            other.y < y + height + titleBarHeight &&
            y < other.y + other.height + titleBarHeight,
        );
        if (!inTheWay) return { x, y };
        y = inTheWay.y + inTheWay.height + titleBarHeight;
      }
    }
    return first;
  }

  private limitLoading(id: string): Entry['loadTimer'] {
    return setTimeout(() => {
      console.error(`The window ${id} did not load in time and is closed.`);
      this.close(id);
    }, loadsWithin);
  }

  private look(): void {
    for (const [id, entry] of this.entries) {
      const { window } = entry;
      const changes = window.look(performance.now());
      if (!window.hasLoaded && !entry.isFollowed) this.followStart(entry);
      if (changes.includes('closed')) this.forget(id);
      else if (changes.length && window.bounds) this.tellBounds(window, window.bounds, changes.includes('resized'));
    }
  }

  /** A page whose scripts fail would leave the window empty. */
  private followStart(entry: Entry): void {
    const { id, kind, view } = entry.window;
    if (!hasLoaded(view, kind.page)) return;
    entry.isFollowed = true;
    startOf(view).catch(async error => {
      console.error(`The window ${id} did not start.`, error);
      clearTimeout(entry.loadTimer);
      await explainFailedStart(view, this.showLog);
      entry.isFollowed = false;
      entry.feed.isOpen = false;
      entry.loadTimer = this.limitLoading(id);
      view.location.replace(addressOf(kind, id));
    });
  }

  private tellBounds({ id, kind, owner }: ChildWindow, bounds: Bounds, isResized: boolean): void {
    if (kind.isProxied) this.hub.tell(owner, `window-events:${id}`, { type: 'position-changed', bounds });
    else this.hub.tell(owner, isResized ? 'windowResized' : 'windowMoved', Number(id), bounds);
  }

  private takeEvent(from: string, event: unknown): void {
    const entry = this.entries.get(from);
    if (!entry) return;
    if ((event as { type?: unknown })?.type === 'load-complete') this.hasLoaded(entry);
    this.hub.tell(entry.window.owner, `window-events:${from}`, event);
  }

  private hasLoaded(entry: Entry): void {
    clearTimeout(entry.loadTimer);
    entry.window.hasLoaded = true;
  }

  private feed(id: string, record: DataRecord): void {
    const feed = this.entries.get(id)?.feed;
    if (!feed) return;
    if (feed.isOpen) this.hub.tell(id, 'sendChildWindowData', record);
    // Before the page has taken its theme, it will take the newest one.
    else if (feed.hasTheme || record.dataKey !== themeToggleKey) feed.waiting.push(structuredClone(record));
  }

  private openFeed(id: string): void {
    const entry = this.entries.get(id);
    if (!entry) return;
    this.hasLoaded(entry);
    const { feed } = entry;
    feed.isOpen = true;
    for (const record of [feed.initial, ...feed.waiting.splice(0)]) {
      if (record) this.hub.tell(id, 'sendChildWindowData', record);
    }
  }

  private tellProxied(name: string, ...args: unknown[]): void {
    for (const [id, { window }] of this.entries) if (window.kind.isProxied) this.hub.tell(id, name, ...args);
  }

  /** 'silently': its owner asked for it and needs no message; only proxied windows are closed so. */
  private close(id: string, how?: 'silently'): void {
    const entry = this.entries.get(id);
    if (!entry) return;
    entry.window.close();
    this.forget(id, how);
  }

  private forget(id: string, how?: 'silently'): void {
    const entry = this.entries.get(id);
    if (!entry) return;
    clearTimeout(entry.loadTimer);
    this.entries.delete(id);
    this.hub.remove(id);
    if (!this.entries.size) {
      clearInterval(this.timer);
      this.timer = undefined;
    }
    const { kind, owner } = entry.window;
    if (!kind.isProxied) this.hub.tell(owner, 'closeWindowFinished', Number(id));
    else if (!how) this.hub.tell(owner, `window-events:${id}`, { type: 'closed' });
  }
}

const addressOf = ({ page }: WindowKind, id: string): string => `${page}?window=${id}`;

/** Of a native window; what is not named here is taken and ignored. */
interface NativeOptions extends WindowOptions {
  additionalArguments?: string[];
  webPreferences?: { additionalArguments?: string[] };
}

interface FedOptions {
  bounds?: Partial<Bounds>;
  title?: string;
  backgroundColor?: string;
  initialData?: DataRecord;
}
