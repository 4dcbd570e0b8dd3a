/** The interfaces through which any part of the program adds to menus and toolbars. */
import { register } from 'libs/factory';

/** An item of the application menu, as its contributor gives it. Items under equal labels merge. */
export interface MenuItemTemplate {
  /** "normal" when absent. */
  type?: 'normal' | 'checkbox' | 'separator';
  /** With an ampersand before the access letter. */
  label?: string;
  id?: string;
  /** Done by the desktop shell itself. */
  role?: 'cut' | 'copy' | 'paste' | 'selectAll' | 'toggleDevTools' | 'quit';
  submenu?: MenuItemTemplate[];
  accelerator?: string;
  /** Its key where an item before it in the menu has its `accelerator`; without one it loses its key then. */
  otherAccelerator?: string;
  checked?: boolean;
  enabled?: boolean;
  visible?: boolean;
  acceleratorWorksWhenHidden?: boolean;
  /** It takes the keyboard from a text field: the next keys are meant for what it has begun. */
  endsTyping?: boolean;
  /** It stops something. What is being typed is not handed over first, as half a number that would be given until then. */
  stops?: boolean;
  /** Lower ones stand first; those without one come last. */
  priority?: number;
  click?(): void;
}

export interface ContextMenuEntry {
  label: string;
  ariaLabel: string;
  enabled: boolean;
  callback?(): void;
  checked?: boolean;
  isSeparator?: boolean;
  childrenItems?: ContextMenuEntry[];
  /** Opens the submenu beside the entry. */
  expandChildren?: boolean;
}

export const IContextMenuProvider = register<unknown, { contextMenuItems(context: object): ContextMenuEntry[] }>(
  'IContextMenuProvider',
);

export const IMenuProvider = register<unknown, { readonly menuItems: MenuItemTemplate[] }>('IMenuProvider');

export const IToolbarButton = register<
  unknown,
  {
    /** "top" when absent. */
    readonly location?: 'top' | 'bottom';
    readonly order: number;
    readonly icon: string;
    readonly tooltip: string;
    readonly isOn: boolean;
    onClick(): void;
  }
>('IToolbarButton');

export const IView = register('IView');
