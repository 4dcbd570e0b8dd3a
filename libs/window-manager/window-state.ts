/*
 * Opens child windows through the shell and keeps the state of each: whether it has loaded or
 * closed, and where it stands. `openWindow` packs the component path and theme into an argument,
 * waits for the shell's id and builds a `WindowState` with it. From then on a `ProxyState` answers
 * the child's requests from the model, while events on the window's own channel drive the state.
 * Closing from here and a closed event both end in `dispose`, which takes effect once and releases
 * everyone who waits.
 */
import { getActiveTheme, getActiveThemeId } from 'app/theme/active-theme';
import { rgbStringToRgb, rgbToHex } from 'libs/color/utility';
import { log } from 'libs/varn-log/log';
import { action, observable, observableRef } from 'mobx';
import { getShell } from 'shell/page/current-shell';
import { ChannelListeners } from './channel-listeners';
import {
  type ChildWindowInitilizationState,
  createWindowEventsChannelName,
  kChildWindowInitilizationStatePrefix,
  kCloseWindowChannel,
  kOpenWindowChannel,
  MainWindowEventType,
  WindowEvent,
} from './proxy-protocol';
import { ProxyState } from './proxy-state';

/** Of the window's content, in pixels. */
export interface WindowBounds {
  x?: number;
  y?: number;
  width?: number;
  height?: number;
}

/** As desktop shells take them; ours uses the sizes, the places, the background and the arguments. */
export interface NativeWindowOptions extends WindowBounds {
  minWidth?: number;
  minHeight?: number;
  backgroundColor?: string;
  webPreferences?: { additionalArguments?: readonly string[]; [setting: string]: unknown };
  [option: string]: unknown;
}

/** One opening of a child window, from the moment that it has an id. */
export class WindowState {
  @observable accessor loaded = false;
  @observable accessor closed = false;
  @observableRef accessor bounds: WindowBounds;
  private readonly proxyModelHandler: ProxyState;
  private readonly listeners = new ChannelListeners();
  private stateResolvers: (() => void)[] = [];
  private closeResolvers: (() => void)[] = [];

  constructor(
    readonly winId: string,
    readonly rootModel: object,
    readonly component: string,
    { x, y, width, height }: WindowBounds,
  ) {
    // Picks the four fields, because `openWindow` passes its whole options and things like
    // `minWidth` are no bounds.
    this.bounds = { x, y, width, height };
    this.proxyModelHandler = new ProxyState(winId, rootModel);
    this.listeners.registerListener(createWindowEventsChannelName(winId), event => this.takeEvent(event));
  }

  /** Also ends when the window closes before it has loaded. */
  waitForWindowToLoad(): Promise<void> {
    return this.loaded ? Promise.resolve() : new Promise(resolve => this.stateResolvers.push(resolve));
  }

  waitForClose(): Promise<void> {
    return this.closed ? Promise.resolve() : new Promise(resolve => this.closeResolvers.push(resolve));
  }

  async closeWindow(): Promise<void> {
    if (this.closed) return;
    // Comes before the request, so waiters are released and the child's requests fail without
    // waiting for the shell. A window that is already closed sends nothing.
    this.dispose();
    await getShell().messages.request(kCloseWindowChannel, this.winId);
  }

  @action cacheWindowPosition(bounds: WindowBounds): void {
    this.bounds = bounds;
  }

  @action markLoaded(): void {
    this.loaded = true;
    // `splice(0)` empties the list while handing it over, so a second load event resolves nobody
    // twice.
    for (const resolve of this.stateResolvers.splice(0)) resolve();
  }

  /** The window is gone, or is about to go. */
  @action dispose(): void {
    if (this.closed) return;
    this.listeners.dispose();
    this.proxyModelHandler.dispose();
    // Releases those who wait for loading. `loaded` is then true even if the window never loaded,
    // so `closed` has to be checked as well.
    this.markLoaded();
    // Resolving only queues the waiters' next steps, so they already find `closed` true.
    for (const resolve of this.closeResolvers.splice(0)) resolve();
    this.closed = true;
  }

  private takeEvent(event: unknown): void {
    const { success, data, error } = WindowEvent.safeParse(event);
    if (!success) log(`An event of the window ${this.winId} is not known: ${error.message}`);
    else if (data.type === MainWindowEventType.LoadComplete) this.markLoaded();
    else if (data.type === MainWindowEventType.Closed) this.dispose();
    else this.cacheWindowPosition(data.bounds);
  }
}

/** Opens a window that renders a component against a model of this one. */
export async function openWindow(
  componentPath: string,
  model: object,
  options: NativeWindowOptions = {},
): Promise<WindowState> {
  const start: ChildWindowInitilizationState = { componentPath, themeId: getActiveThemeId() };
  // Encoding keeps quotes and spaces out of the argument: "modules/panel" with its quotes becomes
  // %22modules%2Fpanel%22.
  const argument = `${kChildWindowInitilizationStatePrefix}${encodeURIComponent(JSON.stringify(start))}`;
  const { webPreferences } = options;
  // The caller's options override the defaults above them. `webPreferences` comes after the spread
  // and is merged, otherwise the caller's would replace it whole and the start argument would be
  // lost.
  const windowId = await getShell().messages.request(kOpenWindowChannel, {
    autoHideMenuBar: true,
    minimizable: false,
    fullscreenable: false,
    frame: false,
    backgroundColor: rgbToHex(rgbStringToRgb(getActiveTheme().background)),
    ...options,
    webPreferences: {
      nodeIntegration: true,
      nodeIntegrationInWorker: true,
      contextIsolation: false,
      ...webPreferences,
      additionalArguments: [argument, ...(webPreferences?.additionalArguments ?? [])],
    },
  });
  return new WindowState(String(windowId), model, componentPath, options);
}
