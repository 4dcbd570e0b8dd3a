/**
 * Lists are put together from rows, and rows from cells. The owner decides what a click means; a row or header that can
 * be clicked also takes the Enter key.
 */
import { getActiveTheme } from 'app/theme/active-theme';
import { kUIDisabledOpacity } from 'app/theme/theme-interfaces';
import styled, { useTheme } from 'libs/varn-styled-components';
import type { ComponentProps, CSSProperties, KeyboardEvent, MouseEvent, ReactNode } from 'react';
import { ClickableArea } from '../../clickable-area';
import { Glyph } from '../../glyph';
import { Spinner } from '../../spinner-new';
import { Text } from '../../text/text';
import {
  fontCellIconSizeForRowHeight,
  getListGenericCellStyle,
  getListHeaderRowHeight,
  getListIconCellStyle,
  getListRowHeight,
  type IndentType,
  indentInPixelsForIndentType,
  kListButtonCellStyle,
  kListExpansionCellStyle,
  kListTitleSubtitleCellStyle,
  type ListCellStyle,
  type RowHeight,
} from './list-metrics';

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
  /** Buttons show under the pointer, and while the keyboard is in the row. A cell may keep its own visible. */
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
    `&:not(:hover, :focus-within) > :not([data-keeps-buttons]) button:not([aria-expanded='true']) { opacity: 0; }`}
`;

export interface ListCellProps extends ComponentProps<'div'> {
  cellStyle?: ListCellStyle;
  disabled?: boolean;
  indentType?: IndentType;
  /** False keeps the buttons of this cell visible in a row that hides its own. */
  onlyShowButtonsOnHover?: boolean;
}

export function ListCell({
  cellStyle = getListGenericCellStyle(),
  disabled,
  indentType,
  onlyShowButtonsOnHover,
  style,
  ...rest
}: ListCellProps) {
  const { flexDirection, flex, hAlign, vAlign, padding, backgroundColor, minWidth } = cellStyle;
  const isRow = flexDirection === 'row';
  const layout: CSSProperties = {
    flexDirection,
    flex,
    padding,
    backgroundColor,
    minWidth,
    justifyContent: isRow ? hAlign : vAlign,
    alignItems: isRow ? vAlign : hAlign,
    marginLeft: indentInPixelsForIndentType(indentType) || undefined,
    opacity: disabled ? kUIDisabledOpacity : undefined,
  };
  return (
    <Cell
      {...rest}
      data-keeps-buttons={onlyShowButtonsOnHover === false || undefined}
      aria-disabled={disabled || undefined}
      style={{ ...layout, ...style }}
    />
  );
}

const Cell = styled.div`
  display: flex;
  box-sizing: border-box;
  overflow: hidden;

  /* Not even the ring around a focused button may be cut off. */
  &:has(button) {
    overflow: visible;
  }
`;

interface CellIconProps {
  /** The class text of the glyph, as in "vki vki-trash". */
  className?: string;
  fontSizeInPixels?: number;
  color?: string;
}

export const CellIcon = ({ className, fontSizeInPixels, color }: CellIconProps) => (
  <Glyph iconId={className} style={{ fontSize: fontSizeInPixels, color }} />
);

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

export const getListHeaderExpansionIcon = (isExpanded: boolean): string =>
  isExpanded ? 'vki-caret-down' : 'vki-caret-right';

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

interface ListIconCellProps extends ListCellProps {
  /** Without it the cell keeps its room. */
  iconID?: string;
  showSpinner?: boolean;
  rowHeight?: RowHeight;
  fontSizeInPixels?: number;
}

export function ListIconCell({
  iconID,
  showSpinner,
  color,
  rowHeight = 'normal',
  fontSizeInPixels = fontCellIconSizeForRowHeight(rowHeight),
  ...rest
}: ListIconCellProps) {
  return (
    <ListCell {...rest} cellStyle={getListIconCellStyle(fontSizeInPixels)}>
      {showSpinner ? (
        <Spinner mode="color" sizeInPixels={fontSizeInPixels - 2} />
      ) : (
        <CellIcon className={iconID && `vki ${iconID}`} fontSizeInPixels={fontSizeInPixels} color={color} />
      )}
    </ListCell>
  );
}

interface ListExpansionCellProps {
  isExpanded: boolean;
  onClick?: (event: MouseEvent<HTMLButtonElement>) => void;
  /** Without it the cell keeps its room. */
  showTriangle?: boolean;
  /** What is shown and hidden, for screen readers. */
  ariaLabel?: string;
}

export const ListExpansionCell = ({
  isExpanded,
  onClick,
  showTriangle = true,
  ariaLabel = 'Details',
}: ListExpansionCellProps) => (
  <ListCell cellStyle={kListExpansionCellStyle} onlyShowButtonsOnHover={false}>
    {showTriangle && (
      <ClickableArea showFocus aria-label={ariaLabel} aria-expanded={isExpanded} onClick={onClick}>
        <Triangle iconId={getListHeaderExpansionIcon(isExpanded)} />
      </ClickableArea>
    )}
  </ListCell>
);

const Triangle = styled(Glyph)`
  padding: 3px;
  color: ${({ theme }) => theme.chevron};
  font-size: 14px;
`;

interface ListTitleAndSubtitleCellProps {
  titleText?: string;
  subtitleText?: string;
  titleColor?: string;
  subtitleColor?: string;
  /** For placeholders, such as the name of what has none. */
  titleIsItalisized?: boolean;
  indentType?: IndentType;
  disabled?: boolean;
}

export const ListTitleAndSubtitleCell = ({
  titleText,
  subtitleText,
  titleColor,
  subtitleColor,
  titleIsItalisized,
  indentType,
  disabled,
}: ListTitleAndSubtitleCellProps) => (
  <ListCell
    cellStyle={kListTitleSubtitleCellStyle}
    onlyShowButtonsOnHover={false}
    indentType={indentType}
    disabled={disabled}
  >
    {titleText && (
      <Line customColor={titleColor ?? 'inherit'} italic={titleIsItalisized} forceSingleLine>
        {titleText}
      </Line>
    )}
    {subtitleText && (
      <Line
        relativeSize={-2}
        intent="muted"
        customColor={subtitleColor}
        spaceBefore={titleText ? 4 : 0}
        forceSingleLine
      >
        {subtitleText}
      </Line>
    )}
  </ListCell>
);

const Line = styled(Text)`
  max-width: 100%;
`;

interface ListButtonCellProps {
  /** Usually a `ListButton`. */
  content: ReactNode;
  /** Pixels; then there is no room elsewhere. */
  rightMargin?: number;
  onlyShowButtonsOnHover?: boolean;
  disabled?: boolean;
  className?: string;
}

/** A click in it is not a click on the row. */
export function ListButtonCell({ content, rightMargin, ...rest }: ListButtonCellProps) {
  const theme = useTheme();
  const padding = rightMargin === undefined ? kListButtonCellStyle.padding : `0 ${rightMargin}px 0 0`;
  return (
    <ListCell
      {...rest}
      cellStyle={{ ...kListButtonCellStyle, padding }}
      style={{ color: theme.textColor(2) }}
      onClick={event => event.stopPropagation()}
    >
      {content}
    </ListCell>
  );
}
