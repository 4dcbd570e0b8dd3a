/** The names of what windows and the main process tell each other about windows and about sleep. */
export const kWindowRequests = {
  kCreateWindow: 'createWindow',
  kCreateWindowFinished: 'createWindowFinished',
  kCloseWindow: 'closeWindow',
  kCloseWindowFinished: 'closeWindowFinished',
  kSendDataToChild: 'sendChildWindowData',
  kSendDataToMain: 'sendMainWindowData',
  kWindowResized: 'windowResized',
  kWindowMoved: 'windowMoved',
  kFocusWindow: 'windowFocus',
  kInitialData: 'initialData',
  kBlockPowerSaveMode: 'blockPowerSaveMode',
  kUnblockPowerSaveMode: 'unblockPowerSaveMode',
  kAppSuspend: 'suspend',
  kAppResume: 'resume',
} as const;

/** The child window switches to the other theme. */
export const kThemeToggleDataKey = 'varn-theme-toggle';
export const kInitialDataKey = 'varn-initial-data';

/** What a window that is fed with data asks the main window, at once, about the keys that are pressed in it. */
export interface KeysOfWindow {
  /** What the window shows is not what the main window's commands reach. */
  readonly areMeantForOthers: boolean;
  tellThatNothingWasDone(): void;
}

export interface DataRecord {
  dataKey: string;
  data: unknown;
}
