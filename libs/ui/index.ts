/** The interfaces through which any part of the program adds to menus and toolbars. */
import type { ContextMenuItem } from 'libs/components/context-menu/context-menu-item';
import { register } from 'libs/factory';
import type { MenuItemTemplate } from 'libs/service-api/service-api-interfaces';

export type { MenuItemTemplate };
export type ContextMenuEntry = ContextMenuItem;

/**
 * The context is typed as a bare object, so a provider has to find out for itself whether it has
 * entries for it. With none to offer it returns an empty array, as the type leaves no room for
 * undefined.
 */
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
