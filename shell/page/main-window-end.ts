import type { HubEnd, WindowPort } from './messages/window-messages';
import type { Shell } from './shell';
import type { ChildStart } from './windows/child-window';

/** What child windows reach in the main window, which opened them and shares their thread. */
export interface MainWindowEnd {
  readonly hub: HubEnd;
  readonly shell: Shell;
  /** Nothing for a page that was left over or loaded by hand. */
  enter(windowId: string, port: WindowPort): ChildStart | undefined;
  /** As they are now. */
  preferences(): Record<string, unknown>;
  /** Gives the keys of a child window to the main window's menu. */
  installKeys(view: Window): void;
}

type WithEnd = { __varnelMainWindow?: MainWindowEnd };

export function offerMainWindow(end: MainWindowEnd): void {
  (window as WithEnd).__varnelMainWindow = end;
}

export function findMainWindow(): MainWindowEnd | undefined {
  return (window.opener as WithEnd | null)?.__varnelMainWindow;
}
