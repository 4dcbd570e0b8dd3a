/**
 * What may be asked of the computer. "Now" calls have their answer when they return, also in a page; "later" calls
 * answer with a promise. Every failure is a `HostError`.
 */
/** Absolute, with the system's own separators */
export type Path = string;

export interface Host {
  /** Read once, never changes */
  readonly facts: Facts;

  // files: now
  /** Follows links */
  exists(path: Path): boolean;
  /** `undefined` when nothing is there; any other trouble throws. Links are followed unless told otherwise. */
  status(path: Path, links?: 'follow' | 'keep'): Status | undefined;
  /** Names and kinds in the file system's order; links are not followed. */
  list(folder: Path): Entry[];
  /** UTF-8 */
  readText(file: Path): string;
  /** 'new' fails when it exists */
  writeText(file: Path, text: string, how?: 'replace' | 'append' | 'new'): void;
  /**
   * For logs: appends, making the folder when it is missing. A page does not wait: the text is on its way when the call
   * returns, in order with all others, also when the page hangs right after. A failure there is told by the main process.
   */
  addToLog(file: Path, text: string): void;
  /** Content and name are on the disk when it returns */
  flush(path: Path): void;
  /** 'needed' (default): one level, fails when it exists or its parent does not; 'make': neither is a failure */
  makeFolder(folder: Path, parents?: 'needed' | 'make'): void;
  /** Replaces a file at `to` */
  rename(from: Path, to: Path): void;
  /** A file, a link itself, or an empty folder */
  remove(path: Path): void;
  /** Overwrites files; for plug-in folders only */
  copyFolder(from: Path, to: Path): void;
  driveType(path: Path): DriveType;

  // files: later
  /** Any size: legacy projects, release notes */
  loadText(file: Path): Promise<string>;
  /** Replaces; any size: tables, calculations */
  saveText(file: Path, text: string): Promise<void>;
  /** Refuses to overwrite */
  copyFile(from: Path, to: Path): Promise<void>;
  /** Copies and removes when `to` is on another drive */
  moveFolder(from: Path, to: Path): Promise<void>;
  /** With its content */
  removeFolder(folder: Path): Promise<void>;
  /** Bytes, links not followed */
  measure(path: Path, ignoredEndings?: readonly string[]): Promise<number>;
  /** For this user; the folder must exist */
  freeSpace(folder: Path): Promise<{ free: number; size: number }>;
  isZip(file: Path): Promise<boolean>;
  /** Stored, not compressed */
  writeZip(file: Path, entries: readonly { path: Path; name: string }[], run?: LongRun): Promise<void>;
  readZip(file: Path, into: Path, run?: LongRun): Promise<void>;
  /** Fails for a missing path */
  trash(path: Path): Promise<void>;
  /** For the file dialog: with sizes and dates, links followed */
  browse(folder: Path): Promise<Entry[]>;
  /** For the file dialog */
  places(): Promise<{ name: string; path: Path; kind: 'folder' | 'drive' }[]>;

  // the desktop
  /** Selected in the file manager; a missing path shows its nearest folder */
  reveal(path: Path): Promise<void>;
  /** Http, https and mailto only; resolves when handed over */
  openOutside(address: string): Promise<void>;
  /** System clipboard, any size, whichever window has the focus */
  copyText(text: string): Promise<void>;
  /** No sleep while any holder holds */
  holdAwake(holder: string, on: boolean): void;

  // plug-ins
  /** The scripts and data of all plug-ins that there are, in one go. Makes the user's plug-in folders when they are missing. */
  readPlugins(): Promise<PluginFile[]>;
  /** The compiler's messages, one a line */
  compilePlugin(entry: Path, into: Path): Promise<string>;
  /** An address from which the page may load it */
  offerScript(file: Path, digest: string): Promise<string>;
}

export type DriveType = 'internal' | 'external' | 'network' | 'unknown';
/** Milliseconds */
export interface Status {
  kind: 'file' | 'folder' | 'link' | 'other';
  size: number;
  created: number;
  modified: number;
  changed: number;
}
export interface Entry {
  name: string;
  kind: Status['kind'];
  size?: number;
  modified?: number;
}
export interface PluginFile {
  file: Path;
  text: string;
}
export interface LongRun {
  progress?(share: number, entries: number, entriesBegun: number): void;
  cancelled?(): boolean;
}
/** Message as Node.js words it */

/** What a run knows of its computer and itself; read once, never changes. */
export interface Facts {
  system: 'win32' | 'darwin' | 'linux';
  processor: string;
  environment: Partial<
    Record<
      | 'HOME'
      | 'LOCALAPPDATA'
      | 'ProgramData'
      | 'ALLUSERSPROFILE'
      | 'XDG_DATA_HOME'
      | 'XDG_STATE_HOME'
      | 'USER'
      | 'USERNAME',
      string
    >
  >;
  /** The user's documents folder; exists. */
  documents: Path;
  /** Like `documents`, wherever this user has them; they need not exist. */
  desktop: Path;
  downloads: Path;
  /** The folder of the program's package.json. */
  program: Path;
  current: Path;
  /** The start program; its name tells an installed copy from a checkout. */
  executable: Path;
  /** Of the engine service, for debuggers. It starts with the first page, which is told a moment later. */
  processId: number;
  /** Of the Node.js that runs the main process. */
  nodeVersion: string;
  build: { version: string; branchName?: string; buildNumber: string; development: boolean; test: boolean };
  arguments: { suppressDeviceSearch: boolean };
  /** The file the program was started with; only the first page of a run has it. */
  launchFile?: Path;
  logFileName: string;
  /** Of the file dialog. */
  lastFolders: { open?: Path; save?: Path };
  restartedAfter?: 'hang' | 'crash';
  /** After repeated crashes the window starts without a project. */
  openNothing?: true;
}
