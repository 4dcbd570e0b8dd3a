/*
 * Draws the items of a dropdown, plain or as one choice among several. An item registers with the
 * list around it, gets its index from there and compares that with the active index of the nearest
 * `MenuContext`. Clicks and focus go back the other way: a click as an event on the floating tree,
 * focus as a flag on the menu.
 */
import { useFloatingTree, useListItem, useMergeRefs } from '@floating-ui/react';
import { type ButtonHTMLAttributes, type ReactNode, type Ref, useContext } from 'react';
import { Icon } from '../icon';
import type { RelativeSize } from '../text/text';
import { MenuButton, MenuItemText } from './menu-parts';
import { FloatingTreeEventIds, MenuContext } from './use-dropdown-menu';

export interface MenuItemProps extends ButtonHTMLAttributes<HTMLButtonElement> {
  label: string;
  leftContent?: ReactNode;
  rightContent?: ReactNode;
  relativeFontSize?: RelativeSize;
  ref?: Ref<HTMLButtonElement>;
}

/** One choosable item. Choosing it runs its action and then closes all menus of the dropdown. */
export function MenuItem({ label, leftContent, rightContent, relativeFontSize, ref, ...rest }: MenuItemProps) {
  const menu = useContext(MenuContext);
  const tree = useFloatingTree();
  // Without a label, typing passes over a disabled item.
  const item = useListItem({ label: rest.disabled ? null : label });
  // Only the active item can be reached by Tab: with active index 2, the item at 2 has `tabIndex`
  // 0 and the others -1.
  const isActive = item.index === menu.activeIndex;
  return (
    <MenuButton
      role="menuitem"
      {...rest}
      ref={useMergeRefs([item.ref, ref])}
      type="button"
      tabIndex={isActive ? 0 : -1}
      $isActive={isActive}
      {...menu.getItemProps({
        // These properties are spread after `rest` and replace its handlers, so the caller's
        // `onClick` and `onFocus` have to be called from here.
        onClick: event => {
          rest.onClick?.(event as React.MouseEvent<HTMLButtonElement>);
          tree?.events.emit(FloatingTreeEventIds.click);
        },
        onFocus: event => {
          rest.onFocus?.(event as React.FocusEvent<HTMLButtonElement>);
          menu.setHasFocusInside(true);
        },
      })}
    >
      {leftContent}
      <MenuItemText relativeFontSize={relativeFontSize}>{label}</MenuItemText>
      {rightContent}
    </MenuButton>
  );
}

export const DropdownMenuItem = MenuItem;

/**
 * `leftContent` is taken by the tick. The role gets through because `MenuItem` spreads `rest`
 * after its own `menuitem`.
 */
interface CheckboxItemProps extends Omit<MenuItemProps, 'leftContent'> {
  checked: boolean;
}

/** Marks the current choice. Its neighbours keep the room for the mark. */
export const DropdownCheckboxMenuItem = ({ checked, ...rest }: CheckboxItemProps) => (
  <MenuItem
    {...rest}
    role="menuitemradio"
    aria-checked={checked}
    leftContent={<Icon iconId="vki-tick" size={14} style={{ visibility: checked ? 'visible' : 'hidden' }} />}
  />
);
