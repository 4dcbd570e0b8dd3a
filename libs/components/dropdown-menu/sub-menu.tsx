/*
 * Draws a button that is an item of the surrounding menu and at the same time the reference
 * element of a menu of its own. The props for the first part come from `parent.getItemProps` and
 * are then wrapped by `menu.getReferenceProps`, so handlers of both menus act on one element.
 * While the submenu is open, its panel is drawn through a portal. `MenuContext` is replaced around
 * it, so that the children talk to the submenu and not to the menu that holds the button.
 */
import { FloatingFocusManager, FloatingList, FloatingNode, FloatingPortal, useMergeRefs } from '@floating-ui/react';
import type { ButtonHTMLAttributes, FocusEvent, HTMLProps, ReactNode, Ref } from 'react';
import { floatingRootOf } from '../portal';
import { MenuItemText, MenuPanel, StyledMenuIcon, SubMenuButton } from './menu-parts';
import { MenuContext, useDropdownMenu } from './use-dropdown-menu';

interface SubMenuProps extends ButtonHTMLAttributes<HTMLButtonElement> {
  label: string;
  /** Of the menu that opens. */
  className?: string;
  children?: ReactNode;
  ref?: Ref<HTMLButtonElement>;
}

/** An item that opens a menu beside itself. */
export function SubMenu({ label, className, children, ref, ...rest }: SubMenuProps) {
  // Called above the inner `MenuContext`, so `parent` is the surrounding menu and `item` is this
  // button's place in that menu's list.
  const menu = useDropdownMenu();
  const { parent, item, refs, isOpen, context } = menu;
  const isActive = parent.activeIndex === item.index;
  const itemProps = parent.getItemProps({
    ...(rest as HTMLProps<HTMLElement>),
    // Stands after the spread and so replaces a caller's `onFocus`, which therefore has to be
    // called by hand.
    onFocus: event => {
      rest.onFocus?.(event as FocusEvent<HTMLButtonElement>);
      // The pointer may come back here from the submenu, whose items then no longer have the focus.
      menu.setHasFocusInside(false);
      parent.setHasFocusInside(true);
    },
  });
  return (
    <FloatingNode id={menu.nodeId}>
      <SubMenuButton
        type="button"
        ref={useMergeRefs([refs.setReference, item.ref, ref])}
        tabIndex={isActive ? 0 : -1}
        $isActive={isActive}
        $isOpen={isOpen}
        $hasFocusInside={menu.hasFocusInside}
        {...menu.getReferenceProps(itemProps as HTMLProps<Element>)}
      >
        <MenuItemText>{label}</MenuItemText>
        <StyledMenuIcon iconId="vki-caret-right" size={12} />
      </SubMenuButton>
      <MenuContext value={menu}>
        <FloatingList elementsRef={menu.elementsRef} labelsRef={menu.labelsRef}>
          {isOpen && (
            <FloatingPortal root={floatingRootOf(refs.domReference.current)}>
              <FloatingFocusManager context={context} modal={false} initialFocus={-1}>
                <MenuPanel menu={menu} className={className}>
                  {children}
                </MenuPanel>
              </FloatingFocusManager>
            </FloatingPortal>
          )}
        </FloatingList>
      </MenuContext>
    </FloatingNode>
  );
}
