import { getActiveThemeId } from 'app/theme/active-theme';
import type { ThemeId } from 'app/theme/theme-interfaces';
import 'libs/components/text/fonts';
import { MinimalUIStore } from 'libs/varn-state/minimal-ui-store';
import { setMinimalUIStore } from 'libs/varn-state/minimal-ui-store-access';
import { ThemeProvider } from 'libs/varn-styled-components';
import { runInAction } from 'mobx';
import { observer } from 'mobx-react-lite';
import type { ReactElement } from 'react';
import { createRoot } from 'react-dom/client';
import { kCommandByKey } from 'shell/page/keys/command-by-key';
import { getWindowManager } from '../window-manager';
import { type DataRecord, type KeysOfWindow, kThemeToggleDataKey } from '../window-requests';
import { makeProxyModel } from './proxy-models';

/** Shows the view of a window that is fed with data, in the theme of the main window, and asks for what it begins with. */
export function startFedPage(view: ReactElement, onData?: (record: DataRecord) => void): void {
  const store = new MinimalUIStore();
  runInAction(() => {
    store.themeId = getActiveThemeId() as ThemeId;
  });
  setMinimalUIStore(store);
  const windowManager = getWindowManager();
  windowManager.registerDataCallback(record => {
    if (record.dataKey === kThemeToggleDataKey) store.toggleTheme();
    else onData?.(record);
  });
  const main = window.opener as Window | null;
  if (main) passKeysOn(main);
  const Page = observer(() => <ThemeProvider theme={store.theme}>{view}</ThemeProvider>);
  const place = document.getElementById('reactMain');
  if (place) createRoot(place).render(<Page />);
  windowManager.requestInitialData();
}

/**
 * The system gives the keyboard to every window that opens, and to every one that is moved. Only a menu has use for it here: all
 * other keys do what they do in the main window, where what is typed goes into the field that has the focus. But who has clicked
 * on this window means what it shows: where commands would reach something else, its keys do nothing.
 */
function passKeysOn(main: Window): void {
  const passOn = (event: KeyboardEvent): boolean => {
    const sameKey = new KeyboardEvent(event.type, event);
    // It was pressed when it was, and not when it is passed on.
    Object.defineProperty(sameKey, 'timeStamp', { value: event.timeStamp });
    return (main.document.activeElement ?? main.document.body).dispatchEvent(sameKey);
  };
  const keys = makeProxyModel<KeysOfWindow>();
  let isClicked = false;
  window.addEventListener('pointerdown', () => {
    isClicked = true;
  });
  // Who comes back from another program still means it; who was in the main window does not.
  const forgetClick = () => {
    isClicked = false;
  };
  main.addEventListener('focus', forgetClick);
  window.addEventListener('pagehide', () => main.removeEventListener('focus', forgetClick));
  const stayHere = () => isClicked && keys.areMeantForOthers;
  window.addEventListener(kCommandByKey, event => {
    if (!stayHere()) return;
    event.preventDefault();
    keys.tellThatNothingWasDone();
  });
  // Escape closes what is open there as it comes up.
  window.addEventListener('keyup', event => event.target === document.body && !stayHere() && passOn(event));
  window.addEventListener('keydown', event => {
    if (event.defaultPrevented || event.target !== document.body || stayHere()) return;
    event.preventDefault();
    const field = main.document.activeElement;
    if (!passOn(event) || event.ctrlKey || event.altKey || event.metaKey) return;
    // The commands below write into the field that was used last, also when it was left.
    if (!field?.matches('input, textarea, [contenteditable]')) return;
    // No event made by a script writes into a field.
    if (event.key === 'Backspace') main.document.execCommand('delete');
    else if (event.key.length === 1) main.document.execCommand('insertText', false, event.key);
  });
}
