import { getShell } from 'shell/page/current-shell';
import type { Messages } from 'shell/page/shell';
import { type DataRecord, kWindowRequests } from './window-requests';
import type { WindowBounds } from './window-state';

export type WindowId = number | string;

export interface CreateWindowOptions {
  /** Where the window was; absent the first time. */
  bounds?: WindowBounds;
  title: string;
  /** As hexadecimal digits. */
  backgroundColor: string;
  theme: string;
  /** Reaches the window when it asks for it. */
  initialData: DataRecord;
}

export interface ReceiveCallbacks {
  receiveData(record: DataRecord): void;
  receiveMainData(senderId: WindowId, record: DataRecord): void;
  /** Also after a move. */
  windowResized(windowId: WindowId, bounds: WindowBounds): void;
  windowClosed(windowId: WindowId): void;
}

/** Passes the messages of one channel on, from `setup` to `clear`. */
export class IpcListener {
  private stop: (() => void) | undefined;

  constructor(
    private readonly channel: string,
    private readonly messageReceiver: Pick<Messages, 'on'>,
    // biome-ignore lint/suspicious/noExplicitAny: each channel carries arguments of its own
    public doFunc?: (...args: any[]) => void,
  ) {}

  readonly do = (...args: unknown[]): void => this.doFunc?.(...args);

  setup(): void {
    this.stop ??= this.messageReceiver.on(this.channel, this.do);
  }

  clear(): void {
    this.stop?.();
    this.stop = undefined;
  }
}

/** On this window's own messages. */
export class IpcRendererListener extends IpcListener {
  // biome-ignore lint/suspicious/noExplicitAny: as above
  constructor(channel: string, doFunc?: (...args: any[]) => void) {
    super(channel, getShell().messages, doFunc);
  }
}

/** Carries what the window manager asks. It listens for an answer before it asks. */
export class IpcWindowManager {
  createWindow(type: string, requestId: string, options: CreateWindowOptions): Promise<WindowId> {
    return new Promise(resolve => {
      const listener = new IpcRendererListener(
        kWindowRequests.kCreateWindowFinished,
        (answeredId: string, windowId: WindowId) => {
          if (answeredId !== requestId) return;
          listener.clear();
          resolve(windowId);
        },
      );
      listener.setup();
      getShell().messages.send(kWindowRequests.kCreateWindow, type, requestId, options);
    });
  }

  closeWindow(windowId: WindowId): Promise<void> {
    return new Promise(resolve => {
      const listener = new IpcRendererListener(kWindowRequests.kCloseWindowFinished, (closedId: WindowId) => {
        if (closedId !== windowId) return;
        listener.clear();
        resolve();
      });
      listener.setup();
      getShell().messages.send(kWindowRequests.kCloseWindow, windowId);
    });
  }

  sendDataToChildWindow(windowId: WindowId, record: DataRecord): void {
    getShell().messages.send(kWindowRequests.kSendDataToChild, windowId, record);
  }
  sendDataToMainWindow(record: DataRecord): void {
    const { messages, windowId } = getShell();
    messages.send(kWindowRequests.kSendDataToMain, windowId, record);
  }
  focusWindow(windowId: WindowId): void {
    getShell().messages.send(kWindowRequests.kFocusWindow, windowId);
  }
  requestInitialData(windowId: WindowId): void {
    getShell().messages.send(kWindowRequests.kInitialData, windowId);
  }

  initialiseReceiveCallbacks(callbacks: ReceiveCallbacks): void {
    const { receiveData, receiveMainData, windowResized, windowClosed } = callbacks;
    for (const listener of [
      new IpcRendererListener(kWindowRequests.kSendDataToChild, receiveData),
      new IpcRendererListener(kWindowRequests.kSendDataToMain, receiveMainData),
      new IpcRendererListener(kWindowRequests.kWindowResized, windowResized),
      new IpcRendererListener(kWindowRequests.kWindowMoved, windowResized),
      new IpcRendererListener(kWindowRequests.kCloseWindowFinished, windowClosed),
    ]) {
      listener.setup();
    }
  }
}
