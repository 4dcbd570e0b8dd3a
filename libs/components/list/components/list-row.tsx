/**
 * Lists are put together from rows, and rows from cells. The owner decides what a click means; a row or header that can
 * be clicked also takes the Enter key.
 */
import { getActiveTheme } from 'app/theme/active-theme';
import { kUIDisabledOpacity } from 'app/theme/theme-interfaces';
import styled from 'libs/varn-styled-components';
import type { ComponentProps, KeyboardEvent, MouseEvent, ReactNode } from 'react';
import { Glyph } from '../../glyph';
import { Text } from '../../text/text';
import { getListHeaderExpansionIcon } from './list-cells';
import { getListHeaderRowHeight, getListRowHeight, type RowHeight } from './list-metrics';

export * from './list-cells';
export * from './list-metrics';

/** Only for keys that went to the element itself: a button inside answers its own. */
export function clickOnEnter(event: KeyboardEvent<HTMLElement>): void {
  if (event.key !== 'Enter' || event.target !== event.currentTarget || event.repeat) return;
  event.preventDefault();
  event.currentTarget.click();
}

export interface ListRowProps extends Omit<ComponentProps<'div'>, 'onClick'> {
  rowHeight?: RowHeight;
  /** Grows with its content. */
  useFlexibleHeight?: boolean;
  isSelected?: boolean;
  disabled?: boolean;
  /**
   * Buttons show under the pointer, and while the keyboard is in the row; always where there are only fingers. A cell may keep its
   * own visible.
   */
  onlyShowButtonsOnHover?: boolean;
  backgroundColor?: string;
  /** "unset" turns the highlight off. */
  hoverBackgroundColor?: string;
  padding?: string;
  onClick?: (event: MouseEvent<HTMLDivElement>) => void;
}

export function ListRow({
  rowHeight,
  useFlexibleHeight,
  isSelected,
  disabled,
  onlyShowButtonsOnHover,
  backgroundColor,
  hoverBackgroundColor,
  padding,
  style,
  ...rest
}: ListRowProps) {
  const height = getListRowHeight(rowHeight);
  return (
    <Row
      role="listitem"
      tabIndex={rest.onClick ? 0 : undefined}
      onKeyDown={rest.onClick && clickOnEnter}
      aria-current={isSelected && (rest.role ?? 'listitem') === 'listitem' ? true : undefined}
      aria-disabled={disabled || undefined}
      {...rest}
      style={{ [useFlexibleHeight ? 'minHeight' : 'height']: height, padding, ...style }}
      $isSelected={isSelected}
      $hidesButtons={onlyShowButtonsOnHover}
      $background={backgroundColor}
      $hoverBackground={hoverBackgroundColor}
    />
  );
}

interface RowStyle {
  $isSelected?: boolean;
  $hidesButtons?: boolean;
  $background?: string;
  $hoverBackground?: string;
}

const Row = styled.div<RowStyle>`
  position: relative;
  display: flex;
  flex: none;
  align-items: stretch;
  box-sizing: border-box;
  background: ${({ theme, $isSelected, $background }) => ($isSelected ? theme.listHighlightColor : $background)};
  color: ${({ theme, $isSelected }) => theme.textColor($isSelected ? 4 : 3)};
  cursor: ${({ onClick }) => onClick && 'pointer'};

  &:hover {
    background: ${({ theme, $isSelected, $hoverBackground = theme.backgroundColor(5) }) =>
      !$isSelected && $hoverBackground !== 'unset' && $hoverBackground};
  }
  &:focus {
    outline: none;
  }
  &:focus-visible {
    outline: 1px solid ${({ theme }) => theme.focusColor};
    outline-offset: -1px;
  }
  &[aria-disabled] {
    cursor: default;
  }
  &[aria-disabled] > * {
    opacity: ${kUIDisabledOpacity};
  }
  ${({ $hidesButtons }) =>
    $hidesButtons &&
    `@media not ((hover: none) and (pointer: coarse)) {
      &:not(:hover, :focus-within) > :not([data-keeps-buttons]) button:not([aria-expanded='true']) { opacity: 0; }
    }`}
`;

/** Any other style draws a frame. */
export type ListBorderStyle = 'top-and-bottom' | 'all';

export function getListContainerBorder(listBorderStyle?: ListBorderStyle, theme = getActiveTheme()): string {
  const line = `1px solid ${theme.uiColor(0)}`;
  return listBorderStyle === 'top-and-bottom' ? `border: ${line}; border-width: 1px 0;` : `border: ${line};`;
}

interface ListContainerProps extends ComponentProps<'div'> {
  listBorderStyle?: ListBorderStyle;
}

/**
 * The ground on which rows stand. It is a list, of rows and headers. Where its entries are buttons or toggles, give it the
 * role "group".
 */
export const ListContainer = ({ listBorderStyle, ...rest }: ListContainerProps) => (
  <Well role="list" {...rest} $borderStyle={listBorderStyle} />
);

const Well = styled.div<{ $borderStyle?: ListBorderStyle }>`
  box-sizing: border-box;
  overflow: hidden auto;
  ${({ theme, $borderStyle }) => getListContainerBorder($borderStyle, theme)}
  border-radius: ${({ $borderStyle }) => ($borderStyle === 'top-and-bottom' ? 0 : '4px')};
  background: ${({ theme }) => theme.listItemBackgroundColor};
  ${({ theme }) => theme.getNarrowThemedScrollbarCss()}
`;

export interface ListHeaderRowProps extends ComponentProps<'div'> {
  headerTitle: string;
  showExpansionIcon?: boolean;
  isExpanded?: boolean;
  extraContent?: ReactNode;
  contentColor?: string;
  /** "pointer" for headers that answer a click. */
  pointer?: string;
  rowHeight?: RowHeight;
}

export function ListHeaderRow({
  headerTitle,
  showExpansionIcon,
  isExpanded,
  extraContent,
  contentColor,
  pointer,
  rowHeight,
  style,
  ...rest
}: ListHeaderRowProps) {
  return (
    <Header
      role="listitem"
      tabIndex={rest.onClick ? 0 : undefined}
      onKeyDown={rest.onClick && clickOnEnter}
      aria-expanded={isExpanded}
      {...rest}
      style={{ height: getListHeaderRowHeight(rowHeight), cursor: pointer, ...style }}
    >
      {showExpansionIcon && (
        <Glyph iconId={getListHeaderExpansionIcon(isExpanded ?? false)} style={{ fontSize: 12, color: contentColor }} />
      )}
      <Text relativeSize={-2} intent="muted" customColor={contentColor} leftIndent={3} forceSingleLine>
        {headerTitle}
      </Text>
      {extraContent && <Extra>{extraContent}</Extra>}
    </Header>
  );
}

const Header = styled.div`
  display: flex;
  flex: none;
  align-items: center;
  box-sizing: border-box;
  padding: 0 6px;
  background: ${({ theme }) => theme.backgroundColor(3)};
  color: ${({ theme }) => theme.textColor(2)};

  &:hover {
    background: ${({ theme, onClick }) => onClick && theme.backgroundColor(5)};
  }
  &:focus {
    outline: none;
  }
  &:focus-visible {
    outline: 1px solid ${({ theme }) => theme.focusColor};
    outline-offset: -1px;
  }
`;

const Extra = styled.div`
  display: flex;
  flex: 1;
  align-items: center;
  min-width: 0;
`;
