/** What the menus of a dropdown are drawn with. */

import styled, { css } from 'libs/varn-styled-components';
import type { CSSProperties, HTMLProps, ReactNode } from 'react';
import { isReferenceHidden, useFloatingLayer } from '../floating-open-state';
import { Icon } from '../icon';
import { highlightedCss, menuItemCss, menuPanelCss } from '../menu-css';
import { kZIndexOfLayers } from '../portal';
import { getTextSizeFromRelativeSize, type RelativeSize } from '../text/text';
import type { DropdownMenuState } from './use-dropdown-menu';

interface MenuPanelProps {
  menu: DropdownMenuState;
  className?: string;
  children?: ReactNode;
}

/** An open menu. It hides without closing while its trigger is scrolled out of view. */
export function MenuPanel({ menu, className, children }: MenuPanelProps) {
  useFloatingLayer(menu.context);
  const style: CSSProperties = {
    ...menu.floatingStyles,
    visibility: isReferenceHidden(menu) ? 'hidden' : 'visible',
  };
  return (
    <MenuDiv
      ref={menu.refs.setFloating}
      className={className}
      style={style}
      {...(menu.getFloatingProps() as HTMLProps<HTMLDivElement>)}
    >
      {children}
    </MenuDiv>
  );
}

const MenuDiv = styled.div`
  ${menuPanelCss}
  z-index: ${kZIndexOfLayers};
  min-width: 140px;
`;

export const MenuButton = styled.button<{ $isActive: boolean }>`
  ${menuItemCss}
  gap: 8px;
  ${({ $isActive }) => $isActive && css`${highlightedCss}`}
`;

interface SubMenuButtonStyle {
  $isOpen: boolean;
  /** The focus is on one of the submenu's items: the open path stays visible, but quieter than the item itself. */
  $hasFocusInside: boolean;
}

export const SubMenuButton = styled(MenuButton)<SubMenuButtonStyle>`
  ${({ theme, $isOpen, $hasFocusInside }) =>
    $isOpen && $hasFocusInside && `background: ${theme.subtleItemHighlightColor};`}
`;

const Words = styled.span`
  flex: 1;
  min-width: 0;
  overflow: hidden;
  text-overflow: ellipsis;
`;

interface MenuItemTextProps {
  relativeFontSize?: RelativeSize;
  children?: ReactNode;
}

export const MenuItemText = ({ relativeFontSize, children }: MenuItemTextProps) => (
  <Words style={{ fontSize: getTextSizeFromRelativeSize(relativeFontSize) }}>{children}</Words>
);

export const StyledMenuIcon = styled(Icon)`
  color: ${({ theme }) => theme.subtleButtonTextColor};
`;
