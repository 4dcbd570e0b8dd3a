import { actionBound, computed, observableRef } from 'mobx';
import type { ContextMenuItem } from './context-menu-item';

/** Pixels of the rows as they are drawn. Menus are first placed by them. */
export const kApproximateItemHeight = 26;
export const kSeparatorHeight = 7;
export const kContextMenuBorderPix = 1;
export const kContextMenuPadding = 5;
export const kContextMenuPaddingPixels = (kContextMenuBorderPix + kContextMenuPadding) * 2;

export type MenuDirection = 'ArrowUp' | 'ArrowDown' | 'ArrowLeft' | 'ArrowRight';

type Rows = readonly ContextMenuItem[];

const withRowsBelow = (item: ContextMenuItem): Rows =>
  item.expandChildren ? [item] : [item, ...(item.childrenItems ?? [])];

/** Which row of a menu has the keyboard, and which submenu shows beside it. Submenus have no submenus of their own. */
export class ContextMenuModel {
  @observableRef accessor items: Rows = [];
  @observableRef accessor focusedItem: ContextMenuItem | undefined;
  @observableRef accessor itemWithVisibleExpandedChildren: ContextMenuItem | undefined;

  /** All rows of the menu or submenu in which the focused one stands, as they are drawn, without separators. */
  @computed get focusableItems(): Rows {
    const parent = this.focusedItem && this.getParent(this.focusedItem);
    const rows = parent?.expandChildren ? (parent.childrenItems ?? []) : this.items.flatMap(withRowsBelow);
    return rows.filter(item => !item.isSeparator);
  }

  /** -1 when no row is focused. */
  @computed get focusedItemIndex(): number {
    return this.focusedItem ? this.focusableItems.indexOf(this.focusedItem) : -1;
  }

  getParent(item: ContextMenuItem): ContextMenuItem | undefined {
    return this.items.find(({ childrenItems }) => childrenItems?.includes(item));
  }

  /** The first row gets the keyboard again. */
  @actionBound reset(items: Rows = this.items): void {
    this.items = items;
    this.focusedItem = items[0];
    this.setItemWithVisibleExpandedChildren(items[0]);
  }

  @actionBound setFocusedItem(item: ContextMenuItem | undefined): void {
    this.focusedItem = item;
  }

  /** For a row of a submenu, that submenu is the one that shows. */
  @actionBound setItemWithVisibleExpandedChildren(item?: ContextMenuItem): void {
    this.itemWithVisibleExpandedChildren = item && (this.getParent(item) ?? item);
  }

  @actionBound updateFocusedItem(direction: MenuDirection): void {
    const next = this.rowTowards(direction);
    if (!next) return;
    this.focusedItem = next;
    this.setItemWithVisibleExpandedChildren(next);
  }

  contextMenuHeight(): number {
    return this.childrenContextMenuHeight(this.items);
  }

  childrenContextMenuHeight(items: Rows): number {
    const separators = items.filter(item => item.isSeparator).length;
    return (
      separators * kSeparatorHeight + (items.length - separators) * kApproximateItemHeight + kContextMenuPaddingPixels
    );
  }

  childrenContextMenuMaxHeight(): number {
    return Math.max(0, ...this.items.map(({ childrenItems = [] }) => this.childrenContextMenuHeight(childrenItems)));
  }

  /** Whether the menu or one of its submenus is higher than the window and has to be drawn closer. */
  isCompactMode({ innerHeight }: { readonly innerHeight: number } = window): boolean {
    return Math.max(this.contextMenuHeight(), this.childrenContextMenuMaxHeight()) > innerHeight;
  }

  private rowTowards(direction: MenuDirection): ContextMenuItem | undefined {
    const { focusableItems, focusedItemIndex, focusedItem } = this;
    if (direction === 'ArrowDown') return focusableItems[(focusedItemIndex + 1) % focusableItems.length];
    if (direction === 'ArrowUp') return focusableItems.at(focusedItemIndex <= 0 ? -1 : focusedItemIndex - 1);
    if (direction === 'ArrowRight') return focusedItem?.childrenItems?.[0];
    return focusedItem && this.getParent(focusedItem);
  }
}
