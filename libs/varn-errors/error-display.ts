/**
 * Where handled errors are shown: the window's notification store and its user-interface store, which stand above this
 * library and give themselves here as they load. Until then errors reach the log and the console alone.
 */
export interface NotificationAction {
  /** `fixup` runs the action and dismisses; `ignore` dismisses; `blur` runs when the user clicks elsewhere. */
  type: 'fixup' | 'ignore' | 'blur';
  text?: string;
  performAction?: () => void;
}

export interface ErrorNotification {
  details: string;
  title: string | undefined;
  actions: readonly NotificationAction[];
  onceOnly: string | undefined;
}

export interface ErrorDisplay {
  showNotification(id: string, options: ErrorNotification): void;
  /** Does nothing when none with the key is shown. */
  takeBackNotification(onceOnly: string): void;
  /** Shows the full error screen; false while the window has no user-interface store. */
  showFatalError(
    title: string,
    message: string,
    projectPaths: string | readonly string[] | undefined,
    description: string | undefined,
  ): boolean;
}

const noDisplay: ErrorDisplay = {
  showNotification: () => {},
  takeBackNotification: () => {},
  showFatalError: () => false,
};

let current: Partial<ErrorDisplay> = {};

export const getErrorDisplay = (): ErrorDisplay => ({ ...noDisplay, ...current });

/** Each store gives its own part. Returns what puts the display before back. */
export function setErrorDisplay(part: Partial<ErrorDisplay>): () => void {
  const before = current;
  current = { ...current, ...part };
  return () => {
    current = before;
  };
}
