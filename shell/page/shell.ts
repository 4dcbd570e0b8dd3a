/** What a page has of the desktop shell: its computer, messages between windows, dialogs, shortcuts and its own window. */
import type { Host, Path } from 'shell/host/host';

export interface Shell {
  readonly host: Host;
  readonly messages: Messages;
  /** "1" is the main window. */
  readonly windowId: string;
  /** Of a child window. */
  readonly arguments: readonly string[];
  readonly dialogs: Dialogs;
  readonly shortcuts: Shortcuts;
  /** As a click on the window's close button. */
  close(): void;
  /** Main window: ends the program without a question. */
  destroy(): Promise<void>;
  reload(pastCache?: boolean): Promise<void>;
  /** The main page is about to be loaded again, which needs no question. */
  readonly isReloading: boolean;
}

/** Messages between windows and with the main process. `send` never runs a listener inside the call. */
export interface Messages {
  send(name: string, ...args: unknown[]): void;
  /** Rejects with the receiver's error. */
  request(name: string, ...args: unknown[]): Promise<unknown>;
  /**
   * From a child window, answered before it returns: by the main window's listener of "win-request:" and the child's id,
   * which gets one argument, the pair of a text and the record. Throws when there is none.
   */
  requestNow(name: 'win-request', record: unknown): unknown;
  /** A request's answer is its first listener's result. Returns what ends the listening. */
  on(name: string, listener: (...args: unknown[]) => unknown): () => void;
  once(name: string, listener: (...args: unknown[]) => void): () => void;
}

export interface MessageBox {
  type: 'info' | 'warning' | 'error';
  title: string;
  message: string;
  detail?: string;
  buttons: string[];
  defaultId?: number;
  cancelId?: number;
}

export interface FileDialog {
  title?: string;
  filters?: { name: string; extensions: string[] }[];
  /** Without a filter of their own. A file to save keeps one that is typed. */
  otherExtensions?: string[];
  defaultPath?: string;
}

export interface Dialogs {
  /** True from a request on until the last answer. */
  readonly isOpen: boolean;
  /** The index of the pressed button. */
  messageBox(box: MessageBox): Promise<number>;
  errorBox(title: string, message: string): Promise<void>;
  /** No path when cancelled. */
  openFile(dialog: FileDialog & { multiple?: boolean; buttonLabel?: string }): Promise<{ filePaths: Path[] }>;
  saveFile(dialog: FileDialog): Promise<{ filePath?: Path }>;
}

/** Keys that give a "ShortcutEvent" message. Modifier bits: Alt 1, CmdOrCtrl 2, Shift 4. */
export interface Shortcuts {
  /** False for a combination that a menu item has. */
  registerLocalShortcut(modifierBits: number, keyCode: string): boolean;
  unregisterLocalShortcut(modifierBits: number, keyCode: string): void;
  disposeAllLocalShortcuts(): void;
  /** From here on a menu item's combination gives a "ShortcutEvent" and runs no item. */
  registerAcceleratorShortcutsAsLocal(): void;
  unregisterAcceleratorShortcutsAsLocal(): void;
}
