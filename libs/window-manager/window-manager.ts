import { getShell } from 'shell/page/current-shell';
import { type CreateWindowOptions, IpcWindowManager, type ReceiveCallbacks, type WindowId } from './ipc-window-manager';
import type { DataRecord } from './window-requests';
import type { WindowBounds } from './window-state';

/** What a child window stands for in the main window. */
export interface WindowTarget {
  /** The kind of window. */
  readonly type: string;
  /** Of one request for a window. */
  readonly windowRequestId: string;
  /** While the window exists. The target sets it when the window was created and clears it when it is cleaned up. */
  readonly id?: WindowId;
  /** Absent until it is known. */
  readonly bounds?: WindowBounds;
  /** It is about to go. */
  readonly waitingForWindowClosing?: boolean;
  cleanUpWindow(): void;
}

export interface MainDataEntry {
  /** Of the child window that sends. */
  id: WindowId;
  callback(record: DataRecord): void;
}

export interface ResizeEntry {
  id: WindowId;
  callback(bounds: WindowBounds): void;
}

/** Windows that hold small models of their own and are fed with records. One manager for each window, on both sides. */
export class WindowManager implements ReceiveCallbacks {
  /** Those that this window has created, in that order. */
  openWindows: WindowTarget[] = [];
  private receiveDataCallbacks: ((record: DataRecord) => void)[] = [];
  private receiveMainDataCallbacks: MainDataEntry[] = [];
  private windowResizedCallbacks: ResizeEntry[] = [];

  constructor(private readonly ipcWindowManager = new IpcWindowManager()) {
    ipcWindowManager.initialiseReceiveCallbacks(this);
  }

  async createWindow(target: WindowTarget, options: CreateWindowOptions): Promise<WindowId> {
    const windowId = await this.ipcWindowManager.createWindow(target.type, target.windowRequestId, options);
    this.openWindows.push(target);
    return windowId;
  }

  /** The target is cleaned up when this resolves. */
  async closeWindow({ id }: WindowTarget): Promise<void> {
    if (id !== undefined) await this.ipcWindowManager.closeWindow(id);
  }

  /** Dropped while there is no window. */
  sendDataToChild({ id }: WindowTarget, record: DataRecord): void {
    if (id !== undefined) this.ipcWindowManager.sendDataToChildWindow(id, record);
  }
  sendDataToMain(record: DataRecord): void {
    this.ipcWindowManager.sendDataToMainWindow(record);
  }
  focusWindow({ id }: WindowTarget): void {
    if (id !== undefined) this.ipcWindowManager.focusWindow(id);
  }
  /** In a child window; it comes as data. */
  requestInitialData(): void {
    this.ipcWindowManager.requestInitialData(getShell().windowId);
  }

  registerDataCallback(callback: (record: DataRecord) => void): void {
    this.receiveDataCallbacks.push(callback);
  }
  unregisterDataCallback(callback: (record: DataRecord) => void): void {
    this.receiveDataCallbacks = withoutFirst(this.receiveDataCallbacks, other => other === callback);
  }
  registerResizeCallback(entry: ResizeEntry): void {
    this.windowResizedCallbacks.push(entry);
  }
  unregisterResizeCallback(entry: ResizeEntry): void {
    this.windowResizedCallbacks = withoutFirst(this.windowResizedCallbacks, isSame(entry));
  }
  registerMainDataCallback(entry: MainDataEntry): void {
    this.receiveMainDataCallbacks.push(entry);
  }
  unregisterMainDataCallback(entry: MainDataEntry): void {
    this.receiveMainDataCallbacks = withoutFirst(this.receiveMainDataCallbacks, isSame(entry));
  }

  readonly receiveData = (record: DataRecord): void => {
    for (const callback of this.receiveDataCallbacks) callback(record);
  };
  readonly receiveMainData = (senderId: WindowId, record: DataRecord): void => {
    for (const { id, callback } of this.receiveMainDataCallbacks) if (id === senderId) callback(record);
  };
  readonly windowResized = (windowId: WindowId, bounds: WindowBounds): void => {
    for (const { id, callback } of this.windowResizedCallbacks) if (id === windowId) callback(bounds);
  };
  /** Whoever closed it. */
  readonly windowClosed = (windowId: WindowId): void => {
    const target = this.openWindows.find(({ id }) => id === windowId);
    this.openWindows = this.openWindows.filter(({ id }) => id !== windowId);
    target?.cleanUpWindow();
  };
}

const isSame =
  <Entry extends MainDataEntry | ResizeEntry>(entry: Entry) =>
  ({ id, callback }: Entry): boolean =>
    id === entry.id && callback === entry.callback;

function withoutFirst<Item>(list: readonly Item[], test: (item: Item) => boolean): Item[] {
  const index = list.findIndex(test);
  return list.filter((_item, i) => i !== index);
}

let windowManager: WindowManager | undefined;

/** The window's. */
export function getWindowManager(): WindowManager {
  windowManager ??= new WindowManager();
  return windowManager;
}
