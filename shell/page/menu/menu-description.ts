/**
 * The application menu as plain records: what the assembly in the window sends with "set-application-menu" and the shell
 * draws and runs, and with "set-whole-menu" what stands there without a dialog. Handlers stay in the window, which is told the `id` of the chosen item.
 */
export type MenuDescription = readonly MenuItem[];

export interface MenuItem {
  /** "normal" when absent. */
  type?: 'normal' | 'checkbox' | 'separator';
  /** An ampersand stands before the access letter; two are one ampersand. Roles for the clipboard bring their own. */
  label?: string;
  /** Names the item to the window when it is chosen. */
  id?: string;
  /** The name that the item's contributor gave it, for tests and styles: `data-menu-id`. */
  menuId?: string;
  /** What the shell does by itself when the item is chosen. */
  role?: MenuRole;
  submenu?: MenuDescription;
  /** As "CmdOrCtrl+Shift+H". */
  accelerator?: string;
  checked?: boolean;
  enabled?: boolean;
  visible?: boolean;
  acceleratorWorksWhenHidden?: boolean;
  /** It takes the keyboard from a text field: the next keys are meant for what it has begun. */
  endsTyping?: boolean;
  /** It stops something. What is being typed is not handed over first, as half a number that would be given until then. */
  stops?: boolean;
  /** Has put the item in its place already. */
  priority?: number;
}

export type MenuRole = 'cut' | 'copy' | 'paste' | 'selectAll' | 'toggleDevTools' | 'quit';
